import { dateKeyOf, relativeDay } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { renameableLabel } from '#foundation/ui/fields.ts';
import type { PaperLook } from '#notes/editor/editor-options.ts';
import { createRichEditor } from '#notes/editor/rich-editor.ts';
import {
  clearNotePicture,
  notePictureView,
  setNotePictureFile,
  setNotePictureLink,
} from '#notes/pictures/note-picture.ts';
import { openPictureSheet } from '#notes/pictures/picture-sheet.ts';
import { noteText } from '#notes/store-text.ts';
import type { Note } from '#plan/document/note-types.ts';
import { routeText } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { placesOfNote } from './note-places.ts';

/** A note that is open in a window, with functions of the window. */
export interface NoteView {
  store: PlanStore;
  note: Note;
  close: () => void;
  /** Opens the note in the other window size. */
  resize: () => void;
}

/** The key of the editor for a note that is open in a window. */
export const noteEditorKey = (noteId: string): string => `note:${noteId}`;

/** Changes a note, as one step to undo. */
export function changeNote(
  { store, note }: NoteView,
  label: string,
  changes: Parameters<PlanStore['updateNote']>[1],
): void {
  store.batch(label, () => store.updateNote(note.id, changes));
}

/** Stores a typed title, unless it is empty or unchanged. */
export function renameNote(store: PlanStore, id: string, typed: string): void {
  const stored = recordById(store.data.notes, id)?.title;
  const title = typed.trim();
  if (stored === undefined || !title || title === stored) return;
  store.batch('Renamed the note', () => store.updateNote(id, { title }));
}

/** The title of a note, which can be pressed to change it. */
export function noteTitle({ store, note }: NoteView): HTMLElement {
  const { id, title } = note;
  const rename = (typed: string) => renameNote(store, id, typed);
  return buildElement(
    'h2',
    { class: 'note-heading' },
    renameableLabel(title, 'tpop-title tw-title', rename, 'Untitled'),
  );
}

/** A button with a symbol. Its name is shown as a tooltip. */
export function signButton(
  name: string,
  sign: Child,
  onPress: () => void,
  className = '',
): HTMLButtonElement {
  const button = makeButton(`icon-btn ${className}`.trim(), onPress, sign);
  button.title = button.ariaLabel = name;
  return button;
}

function askForPicture({ store, note }: NoteView, heading: string): void {
  openPictureSheet({
    heading,
    onLink: (address) => setNotePictureLink(store, note, address),
    onFile: (file) => void setNotePictureFile(store, note, file),
  });
}

/** Asks for a picture for a note without one. */
export const addPicture = (view: NoteView): void => askForPicture(view, 'Add a picture');

/** The picture of a note, with buttons for changing it. Null if there is none. */
export function notePicture(view: NoteView): HTMLElement | null {
  const { store, note } = view;
  const picture = notePictureView(note, 'tpop-image');
  picture?.append(
    makeDiv(
      'tpop-image-acts',
      makeButton('mini-btn', () => askForPicture(view, 'Change the picture'), 'Change'),
      makeButton('mini-btn', () => clearNotePicture(store, note), 'Remove'),
    ),
  );
  return picture;
}

/** The editor for the text of a note. */
export function noteEditor({ store, note, close }: NoteView, look?: PaperLook): HTMLElement {
  return createRichEditor({
    key: noteEditorKey(note.id),
    placeholder: 'Write the note…',
    look,
    alwaysTools: look !== undefined,
    ...noteText(store, note),
    // In the large window, Escape closes the note, because it is only for writing.
    onEscape: look && close,
  });
}

/** Links to the pages on which the note is shown. Null if there are none. */
export function locatedOn({ store, note, close }: NoteView): HTMLElement | null {
  const places = placesOfNote(store, note.id);
  if (places.length === 0) return null;
  const links = places.map(({ label, page, query }, index) => {
    const link = buildElement('a', { href: `#${routeText(page, query)}`, title: `Open ${label}` }, label);
    link.addEventListener('click', close);
    return [index > 0 && ', ', link];
  });
  return makeDiv('note-places', makeSpan('note-places-name', 'Located on: '), links);
}

/** When a note was last edited, or else when it was created. */
export function noteAge({ updatedAt, createdAt }: Note): string {
  return updatedAt
    ? `edited ${relativeDay(dateKeyOf(updatedAt))}`
    : `written ${relativeDay(dateKeyOf(createdAt))}`;
}
