import { remembered } from '#foundation/reads.ts';
import type { Notebook } from '#plan/document/note-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What other rooms give to notebooks. What none has given is not there. */
export interface NotebookPieces {
  /** What a notebook is linked to, with the way to link more. */
  renderLinkedStrip(store: PlanStore, notebookId: string): HTMLElement;
  /** How a notebook is shared with others. */
  sharingPane(store: PlanStore, notebook: Notebook): HTMLElement;
}

/** The pieces there are. */
export const notebookPieces = remembered<Partial<NotebookPieces>>({});

/** Registers pieces of notebooks. */
export function registerNotebookPieces(added: Partial<NotebookPieces>): void {
  Object.assign(notebookPieces, added);
}
