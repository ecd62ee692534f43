import type { Note } from '#plan/document/note-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What notes show and open of sketches. What is missing is not offered. */
export interface SketchPieces {
  /** The sketches of a note, each of which opens its editor; null for a note without any. */
  sketchBlocks(store: PlanStore, noteId: string, maxHeight?: number): HTMLElement | null;
  /** A button that draws a new sketch on a note. */
  addSketchButton(store: PlanStore, noteId: string, className?: string, label?: string): HTMLButtonElement;
  /** The first sketch of a note, for its card; null for a note without any. */
  sketchCover(note: Note, maxHeight?: number): HTMLElement | null;
  /** Draws a sketch; keeping one that is not empty makes a note of it, whose id is told. */
  newSketchNote(
    store: PlanStore,
    done: (noteId: string | undefined) => void,
    options?: { title?: string; notebookId?: string | undefined },
  ): void;
}

/** The pieces there are. */
export const sketchPieces: Partial<SketchPieces> = {};

/** Registers what draws and opens sketches. */
export function registerSketchPieces(added: Partial<SketchPieces>): void {
  Object.assign(sketchPieces, added);
}
