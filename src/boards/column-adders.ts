import './column-adders.css';
import { answer } from '#foundation/reads.ts';
import { cutText } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { takeEscape } from '#foundation/ui/floating.ts';
import { hasQuickAddHost, openQuickAdd } from '#tasks/capture/quick-add.ts';
import type { QuickAddRequest } from '#tasks/capture/quick-add-dialog.ts';
import { focusDrawnField, opensAddField, renderAddField } from './add-field.ts';
import { boardDrafts, boardState } from './board-state.ts';

/** A way to make something in a column. */
export interface ColumnAdd {
  /** What it makes: "Task", "Note", "Habit", "Picture" or another word. */
  label: string;
  /** What the empty field says. */
  placeholder?: string;
  onAdd?: (title: string, body?: string) => void;
  /** Where it would go, for the sheet that makes it. */
  defaults?: QuickAddRequest['defaults'];
  /** Several lines are written, not only a title. */
  compose?: boolean;
  /** Runs on a press, in place of any field. */
  pick?: () => void;
}

const quickKinds: Readonly<Record<string, QuickAddRequest['kind']>> = {
  Task: 'task',
  Note: 'note',
  Habit: 'habit',
};

const titleLength = 80;
const tallest = 320;

function closeAdder(): void {
  boardState.columnAdderOpen = undefined;
  boardDrafts.columnAdderText = '';
  boardDrafts.columnAdderTitle = '';
}

/** What a button that adds to a column is called where it is read out: there is one like it in every column. */
export function columnAddName(word: string, column: string): string {
  return `Add ${word.toLowerCase()} to ${column}`;
}

/** One way to make something in a column: its button, or the field that this has opened. */
function renderColumnAdd(prefix: string, columnId: string, add: ColumnAdd, column?: string): HTMLElement {
  const { label, placeholder = 'Title', defaults = {}, pick, onAdd = () => {} } = add;
  const word = label.toLowerCase();
  const addButton = (title: string, onClick: () => void) => {
    const button = makeButton('column-add', onClick, `+ ${label}`);
    button.title = title;
    if (column) button.ariaLabel = columnAddName(label, column);
    return button;
  };
  if (pick) return addButton(`Add a ${word} here`, pick);

  const kind = quickKinds[label];
  if (kind && hasQuickAddHost()) {
    return addButton(`Add a ${word} here`, () => openQuickAdd({ kind, defaults, onAdd }));
  }

  const key = `${prefix}:${columnId}:${label}`;
  if (!answer(() => boardState.columnAdderOpen === key)) {
    const open = () => {
      closeAdder();
      boardState.columnAdderOpen = key;
    };
    return opensAddField(addButton(`Add ${word} to this list`, open), key);
  }
  if (add.compose) return renderNoteComposer(add);
  return renderAddField({
    place: key,
    placeholder,
    text: boardDrafts.columnAdderText,
    onType: (text) => {
      boardDrafts.columnAdderText = text;
    },
    onFinish: (title) => {
      closeAdder();
      if (title) onAdd(title);
    },
  });
}

/** The ways to make something in a column, in a row; with the name of the column where there is more than one. */
export function renderColumnAdders(
  prefix: string,
  columnId: string,
  adds: readonly ColumnAdd[],
  column?: string,
): HTMLDivElement {
  const adders = adds.map((add) => renderColumnAdd(prefix, columnId, add, column));
  const isOpen = adders.some((adder) => !adder.matches('.column-add'));
  return makeDiv(isOpen ? 'column-adders is-open' : 'column-adders', adders);
}

/** Writes a note in a column: its text, and above it a title for those who want one. */
export function renderNoteComposer({
  placeholder = 'Take a note…',
  onAdd = () => {},
}: ColumnAdd): HTMLElement {
  const title = buildElement('input', {
    class: 'note-add-title',
    type: 'text',
    placeholder: 'Title (optional)',
    'aria-label': 'Title (optional)',
    autocomplete: 'off',
    value: boardDrafts.columnAdderTitle,
    onInput: () => {
      boardDrafts.columnAdderTitle = title.value;
    },
  });
  const text = buildElement('textarea', {
    class: 'note-add-text',
    rows: 3,
    spellcheck: true,
    placeholder,
    'aria-label': placeholder,
    value: boardDrafts.columnAdderText,
  });
  const grow = () => {
    title.hidden = !text.value.trim();
    text.style.height = 'auto';
    text.style.height = `${Math.min(tallest, Math.max(72, text.scrollHeight))}px`;
  };

  let isOver = false;
  const finish = (saves: boolean) => {
    if (isOver) return;
    isOver = true;
    closeAdder();
    const body = text.value.trim();
    const name = title.value.trim() || cutText(body.split('\n')[0] ?? '', titleLength);
    if (saves && name) onAdd(name, body);
  };
  const composer = makeDiv(
    'note-add',
    title,
    text,
    makeDiv(
      'note-add-acts',
      makeButton('mini-btn', () => finish(false), 'Cancel'),
      makeButton('mini-btn is-main', () => finish(true), 'Save'),
    ),
  );
  text.addEventListener('input', () => {
    boardDrafts.columnAdderText = text.value;
    grow();
  });
  composer.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    const isInTitle = event.target === title;
    if (!isInTitle && !(event.target === text && (event.metaKey || event.ctrlKey))) return;
    event.preventDefault();
    finish(true);
  });
  for (const field of [title, text]) {
    takeEscape(field, () => {
      finish(false);
      return true;
    });
  }
  focusDrawnField(text);
  setTimeout(grow, 30);
  return composer;
}
