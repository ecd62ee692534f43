import './note-sketches.css';
import { aheadOfUse } from '#foundation/ahead-of-use.ts';
import { recordById } from '#foundation/records.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { Sketch } from '#plan/document/sketch-types.ts';
import { sketchPageCount, sketchPageSize } from '#plan/notes/sketch/pages.ts';
import {
  sketchesOf,
  sketchName,
  sketchNoteTitle,
  sketchWords,
  withoutSketch,
} from '#plan/notes/sketch/sketches.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { SketchEditorOptions } from './editor/sketch-editor.ts';
import { sketchPaperColors } from './paint.ts';
// Loaded early, because the phone app may report the button of the pen before anybody draws.
import './pen-button.ts';
import { sketchCanvas } from './sketch-picture.ts';

const blockPicture = { width: 900, heightCap: 3000 };
const coverPicture = { width: 480, heightCap: 3000 };
const previewHeight = 200;
const pencil = '\u270F\uFE0F';

const editor = aheadOfUse(() => import('./editor/sketch-editor.ts'));

async function openEditor(
  store: PlanStore,
  noteId: string | undefined,
  options: SketchEditorOptions = {},
): Promise<void> {
  (await editor()).openSketchEditor(store, noteId, options);
}

const noteOf = (store: PlanStore, noteId: string): Note | undefined => recordById(store.data.notes, noteId);

/**
 * An image of a sketch that fills the width of its element. If this is higher than the sketch, the rest shows its
 * paper.
 */
function picture(
  sketch: Sketch,
  { width, heightCap }: typeof blockPicture,
  maxHeight: number,
): HTMLCanvasElement {
  // The image isn't larger than it is shown, because thin lines disappear when a canvas is scaled down a lot.
  const shownWidth = Math.ceil(((maxHeight * sketch.w) / sketch.h) * devicePixelRatio);
  const canvas = sketchCanvas(sketch, Math.min(width, shownWidth), heightCap);
  canvas.style.maxHeight = `${maxHeight}px`;
  return canvas;
}

/** How many pages of a sketch are side by side, and their total width if each is as large as a single page would be. */
function pagesWidth(sketch: Sketch, maxHeight: number): { pages: number; width: number } {
  const { pw, ph } = sketchPageSize(sketch);
  const pages = sketch.dir === 'right' ? sketchPageCount(sketch) : 1;
  return { pages, width: (pages * maxHeight * pw) / ph };
}

/** An image of each page, so that none is cut where a sheet of paper ends. */
function pagePictures(sketch: Sketch, maxHeight: number): HTMLCanvasElement[] {
  const { pw: w, ph: h } = sketchPageSize(sketch);
  const { pages: across, width } = pagesWidth(sketch, maxHeight);
  const shownWidth = Math.ceil((width / across) * devicePixelRatio);
  return Array.from({ length: sketchPageCount(sketch) }, (_, page) => {
    const part = across > 1 ? { x: page * w, y: 0, w, h } : { x: 0, y: page * h, w, h };
    return sketchCanvas(sketch, shownWidth, Number.POSITIVE_INFINITY, part);
  });
}

/** The scrolling area for the pages of a sketch. */
function pagesPlace(sketch: Sketch, maxHeight: number, shown: HTMLElement): HTMLElement {
  const { pages, width } = pagesWidth(sketch, maxHeight);
  shown.style.width = `min(${100 * pages}%, ${Math.round(width)}px)`;
  // Pages side by side are low enough by themselves, and the scrollbar below them must not hide their ends.
  if (pages > 1) return makeDiv('sk-block-pages is-across', shown);
  const place = makeDiv('sk-block-pages', shown);
  place.style.maxHeight = `${maxHeight}px`;
  return place;
}

/** What a note that starts with a sketch also contains. */
interface NewSketchNote {
  title?: string;
  body?: string;
  notebookId?: string | undefined;
  /** Called when the note is created. */
  onMade?: () => void;
}

const firstPages = new WeakMap<Sketch, Sketch>();

/** The first page of a sketch. The result is cached, so that the same sketch always returns the same object. */
function firstPageOf(sketch: Sketch): Sketch {
  if (sketchPageCount(sketch) === 1) return sketch;
  const { pw: w, ph: h } = sketchPageSize(sketch);
  const page = firstPages.get(sketch) ?? { ...sketch, w, h };
  firstPages.set(sketch, page);
  return page;
}

