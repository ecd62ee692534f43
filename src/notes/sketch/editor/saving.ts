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
 * there. Without a note, also when that was deleted meanwhile, one is made once there is something on the sketch.
 */
export class SketchInNote {
  readonly #store: PlanStore;
  readonly #makeNote: (sketch: Sketch) => string;
  #noteId: string | undefined;
  /** The note is there for this sketch alone. */
  #isOwnNote = false;
  /** What this editor has last read or written. */
  #last: Sketch | undefined;
  #hasWritten = false;

  constructor(
    store: PlanStore,
    noteId: string | undefined,
    starting: Sketch | undefined,
    makeNote = (sketch: Sketch) => store.addNote({ title: sketchNoteTitle(), sketches: [sketch] }).id,
  ) {
    this.#store = store;
    this.#noteId = noteId;
    this.#last = starting;
    this.#makeNote = makeNote;
  }

  /** The note that the sketch lies in, if there is one. */
  get noteId(): string | undefined {
    return recordById(this.#store.data.notes, this.#noteId)?.id;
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
    const { noteId } = this;
    // All that is drawn until the editor closes is taken back at once.
    store.goOn(this, old ? 'Drew on the sketch' : 'Added a sketch', () => {
      if (noteId) store.updateNote(noteId, { sketches: withSketch(this.#stored, merged) });
      else {
        this.#noteId = this.#makeNote(sketch);
        this.#isOwnNote = true;
      }
    });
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
    const { noteId } = this;
    const old = this.#stored.find(({ id }) => id === drawn.id);
    if (!noteId || !old) return;
    store.batch(starting ? 'Discarded sketch changes' : 'Discarded a sketch', () => {
      if (this.#isOwnNote) {
        store.discard(() => store.deleteNote(noteId));
        return;
      }
      const sketches = starting
        ? withSketch(this.#stored, this.#merge(starting, old))
        : withoutSketch(this.#stored, drawn.id);
      store.updateNote(noteId, { sketches });
    });
    this.#last = starting;
  }
}
