import type { Note } from '#plan/document/note-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What a note that begins with a sketch has besides. */
export interface NewSketchNote {
  title?: string;
  body?: string;
  notebookId?: string | undefined;
  /** Called as the note is made with these words. */
  onMade?: () => void;
}

/** What notes show and open of sketches. What is missing is not offered. */
export interface SketchPieces {
  /** The sketches of a note, each of which opens its editor; null for a note without any. */
  sketchBlocks(store: PlanStore, noteId: string, maxHeight?: number): HTMLElement | null;
  /** A button that draws a new sketch on a note. */
  addSketchButton(store: PlanStore, noteId: string, className?: string, label?: string): HTMLButtonElement;
  /** The first sketch of a note, for its card; null for a note without any. */
  sketchCover(note: Note, maxHeight?: number): HTMLElement | null;
  /** Draws a sketch that becomes a note. Its id is told at the end, or none when nothing was kept. */
  newSketchNote(store: PlanStore, done: (noteId: string | undefined) => void, options?: NewSketchNote): void;
}

/** The pieces there are. */
export const sketchPieces: Partial<SketchPieces> = {};

/** Registers what draws and opens sketches. */
export function registerSketchPieces(added: Partial<SketchPieces>): void {
  Object.assign(sketchPieces, added);
}
