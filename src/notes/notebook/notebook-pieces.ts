import { reactive } from '#foundation/signals.ts';
import type { Notebook } from '#plan/document/note-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Parts of the notebook page that other rooms provide, registered by `rooms.ts`. */
export interface NotebookPieces {
  /** The links of a notebook, with a button for adding more. */
  renderLinkedStrip(store: PlanStore, notebookId: string): HTMLElement;
  /** The settings for sharing a notebook. Absent until their code has loaded. */
  sharingPane?(store: PlanStore, notebook: Notebook): HTMLElement;
}

/** The registered parts. */
export const notebookPieces = reactive({} as NotebookPieces);

export function registerNotebookPieces(added: Partial<NotebookPieces>): void {
  Object.assign(notebookPieces, added);
}
