import './column-adders.css';
import { computed } from '#foundation/signals.ts';
import { cutText } from '#foundation/text.ts';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { takeEscape } from '#foundation/ui/windows.ts';
import { hasQuickAddHost, openQuickAdd } from '#tasks/capture/quick-add.ts';
import type { QuickAddRequest } from '#tasks/capture/quick-add-dialog.ts';
import { focusDrawnField, opensAddField, renderAddField } from './add-field.ts';
import { boardDrafts, boardState } from './board-state.ts';

/** A way to add something to a column. */
export interface ColumnAdd {
  /** What is added: "Task", "Note", "Habit", "Picture" or another word. */
  label: string;
  /** The placeholder of the text field. */
  placeholder?: string;
  onAdd?: (title: string, body?: string) => void;
  /** What the sheet for new items starts with, so that the new item belongs to the column. */
  defaults?: QuickAddRequest['defaults'];
  /** If true, the field takes several lines of text and a title. */
  compose?: boolean;
  /** Runs when the button is pressed, instead of opening a field. */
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

/**
 * The accessible name of a button that adds to a column. It includes the column, because each column has such a button.
 */
export function columnAddName(word: string, column: string): string {
  return `Add ${word.toLowerCase()} to ${column}`;
}

/** One way to add something to a column: the button, or the field that it has opened. */
function renderColumnAdd(prefix: string, columnId: string, add: ColumnAdd, column?: string): HTMLElement {
  const { label, placeholder = 'Title', defaults = {}, pick, onAdd = () => {} } = add;
  const word = label.toLowerCase();
  const addButton = (title: string, onClick: () => void) => {
    const button = makeButton('text-btn column-add', onClick, `+ ${label}`);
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
  if (!computed(() => boardState.columnAdderOpen === key)) {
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

/** The buttons that add something to a column. The name of the column is only needed if there are several. */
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

/** The form for a new note in a column: the text, and an optional title above it. */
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
      makeButton('mini-btn is-main', () => finish(true), 'Save'),
      makeButton('mini-btn', () => finish(false), 'Cancel'),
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
