import './note-compose.css';
import { cutText } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { offerWordsBack } from '#foundation/ui/fields.ts';
import { takeEscape } from '#foundation/ui/floating.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { storingShown } from '#foundation/ui/parts.ts';
import { afterPointerUp, isLeavingField } from '#foundation/ui/pointer-press.ts';
import { sketchPieces } from '#notes/sketch-openers.ts';
import { registerPagePieces } from '#shell/page-builders.ts';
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
} from './begun-notes.ts';

const longestTitle = 80;

/** A note without a title is called what its text begins with. */
function noteFields({ title, body }: BegunNote): { title: string; body: string } {
  if (title.trim()) return { title: title.trim(), body: body.trim() };
  const [firstLine = '', ...others] = body.trim().split('\n');
  const name = cutText(firstLine.trim(), longestTitle);
  // Of a long first line nothing is left out.
  const rest = name === firstLine.trim() ? others : [firstLine, ...others];
  return { title: name, body: rest.join('\n').trim() };
}

/** Takes a new note in one line, and more of it below when asked; with a notebook it is filed there. */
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
    // Another line has taken its place meanwhile, and shows what was typed here.
    if (!compose.isConnected) noteBegunNotes();
  };
  const keep = () => {
    const fields = noteFields(typed);
    clear();
    store.batch('Added a note', () => {
      const note = store.addNote(fields);
      if (notebookId) store.fileNote(note.id, notebookId);
    });
  };
  const add = () => {
    if (!isBlankNote(typed)) keep();
    document.querySelector<HTMLElement>('.note-compose-title')?.focus();
  };
  const { newSketchNote } = sketchPieces;
  const draw = () => {
    const words = { ...typed };
    const onMade = () => {
      // Something else may stand there once a sketch is brought back that was discarded.
      if (typed.title === words.title && typed.body === words.body) bringBackNote(place, blankNote());
    };
    const done = (noteId: string | undefined) => {
      if (!noteId && isBlankNote(typed)) bringBackNote(place, words);
    };
    newSketchNote?.(store, done, { title: words.title, body: words.body, notebookId, onMade });
  };

  const sketchButton = newSketchNote && makeButton('icon-btn', draw, buildIcon(iconPaths.pencil, 16));
  if (sketchButton) sketchButton.title = sketchButton.ariaLabel = 'New note with a sketch';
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
    more.hidden = typed.isOpen;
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
  // Several lines do not fit into one.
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
      Object.assign(typed, words);
      keepTyped();
      title.value = words.title;
      body.value = words.body;
      showMore();
    });
    return true;
  });
  compose.addEventListener('focusout', ({ relatedTarget }) => {
    if (relatedTarget instanceof Node && compose.contains(relatedTarget)) return;
    // Who looks something up in another tab comes back to go on writing.
    if (document.visibilityState === 'hidden') return;
    const leave = () => {
      // It may have been drawn anew meanwhile, or only the window has lost the focus.
      const line = compose.isConnected ? compose : document.querySelector('.note-compose');
      if (!line || line.contains(document.activeElement)) return;
      // Whoever draws on the note comes back to its words, or they go with the drawing.
      if (document.querySelector('.sk-back')) return;
      if (isBlankNote(typed)) clear();
      else keep();
    };
    // Folded in the middle of a press, it would draw away from the pointer what is being pressed below.
    afterFocusMoved(() => (isLeavingField() ? leave() : afterPointerUp(leave)));
  });
  return compose;
}

registerPagePieces({ renderNoteComposer: renderNoteCompose });
