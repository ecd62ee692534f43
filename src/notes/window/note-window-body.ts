import { buildElement, type Child, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { attachmentsSection } from '#notes/attachments/item-attachments.ts';
import { noteColourPicker } from '#notes/note-colours.ts';
import { hasNotePicture } from '#notes/pictures/note-picture.ts';
import { addSketchButton, sketchBlocks } from '#notes/sketch/note-sketches.ts';
import { noteKinds } from '#plan/document/plan-constants.ts';
import { priorityPinButton } from '#tasks/row/priority-pin.ts';
import { offerBegunComment } from '#tasks/window/comment-box.ts';
import { renderThreadTabs } from '#tasks/window/item-tabs.ts';
import { mentionNames, threadAccess } from '#tasks/window/item-thread.ts';
import { windowRow } from '#tasks/window/item-window.ts';
import { fileNotePicker } from './filing.ts';
import { noteLinks } from './note-links.ts';
import {
  addPicture,
  changeNote,
  locatedOn,
  type NoteView,
  noteEditor,
  notePicture,
  noteTitle,
  signButton,
} from './note-parts.ts';

const sketchHeight = 420;

function head(view: NoteView): HTMLElement {
  const { store, note, close, resize } = view;
  const pin = priorityPinButton(store, 'note', note.id, Boolean(note.pinned || note.starred));
  return makeDiv(
    'tw-head',
    makeDiv('tw-name-line', noteTitle(view)),
    makeDiv(
      'tw-head-acts',
      addSketchButton(store, note.id, 'icon-btn', '✏️'),
      pin,
      signButton('Pop it open', buildIcon(iconPaths.expand, 16), resize),
      signButton('Close', '×', close, 'tw-x'),
    ),
  );
}

function kindSelect(view: NoteView): HTMLSelectElement {
  const select = buildElement(
    'select',
    { class: 'cmp-input', 'aria-label': 'Type' },
    noteKinds.map(({ id, label }) => buildElement('option', { value: id }, label)),
  );
  select.value = noteKinds.find(({ id }) => id === view.note.type)?.id ?? noteKinds[0].id;
  select.addEventListener('change', () => changeNote(view, 'Changed the type', { type: select.value }));
  return select;
}

function details(view: NoteView): Child {
  const { store, note } = view;
  return [
    windowRow('Notebook', fileNotePicker(store, note)),
    buildElement('h3', { class: 'tw-head3' }, 'Details'),
    windowRow('Type', kindSelect(view)),
    windowRow(
      'Note Color',
      noteColourPicker(note.colour, (colour) => changeNote(view, 'Changed the color', { colour })),
    ),
    !hasNotePicture(note) &&
      windowRow(
        'Main picture',
        makeButton('mini-btn', () => addPicture(view), 'Add a picture'),
      ),
    windowRow('Linked to', noteLinks(view), true),
  ];
}

function foot({ store, note, close }: NoteView): HTMLElement {
  const remove = () => {
    close();
    store.deleteNote(note.id);
    undoToast(store, 'Deleted');
  };
  const saveNote = () => {
    close();
    offerBegunComment(threadAccess(store, 'note', note.id));
  };
  const save = makeButton('mini-btn is-main tw-save', saveNote, 'Save');
  // The edited field keeps the focus until the click, which saves it.
  save.addEventListener('mousedown', (event) => event.preventDefault());
  return makeDiv('tw-foot', makeButton('mini-btn tw-delete', remove, 'Delete'), save);
}

/** A note with all its fields. */
export function noteWindowBody(view: NoteView): HTMLElement[] {
  const { store, note } = view;
  const about = [
    sketchBlocks(store, note.id, sketchHeight),
    notePicture(view),
    noteEditor(view),
    locatedOn(view),
    attachmentsSection(store, { kind: 'note', id: note.id }),
  ];
  // On a phone, everything is in one column.
  const isPhone = isPhoneWidth();
  const fields = makeDiv('tw-fields', isPhone && about, details(view));
  const names = mentionNames(store, 'note', note.id);
  const side = renderThreadTabs([fields], () => threadAccess(store, 'note', note.id, names), {
    names,
  });
  return [
    makeDiv('tw-main', head(view), !isPhone && makeDiv('tw-main-in', about)),
    makeDiv('tw-side', side, foot(view)),
  ];
}
