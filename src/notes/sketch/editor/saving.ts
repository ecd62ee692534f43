import { recordById } from '#foundation/records.ts';
import type { Sketch, StoredSketch } from '#plan/document/sketch-types.ts';
import {
  fitSketchToPages,
  sketchDirection,
  sketchPageSize,
  trimSketchPages,
} from '#plan/notes/sketch/pages.ts';
import {
  isEmptySketch,
  normalizeSketch,
  sketchNoteTitle,
  withoutSketch,
  withSketch,
} from '#plan/notes/sketch/record.ts';
import { mergeJsonValues } from '#plan/sync/merge-values.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A sketch as it is kept: without empty pages at its end. */
export function finishedSketch(sketch: Sketch): Sketch {
  return { ...trimSketchPages(sketch), updatedAt: new Date().toISOString() };
}

/**
 * Keeps a sketch in its note while somebody draws on it. What another device or tab has drawn on it meanwhile stays
 * there; a note that was deleted meanwhile gives way to a new one, which holds the drawing.
 */
export class SketchInNote {
  readonly #store: PlanStore;
  #noteId: string;
  /** What this editor has last read or written. */
  #last: Sketch | undefined;
  #hasWritten = false;

  constructor(store: PlanStore, noteId: string, starting: Sketch | undefined) {
    this.#store = store;
    this.#noteId = noteId;
    this.#last = starting;
  }

  get #stored(): StoredSketch[] {
    return [...(recordById(this.#store.data.notes, this.#noteId)?.sketches ?? [])];
  }

  /** Stores the sketch as it is now. An empty one is not added. */
  save(drawn: Sketch): void {
    const store = this.#store;
    const sketch = finishedSketch(drawn);
    const old = this.#stored.find(({ id }) => id === sketch.id);
    if (!old && isEmptySketch(sketch)) return;
    const merged = old ? this.#merge(sketch, old) : sketch;
    this.#last = sketch;
    this.#hasWritten = true;
    store.checkpoint(old ? 'Drew on the sketch' : 'Added a sketch');
    if (recordById(store.data.notes, this.#noteId)) {
      store.updateNote(this.#noteId, { sketches: withSketch(this.#stored, merged) });
    } else this.#noteId = store.addNote({ title: sketchNoteTitle(), sketches: [sketch] }).id;
  }

  #merge(sketch: Sketch, stored: StoredSketch): Sketch {
    const both = mergeJsonValues(this.#last, sketch, stored);
    const merged = both === sketch ? undefined : normalizeSketch(both);
    if (!merged) return sketch;
    // The others may have drawn on a page that is empty here.
    return { ...merged, ...fitSketchToPages(merged, sketchPageSize(merged), sketchDirection(merged)) };
  }

  /** Puts back what was there before this editor opened, if it has stored anything since. */
  discard(starting: Sketch | undefined, drawn: Sketch): void {
    if (!this.#hasWritten) return;
    const store = this.#store;
    const old = this.#stored.find(({ id }) => id === drawn.id);
    if (!old) return;
    store.checkpoint(starting ? 'Discarded sketch changes' : 'Discarded a sketch');
    const sketches = starting
      ? withSketch(this.#stored, this.#merge(starting, old))
      : withoutSketch(this.#stored, drawn.id);
    store.updateNote(this.#noteId, { sketches });
    this.#last = starting;
  }
}
