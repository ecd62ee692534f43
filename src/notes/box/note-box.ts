import './note-box.css';
import { recordById } from '#foundation/records.ts';
import { SignalMap } from '#foundation/signals.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { renderAttachmentStrip } from '#notes/attachments/item-attachments.ts';
import { flushRichSave } from '#notes/editor/drafts.ts';
import type { PaperLook } from '#notes/editor/editor-options.ts';
import { createRichEditor } from '#notes/editor/rich-editor.ts';
import { renderNotebookWorkspace } from '#notes/notebook/notebook-workspace.ts';
import { popOpenButton } from '#notes/notebook/page-sheet.ts';
import { noteText } from '#notes/store-text.ts';
import type { Block, BlockConfig } from '#plan/document/layout-types.ts';
import type { Note, Notebook } from '#plan/document/note-types.ts';
import { noteBlockNoteId, noteBlockSource } from '#plan/notes/note-block.ts';
import { noteDisplayTitle } from '#plan/notes/note-title.ts';
import { routeText } from '#shell/hooks.ts';
import { openScreen } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { watchNoteBoxClip } from './more-text-below.ts';
import { buildNotebookSelect, makeNotePicker, pickedNote, pickedNotebook } from './note-pickers.ts';

/** The surroundings of a note box. */
export interface NoteBoxPlace {
  store: PlanStore;
  /** Stores settings of the box. Undefined on a page that can't be changed. */
  saveConfig?: ((config: BlockConfig) => void) | undefined;
}

// The notes that were created from the first words in a box, by block id. Needed because a page that can't be changed
// doesn't store the note's id.
const boxNotes = new SignalMap<string, string>();

const editorKey = ({ id }: Block): string => `box:${id}:note`;

/** The settings for showing a note in a box. */
export const showNote = (noteId: string): BlockConfig => ({
  source: 'note',
  noteId,
  pageId: null,
  notepadId: null,
});
export const showNotebook = (notepadId: string): BlockConfig => ({
  source: 'notebook',
  notepadId,
  pageId: null,
});

const textOf = (value: unknown): string | undefined => (typeof value === 'string' && value) || undefined;

/** The paper of the box if it has its own, otherwise that of the notebook. */
function lookOf({ config }: Block, notebook: Notebook | undefined): PaperLook {
  const { paper, size, font } = notebook?.look ?? {};
  return {
    paper: textOf(config.paper) ?? paper,
    size: textOf(config.size) ?? size,
    font: textOf(config.font) ?? font,
    lines: typeof config.lines === 'number' ? config.lines : textOf(config.lines),
  };
}

/** The note in the settings of a box, or the one that was created in it. */
function noteOf({ data }: PlanStore, block: Block): Note | undefined {
  return recordById(data.notes, noteBlockNoteId(block)) ?? recordById(data.notes, boxNotes.get(block.id));
}

/** Stores the text of a box. The first words create the note. */
function storeWords(place: NoteBoxPlace, block: Block, html: string, body: string): void {
  const { store, saveConfig } = place;
  const note = noteOf(store, block);
  if (note) {
    store.updateNote(note.id, { html, body });
    return;
  }
  if (!body.trim()) return;
  store.batch('Added a note', () => {
    const { id } = store.addNote({ html, body });
    boxNotes.set(block.id, id);
    saveConfig?.(showNote(id));
  });
}

function popOpen({ store }: NoteBoxPlace, block: Block): void {
  flushRichSave(editorKey(block));
  const note = noteOf(store, block);
  if (note) openScreen('openNote', store, note.id, undefined, { large: true });
}

function writtenBox(place: NoteBoxPlace, block: Block, note: Note | undefined): HTMLElement {
  const firstWords = { html: '', save: (html: string, body: string) => storeWords(place, block, html, body) };
  const editor = createRichEditor({
    key: editorKey(block),
    placeholder: note ? 'Write anything…' : 'Write a note…',
    look: lookOf(block, place.store.notepad(note?.notebookId)),
    toolsWhenLarge: true,
    ...(note ? noteText(place.store, note) : firstWords),
  });
  const box = makeDiv(
    'np-box is-page',
    note && popOpenButton(() => popOpen(place, block)),
    editor,
    note && renderAttachmentStrip(place.store, { kind: 'note', id: note.id }),
  );
  watchNoteBoxClip(box);
  return box;
}

/** A box without a note, with a button for choosing one. */
function emptyBox(
  { store, saveConfig }: NoteBoxPlace,
  says: string,
  menu: HTMLSelectElement,
  picked: (store: PlanStore, menu: HTMLSelectElement) => BlockConfig | undefined,
): HTMLElement {
  const show = () => {
    const config = picked(store, menu);
    if (config) saveConfig?.(config);
  };
  return makeDiv(
    'np-box is-empty',
    makeDiv('np-box-says', says),
    saveConfig && makeDiv('np-box-pick', menu, makeButton('mini-btn', show, 'Show it')),
  );
}

function notebookBox(place: NoteBoxPlace, block: Block): HTMLElement {
  const { store } = place;
  const { notepadId, layout, showSections, showPages } = block.config;
  const notebook = store.notepad(textOf(notepadId));
  if (!notebook) {
    const says = notepadId ? 'The notebook this showed was deleted.' : 'Pick a notebook to show here.';
    return emptyBox(place, says, buildNotebookSelect(store, undefined), (_, menu) =>
      showNotebook(pickedNotebook(store, menu)),
    );
  }
  const isSide = layout === 'side';
  return makeDiv(
    'np-box is-pad',
    renderNotebookWorkspace(store, notebook, {
      key: `box:${block.id}`,
      compact: !isSide,
      layout: isSide ? 'side' : 'top',
      showSections: showSections !== false,
      showPages: showPages !== false,
      look: lookOf(block, notebook),
    }),
  );
}

/** A box on a page, for writing in a single note or in a whole notebook. */
export function renderNoteBox(place: NoteBoxPlace, block: Block): HTMLElement {
  if (noteBlockSource(block) === 'notebook') return notebookBox(place, block);
  const { store } = place;
  const note = noteOf(store, block);
  if (note || !noteBlockNoteId(block)) return writtenBox(place, block, note);
  return emptyBox(place, 'The note this showed was deleted.', makeNotePicker(store, undefined), (_, menu) => {
    const id = pickedNote(store, menu);
    return id ? showNote(id) : undefined;
  });
}

/** The title of a box and what it opens. Undefined if the box has no note. */
export function noteBoxTitleLink(
  place: NoteBoxPlace,
  block: Block,
): { text: string; href?: string; open?: () => void } | undefined {
  const { store } = place;
  if (noteBlockSource(block) === 'notebook') {
    const notebook = store.notepad(textOf(block.config.notepadId));
    return notebook && { text: notebook.name, href: `#${routeText('notepad', notebook.id)}` };
  }
  const note = noteOf(store, block);
  return note && { text: noteDisplayTitle(note), open: () => popOpen(place, block) };
}
