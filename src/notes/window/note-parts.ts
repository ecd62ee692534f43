import { dateKeyOf, relativeDay } from '#foundation/dates.ts';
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
import { noteTextKeeper } from '#notes/store-text.ts';
import type { Note } from '#plan/document/note-types.ts';
import { noteHtml } from '#plan/notes/markup.ts';
import { routeText } from '#shell/hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { placesOfNote } from './note-places.ts';

/** A note that is open over the page, and how its parts reach out of it. */
export interface NoteView {
  store: PlanStore;
  note: Note;
  close: () => void;
  /** Opens it in its other size. */
  resize: () => void;
}

/** Names what is written on a note while it is open over the page. */
export const noteEditorKey = (noteId: string): string => `note:${noteId}`;

/** Stores a change of a note as one step to undo. */
export function changeNote(
  { store, note }: NoteView,
  label: string,
  changes: Parameters<PlanStore['updateNote']>[1],
): void {
  store.batch(label, () => store.updateNote(note.id, changes));
}

/** Stores a title, unless it is blank or the one that the note has. */
export function renameNote(store: PlanStore, note: Note | undefined, typed: string): void {
  const title = typed.trim();
  if (!note || !title || title === note.title) return;
  store.batch('Renamed the note', () => store.updateNote(note.id, { title }));
}

/** The title of a note, which is pressed to be changed. */
export function noteTitle({ store, note }: NoteView): HTMLElement {
  const rename = (title: string) => renameNote(store, note, title);
  return buildElement(
    'h2',
    { class: 'note-heading' },
    renameableLabel(note.title, 'tpop-title tw-title', rename, 'Untitled'),
  );
}

/** A button that shows a sign and tells its name when it is pointed at. */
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

/** Lets the person give a note its picture. */
export const addPicture = (view: NoteView): void => askForPicture(view, 'Add a picture');

/** The picture of a note with the ways to change it; null for a note without one. */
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

/** The text of a note. */
export function noteEditor({ store, note, close }: NoteView, look?: PaperLook): HTMLElement {
  return createRichEditor({
    key: noteEditorKey(note.id),
    html: noteHtml(note),
    placeholder: 'Write the note…',
    look,
    alwaysTools: look !== undefined,
    save: noteTextKeeper(store, note),
    // A large note is there to be written on, and is done when the writing is.
    onEscape: look && close,
  });
}

/** Where in the application the note is seen, as links; null where that is nowhere. */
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

/** When a note was last changed, or else when it was written. */
export function noteAge({ updatedAt, createdAt }: Note): string {
  return updatedAt
    ? `edited ${relativeDay(dateKeyOf(updatedAt))}`
    : `written ${relativeDay(dateKeyOf(createdAt))}`;
}
