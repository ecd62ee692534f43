import type { Note } from '#plan/document/note-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What a note that starts with a sketch also contains. */
export interface NewSketchNote {
  title?: string;
  body?: string;
  notebookId?: string | undefined;
  /** Called when the note is created. */
  onMade?: () => void;
}

/** Functions of the sketch editor that notes use. Missing ones aren't offered. */
export interface SketchPieces {
  /** The sketches of a note. Pressing one opens its editor. Null if there are none. */
  sketchBlocks(store: PlanStore, noteId: string, maxHeight?: number): HTMLElement | null;
  /** A button that adds a new sketch to a note. */
  addSketchButton(store: PlanStore, noteId: string, className?: string, label?: string): HTMLButtonElement;
  /** The first sketch of a note, for its card. Null if there is none. */
  sketchCover(note: Note, maxHeight?: number): HTMLElement | null;
  /** Opens the editor with a new sketch, which becomes a note. `done` gets its id, or undefined if nothing was kept. */
  newSketchNote(store: PlanStore, done: (noteId: string | undefined) => void, options?: NewSketchNote): void;
}

/** The registered functions. */
export const sketchPieces: Partial<SketchPieces> = {};

export function registerSketchPieces(added: Partial<SketchPieces>): void {
  Object.assign(sketchPieces, added);
}
