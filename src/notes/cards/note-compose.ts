import './note-compose.css';
import { recordById } from '#foundation/records.ts';
import { cutText } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { offerWordsBack } from '#foundation/ui/fields.ts';
import { storingShown } from '#foundation/ui/parts.ts';
import { afterPointerUp, isLeavingField } from '#foundation/ui/pointer-press.ts';
import { actionToast } from '#foundation/ui/toasts.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import { keepSpaces } from '#notes/editor/insert-text.ts';
import { newSketchNote } from '#notes/sketch/note-sketches.ts';
import type { Note } from '#plan/document/note-types.ts';
import { thingInSpace } from '#plan/lists/spaces.ts';
import { openScreen } from '#shell/openers.ts';
import { afterFocusMoved } from '#shell/typing.ts';
import type { PlanStore } from '#store/plan-store.ts';
import {
  type BegunNote,
  begunNote,
  blankNote,
  bringBackNote,
  isBlankNote,
  keepBegunNotes,
  noteBegunNotes,
} from './note-drafts.ts';

const longestTitle = 80;

/** A note without a title is named after the start of its text. */
function noteFields({ title, body }: BegunNote): { title: string; body: string } {
  if (title.trim()) return { title: title.trim(), body: keepSpaces(body.trim()) };
  const [firstLine = '', ...others] = body.trim().split('\n');
  const name = cutText(firstLine.trim(), longestTitle);
  // If the first line is too long for a title, the text also keeps the complete line.
  const rest = name === firstLine.trim() ? others : [firstLine, ...others];
  return { title: name, body: keepSpaces(rest.join('\n').trim()) };
}

/** A field for adding notes, which can be expanded for longer text. With a notebook, new notes are filed there. */
export function renderNoteCompose(
  store: PlanStore,
  { notebookId }: { notebookId?: string | undefined } = {},
): HTMLElement {
  const place = notebookId ?? '';
  const typed = begunNote(place);
  const keepTyped = storingShown(keepBegunNotes);

  const title = buildElement('input', {
    class: 'note-compose-title',
    type: 'text',
    placeholder: 'Take a note…',
    'aria-label': 'Take a note',
    autocomplete: 'off',
    spellcheck: true,
    value: typed.title,
    onInput: () => {
      typed.title = title.value;
      keepTyped();
    },
  });
  const body = buildElement('textarea', {
    class: 'note-compose-body',
    placeholder: 'More…',
    'aria-label': 'More',
    rows: 4,
    spellcheck: true,
    value: typed.body,
    onInput: () => {
      typed.body = body.value;
      keepTyped();
    },
  });

  const clear = () => {
    Object.assign(typed, blankNote());
    keepTyped();
    title.value = body.value = '';
    showMore();
    // If a redraw has replaced the field, the new one has to show what was typed here.
    if (!compose.isConnected) noteBegunNotes();
  };
  const keep = () => {
    const fields = noteFields(typed);
    clear();
    const note = store.batch('Added a note', () => {
      const added = store.addNote(fields);
      store.fileNewNote(added.id, notebookId);
      return added;
    });
    tellIfOutside(note);
  };
  // Such a note isn't shown on the page where it was written.
  const tellIfOutside = (note: Note) => {
    if (thingInSpace(store.data, { note })) return;
    actionToast(
      'Note added outside this space',
      'Open it',
      () => void openScreen('openNote', store, note.id),
      () => recordById(store.data.notes, note.id) !== undefined,
    );
  };
  const add = () => {
    if (!isBlankNote(typed)) keep();
    document.querySelector<HTMLElement>('.note-compose-title')?.focus();
  };
  const draw = () => {
    const words = { ...typed };
    const onMade = () => {
      // The text is only removed if it is still the same. It can differ after a discarded sketch was restored.
      if (typed.title === words.title && typed.body === words.body) bringBackNote(place, blankNote());
    };
    const done = (noteId: string | undefined) => {
      const note = recordById(store.data.notes, noteId);
      if (note) tellIfOutside(note);
      else if (isBlankNote(typed)) bringBackNote(place, words);
    };
    newSketchNote(store, done, { title: words.title, body: keepSpaces(words.body), notebookId, onMade });
  };

  const sketchButton = makeButton('icon-btn', draw, '✏️');
  sketchButton.title = sketchButton.ariaLabel = 'New note with a sketch';
  const more = makeButton('icon-btn', () => open(), '⌄');
  more.title = more.ariaLabel = 'Write more';
  const foot = makeDiv('note-compose-foot', makeButton('mini-btn is-main', add, 'Add'));
  const compose = makeDiv(
    'note-compose',
    makeDiv('note-compose-line', title, sketchButton, more),
    body,
    foot,
  );
  const showMore = () => {
    compose.classList.toggle('is-open', typed.isOpen);
    body.hidden = foot.hidden = !typed.isOpen;
  };
  const open = () => {
    typed.isOpen = true;
    showMore();
    body.focus();
  };
  showMore();

  title.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    if (event.shiftKey) open();
    else add();
  });
  // Pasted text of several lines doesn't fit into the title, so the longer text field opens.
  title.addEventListener('paste', (event) => {
    const words = event.clipboardData?.getData('text/plain').trim() ?? '';
    if (!/[\r\n]/.test(words)) return;
    event.preventDefault();
    open();
    document.execCommand('insertText', false, words);
  });
  body.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey) || event.isComposing) return;
    event.preventDefault();
    add();
  });
  takeEscape(title, () => {
    if (isBlankNote(typed)) return false;
    const words = { ...typed };
    clear();
    offerWordsBack(title, () => {
      if (isBlankNote(typed)) bringBackNote(place, words);
      document.querySelector<HTMLElement>('.note-compose-title')?.focus();
    });
    return true;
  });
  compose.addEventListener('focusout', ({ relatedTarget }) => {
    if (relatedTarget instanceof Node && compose.contains(relatedTarget)) return;
    // When somebody looks something up in another tab, the field stays open for when they return.
    if (document.visibilityState === 'hidden') return;
    const leave = () => {
      // A redraw may have replaced the field, or only the window lost the focus. Without a field, the page was left.
      const line = compose.isConnected ? compose : document.querySelector('.note-compose');
      if (line?.contains(document.activeElement)) return;
      // While the sketch editor is open, the text is kept: either it returns to the field, or it goes into the note
      // with the sketch.
      if (document.querySelector('.sk-back')) return;
      if (isBlankNote(typed)) clear();
      else keep();
    };
    // Collapsing the field in the middle of a press would move the elements below away from the pointer.
    afterFocusMoved(() => (isLeavingField() ? leave() : afterPointerUp(leave)));
  });
  return compose;
}