const paperOf = ({ paper }: Sketch) => ({ background: sketchPaperColors[paper ?? 'white'] });

/** Removes a sketch from its note, and offers to undo that. */
export function removeSketchWithUndo(store: PlanStore, noteId: string, { id }: Sketch): void {
  const { sketches } = noteOf(store, noteId) ?? {};
  store.batch('Removed a sketch', () => store.updateNote(noteId, { sketches: withoutSketch(sketches, id) }));
  undoToast(store, 'Removed the sketch');
}

/** The sketches of a note. Pressing one opens its editor. Null if there are none. */
export function sketchBlocks(store: PlanStore, noteId: string, maxHeight = 420): HTMLElement | null {
  const sketches = sketchesOf(noteOf(store, noteId));
  if (sketches.length === 0) return null;
  const blocks = sketches.map((sketch, index) => {
    const open = () => void openEditor(store, noteId, { sketchId: sketch.id });
    const hasPages = sketchPageCount(sketch) > 1;
    const shown = makeButton(
      'sk-block-pic',
      open,
      hasPages ? pagePictures(sketch, maxHeight) : picture(sketch, blockPicture, maxHeight),
    );
    const words = sketchWords(sketch);
    shown.ariaLabel = `Sketch ${index + 1}${words && ` (${words})`}: open to keep drawing`;
    const place = hasPages ? pagesPlace(sketch, maxHeight, shown) : shown;
    Object.assign(place.style, paperOf(sketch));
    const removeIt = () => removeSketchWithUndo(store, noteId, sketch);
    const remove = removeButton('Remove this sketch', removeIt, { className: 'sk-block-x' });
    const edit = makeButton('sk-block-edit', open, `${pencil} Edit sketch`);
    return buildElement(
      'div',
      { class: 'sk-block', dataset: { record: `sketch:${sketch.id}` } },
      place,
      edit,
      remove,
    );
  });
  return makeDiv('sk-blocks', blocks);
}

/** A button that adds a new sketch to a note. */
export function addSketchButton(
  store: PlanStore,
  noteId: string,
  className = 'mini-btn',
  label = '+ Sketch',
): HTMLButtonElement {
  const button = makeButton(className, () => void openEditor(store, noteId), label);
  button.title = 'Add a sketch';
  if (label === pencil) button.ariaLabel = 'Add a sketch';
  return button;
}

/** The first sketch of a note, for its card. Null if there is none. */
export function sketchCover(note: Note, maxHeight = 160): HTMLElement | null {
  const [sketch] = sketchesOf(note);
  if (!sketch) return null;
  const cover = makeDiv('note-ref-image sk-cover', picture(firstPageOf(sketch), coverPicture, maxHeight));
  Object.assign(cover.style, paperOf(sketch));
  // Without text, there is nothing that could be read out.
  if (sketch.texts) {
    cover.role = 'img';
    cover.ariaLabel = sketchName(sketch);
  }
  return cover;
}

/**
 * Opens the editor with a new sketch. It becomes a note as soon as it has content, together with text that was already
 * written. `onMade` is called then, and `done` when the editor closes, with the id of the note or undefined if nothing
 * was kept.
 */
export function newSketchNote(
  store: PlanStore,
  done: (noteId: string | undefined) => void,
  { title = '', body = '', notebookId, onMade }: NewSketchNote = {},
): void {
  const makeNote = (sketch: Sketch) => {
    const words = { title: title.trim() || sketchNoteTitle(), body: body.trim() };
    const { id } = store.addNote({ ...words, sketches: [sketch] });
    store.fileNewNote(id, notebookId);
    onMade?.();
    return id;
  };
  void openEditor(store, undefined, { makeNote, done });
}

/**
 * Opens the editor with a sketch that doesn't belong to a note yet. `keep` is called repeatedly with the current
 * sketch, or undefined if it is empty.
 */
export function openSketchDraft(
  store: PlanStore,
  draft: Sketch | undefined,
  keep: (sketch: Sketch | undefined) => void,
): void {
  void openEditor(store, undefined, { draft, keep });
}

export function sketchPreview(sketch: Sketch): HTMLElement {
  return picture(sketch, blockPicture, previewHeight);
}
