import { isUndoKey } from '#foundation/ui/fields.ts';
import { overlayOpen } from '#foundation/ui/windows.ts';
import { openFindPalette } from './find/find-palette.ts';
import { openNewItem } from './new-items.ts';
import type { CreateKind } from './openers.ts';
import type { ShellCore } from './shell-core.ts';
import { letGoOnEscape } from './shell-state.ts';
import { isField } from './typing.ts';
import { undoNewest } from './undo.ts';

/** For how long after the last key in a text field a person may still be typing, although it has lost the focus. */
const afterTypingMs = 2_000;

/** What a letter opens: the Create sheet, the search, a mode, or the planner. */
type LetterTarget =
  Extract<CreateKind, 'task' | 'event'> | 'search' | 'orvane' | 'do' | 'notes' | 'calendar' | 'planner';

const letterTargets: Readonly<Record<string, LetterTarget>> = {
  t: 'task',
  e: 'event',
  s: 'search',
  a: 'orvane',
  d: 'do',
  n: 'notes',
  c: 'calendar',
  p: 'planner',
};

/** The target of a key that was pressed alone. */
function letterKeyTarget(event: KeyboardEvent): LetterTarget | undefined {
  if (event.metaKey || event.ctrlKey || event.altKey || event.shiftKey) return undefined;
  const letter = event.key.toLowerCase();
  return Object.hasOwn(letterTargets, letter) ? letterTargets[letter] : undefined;
}

/** The button of the page that has the key for a new task, such as the one that adds it to the day of the planner. */
const ownTaskButton = () => document.querySelector<HTMLElement>('main [aria-keyshortcuts="T"]');

function openByLetter(shell: ShellCore, target: LetterTarget): void {
  const openPage = (page: string, query?: string) => {
    if (!shell.allowed(page)) return;
    shell.go(page, query);
    shell.enterPage();
  };
  switch (target) {
    case 'search':
      openFindPalette(shell);
      break;
    case 'task': {
      const button = ownTaskButton();
      if (button) button.click();
      else openNewItem(shell, target);
      break;
    }
    case 'event':
      openNewItem(shell, target);
      break;
    case 'orvane':
      openPage(shell.topPage('orvane', 'orvhome'));
      break;
    case 'do':
      openPage(shell.topPage('do', 'today'));
      break;
    case 'planner':
      openPage('planner', 'today');
      break;
    default:
      openPage(target);
  }
}

/** The action of a key outside text fields, if it has one. */
function actionOf(shell: ShellCore, event: KeyboardEvent): (() => void) | undefined {
  if (isUndoKey(event)) {
    return () => undoNewest(shell);
  }
  const target = letterKeyTarget(event);
  if ((!target && event.key !== 'Escape') || overlayOpen()) return undefined;
  if (!target) return letGoOnEscape() ? () => {} : undefined;
  return () => openByLetter(shell, target);
}

/** Whether a key was pressed in a text field, also in one that can only be read. */
function isInField({ target }: Event): boolean {
  return isField(target) || (target instanceof HTMLInputElement && target.readOnly);
}

function isEmptyLine(field: EventTarget | null): boolean {
  return (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) && field.value === '';
}

/** Handles the shortcuts and Ctrl+Z, unless a text field has the focus or a gate covers the plan. */
export function listenToKeys(shell: ShellCore): void {
  let edited: { field: EventTarget | null; isEmpty: boolean } | undefined;
  const noteEdit = ({ target }: Event) => {
    edited = { field: target, isEmpty: isEmptyLine(target) };
  };
  window.addEventListener('input', noteEdit, { capture: true });
  /**
   * Whether Ctrl+Z restores text in the field. It doesn't if the field can only be read, or was emptied because its
   * text was added as an item, which the key then removes.
   */
  const hasOwnUndo = (field: EventTarget | null) =>
    isField(field) && (!isEmptyLine(field) || (edited?.field === field && edited.isEmpty));
  let typedAt = Number.NEGATIVE_INFINITY;
  // These listeners come first, because a field or its window may stop the event.
  const noteKey = ({ target, key, timeStamp, isComposing }: KeyboardEvent) => {
    if (!isComposing && (key === 'Enter' || key === 'Escape')) typedAt = Number.NEGATIVE_INFINITY;
    else if (isField(target)) typedAt = timeStamp;
  };
  const notePress = () => {
    typedAt = Number.NEGATIVE_INFINITY;
  };
  window.addEventListener('keydown', noteKey, { capture: true });
  window.addEventListener('pointerdown', notePress, { capture: true });
  document.addEventListener('keydown', (event) => {
    if (document.documentElement.classList.contains('is-gated')) return;
    if (isUndoKey(event) ? hasOwnUndo(event.target) : isInField(event)) return;
    const isPlain = !event.metaKey && !event.ctrlKey && !event.altKey;
    if (isPlain && event.timeStamp - typedAt < afterTypingMs) return;
    const act = actionOf(shell, event);
    if (!act) return;
    event.preventDefault();
    act();
  });
}
