import './note-sheet.css';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { nameWithEmoji, renderGlyph } from '#foundation/ui/glyph.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { attachButton, renderAttachmentStrip } from '#notes/attachments/item-attachments.ts';
import { noteColourPicker } from '#notes/note-colours.ts';
import { hasNotePicture } from '#notes/pictures/note-picture.ts';
import { addSketchButton, sketchBlocks } from '#notes/sketch/note-sketches.ts';
import { lanesOf } from '#plan/boards/lanes.ts';
import type { BoardEntry } from '#plan/document/board-types.ts';
import { noteKinds } from '#plan/document/plan-constants.ts';
import { boardRecord, listBoards } from '#plan/lists/board-reads.ts';
import { priorityPinButton } from '#tasks/row/priority-pin.ts';
import { fileNoteIn, sortedNotebooks } from './filing.ts';
import {
  addPicture,
  changeNote,
  locatedOn,
  type NoteView,
  noteAge,
  noteEditor,
  notePicture,
  noteTitle,
  signButton,
} from './note-parts.ts';

const sketchHeight = 520;

/** The board that the note is on. */
const boardOf = ({ store, note }: NoteView): BoardEntry | undefined =>
  listBoards(store.data, { includeHidden: true }).find(({ id }) => id === note.attachedToId);

/**
 * A menu for choosing the note's column on its board. If there are no columns, the age of the note is shown instead. So
 * it is on lists, whose columns don't show notes.
 */
function placeOrAge(view: NoteView, board: BoardEntry | undefined): HTMLElement {
  const { store, note } = view;
  const lanes = lanesOf(boardRecord(store.data, board));
  if (board?.kind === 'list' || lanes.length < 2) return makeSpan('note-sheet-age', noteAge(note));
  const lane = lanes.find(({ id }) => id === note.laneId);
  const select = buildElement(
    'select',
    {
      class: 'cmp-input',
      'aria-label': 'Column',
      title: lane
        ? `In ${lane.name}. Drag it, or change it here.`
        : 'Not in a column — it sits in the list’s Notes section.',
    },
    buildElement('option', { value: '' }, 'No column'),
    lanes.map(({ id, name }) => buildElement('option', { value: id }, name)),
  );
  select.value = lane?.id ?? '';
  select.addEventListener('change', () => {
    store.batch('Moved the note', () => store.setNoteLane(note.id, select.value || null));
  });
  return select;
}

function strip(view: NoteView, board: BoardEntry | undefined): HTMLElement {
  const { store, note, close, resize } = view;
  return makeDiv(
    'note-sheet-strip',
    priorityPinButton(store, 'note', note.id, Boolean(note.pinned || note.starred)),
    noteColourPicker(note.colour, (colour) => changeNote(view, 'Changed the color', { colour })),
    makeSpan('note-sheet-space'),
    placeOrAge(view, board),
    signButton('Make it small again', buildIcon(iconPaths.shrink, 16), resize),
    signButton('Close', '×', close, 'tw-x'),
  );
}

function notebookSelect({ store, note }: NoteView): HTMLSelectElement {
  const notebook = store.notepad(note.notebookId);
  const select = buildElement(
    'select',
    {
      class: 'cmp-input',
      'aria-label': 'Notebook',
      title: notebook ? `In ${notebook.name}. Change it here.` : 'Not in a notebook.',
    },
    buildElement('option', { value: '' }, 'No notebook'),
    sortedNotebooks(store).map(({ id, glyph, name }) =>
      buildElement('option', { value: id }, nameWithEmoji(glyph, name)),
    ),
  );
  select.value = notebook?.id ?? '';
  select.addEventListener('change', () => {
    fileNoteIn(store, note, select.value || null);
  });
  return select;
}

function tools(view: NoteView): Child {
  const { store, note } = view;
  const attach = attachButton(store, { kind: 'note', id: note.id }, 'icon-btn', '📎');
  attach.title = attach.ariaLabel = 'Add attachment';
  return [
    makeSpan('note-sheet-kind', noteKinds.find(({ id }) => id === note.type)?.label ?? 'Note'),
    !hasNotePicture(note) && signButton('Add a picture', '🖼', () => addPicture(view)),
    attach,
    addSketchButton(store, note.id, 'icon-btn', '✏️'),
  ];
}

function foot(view: NoteView, board: BoardEntry | undefined): HTMLElement {
  const glyph = board?.glyph && renderGlyph(board.glyph);
  const more = makeButton('mini-btn', view.resize, glyph, board?.name ?? 'More…');
  more.title = board
    ? `On ${board.name}. Opens everything else about this note.`
    : 'Everything else about this note — a list, its type, attachments.';
  const save = makeButton('mini-btn is-main tw-save', view.close, 'Save');
  save.addEventListener('mousedown', (event) => event.preventDefault());
  return makeDiv('tw-foot', notebookSelect(view), more, makeDiv('note-sheet-tools', tools(view)), save);
}

/** A note in a large window for writing, on the paper of its notebook. */
export function noteSheetBody(view: NoteView): HTMLElement[] {
  const { store, note } = view;
  const board = boardOf(view);
  const look = { ...store.notepad(note.notebookId)?.look, fill: true };
  return [
    strip(view, board),
    makeDiv(
      'tw-main-in',
      notePicture(view),
      noteTitle(view),
      sketchBlocks(store, note.id, sketchHeight),
      noteEditor(view, look),
      renderAttachmentStrip(store, { kind: 'note', id: note.id }),
      locatedOn(view),
    ),
    foot(view, board),
  ];
}
