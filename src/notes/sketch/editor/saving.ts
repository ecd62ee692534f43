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
} from '#plan/notes/sketch/sketches.ts';
import { mergeJsonValues } from '#plan/sync/merge-values.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The sketch in the form in which it is saved, without empty pages at the end. */
export function finishedSketch(sketch: Sketch): Sketch {
  return { ...trimSketchPages(sketch), updatedAt: new Date().toISOString() };
}

/**
 * Saves a sketch in its note while it is being drawn, and merges what other devices or tabs have drawn on it. If there
 * is no note, or if it was deleted, a new one is created as soon as the sketch has content.
 */
export class SketchInNote {
  readonly #store: PlanStore;
  readonly #makeNote: (sketch: Sketch) => string;
  #noteId: string | undefined;
  /** Whether the note was created just for this sketch. */
  #isOwnNote = false;
  /** The version that this editor has last loaded or saved. */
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

  /** The id of the note with the sketch, if it exists. */
  get noteId(): string | undefined {
    return recordById(this.#store.data.notes, this.#noteId)?.id;
  }

  get #stored(): StoredSketch[] {
    return [...(recordById(this.#store.data.notes, this.#noteId)?.sketches ?? [])];
  }

  /** Saves the sketch. An empty sketch isn't added to a note. */
  save(drawn: Sketch): void {
    const store = this.#store;
    const sketch = finishedSketch(drawn);
    const old = this.#stored.find(({ id }) => id === sketch.id);
    if (!old && isEmptySketch(sketch)) return;
    const merged = old ? this.#merge(sketch, old) : sketch;
    this.#last = sketch;
    this.#hasWritten = true;
    const { noteId } = this;
    // Everything that is drawn until the editor closes is one step to undo.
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
    // Other devices may have drawn on a page that is empty here.
    return { ...merged, ...fitSketchToPages(merged, sketchPageSize(merged), sketchDirection(merged)) };
  }

  /**
   * Takes a new sketch out again if it has ended up empty. This waits until the editor closes, because an undone line
   * can be redone.
   */
  removeIfEmpty(id: string): void {
    const { noteId } = this;
    const stored = normalizeSketch(this.#stored.find((sketch) => sketch.id === id));
    // Another device may have drawn on it.
    if (!noteId || !stored || !isEmptySketch(stored)) return;
    this.#store.applying(() => this.#remove(noteId, id));
    this.#store.forgetSpentSteps(noteId);
  }

  /** Removes a new sketch, and with it the note that was created for it, unless the note has others by now. */
  #remove(noteId: string, id: string): void {
    const store = this.#store;
    const sketches = withoutSketch(this.#stored, id);
    if (this.#isOwnNote && !sketches) store.discard(() => store.deleteNote(noteId));
    else store.updateNote(noteId, { sketches });
  }

  /** Restores what was there before this editor was opened, if it has saved anything since. */
  discard(starting: Sketch | undefined, drawn: Sketch): void {
    if (!this.#hasWritten) return;
    const store = this.#store;
    const { noteId } = this;
    const old = this.#stored.find(({ id }) => id === drawn.id);
    if (!noteId || !old) return;
    store.batch(starting ? 'Discarded sketch changes' : 'Discarded a sketch', () => {
      if (this.#isOwnNote || !starting) this.#remove(noteId, drawn.id);
      else store.updateNote(noteId, { sketches: withSketch(this.#stored, this.#merge(starting, old)) });
    });
    this.#last = starting;
  }
}
