import { isUndoKey } from '#foundation/ui/fields.ts';
import { isFieldLeft } from '#foundation/ui/focus.ts';
import { closeWindows, isWindowOpen } from '#foundation/ui/windows.ts';
import { openFindPalette } from './find/find-palette.ts';
import { openNewItem } from './new-items.ts';
import { listenToTyping, takeLetter } from './next-line.ts';
import type { CreateKind } from './openers.ts';
import type { ShellCore } from './shell-core.ts';
import { letGoOnEscape } from './shell-state.ts';
import { isField, isTyping } from './typing.ts';
import { undoNewest } from './undo.ts';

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
/** Those that open a field. */
const fieldLetters = 'tes';

/** The target of a key that was pressed alone. */
function letterKeyTarget(event: KeyboardEvent): LetterTarget | undefined {
  if (!isTyping(event) || event.shiftKey) return undefined;
  const letter = event.key.toLowerCase();
  return Object.hasOwn(letterTargets, letter) ? letterTargets[letter] : undefined;
}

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
    case 'task':
    case 'event':
      openNewItem(shell, target, true);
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

/**
 * The first task in sight, if a key goes there: ArrowDown while nothing else has the focus. From there, the arrow keys go
 * from task to task. On a page that was entered by mouse, people mean to scroll.
 */
function taskToEnter({
  key,
  target,
  altKey,
  ctrlKey,
  metaKey,
  shiftKey,
}: KeyboardEvent): HTMLElement | undefined {
  if (key !== 'ArrowDown' || altKey || ctrlKey || metaKey || shiftKey || isWindowOpen()) return undefined;
  if (!(target instanceof Element && target.matches('body, main:focus-visible'))) return undefined;
  const titles = document.querySelectorAll<HTMLElement>('.strip :is([data-task], [data-shared-task]) .title');
  return [...titles].find((title) => {
    const { top, bottom } = title.getBoundingClientRect();
    return top > 0 && top < bottom && bottom < innerHeight;
  });
}

/** Whether letters belong to an open window. After Escape has left a text there, they are shortcuts that also close it. */
const isForWindow = () => isWindowOpen() && !isFieldLeft();

/** The action of a key outside text fields, if it has one. */
function actionOf(shell: ShellCore, event: KeyboardEvent): (() => void) | undefined {
  if (isUndoKey(event)) {
    return () => undoNewest(shell);
  }
  const task = taskToEnter(event);
  if (task) return () => task.focus();
  const target = letterKeyTarget(event);
  if ((!target && event.key !== 'Escape') || isForWindow()) return undefined;
  if (!target) return letGoOnEscape() ? () => {} : undefined;
  const isInWindow = isWindowOpen();
  return () => {
    if (isInWindow) closeWindows();
    openByLetter(shell, target);
  };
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
   * Whether the field was emptied because its text was added as an item. Ctrl+Z then removes the item, instead of
   * restoring the text.
   */
  const hasNoWords = (field: EventTarget | null) =>
    isEmptyLine(field) && !(edited?.field === field && edited.isEmpty);
  listenToTyping();
  document.addEventListener('keydown', (event) => {
    if (document.documentElement.classList.contains('is-gated')) return;
    if (isField(event.target) && !(isUndoKey(event) && hasNoWords(event.target))) return;
    const act = actionOf(shell, event);
    if (isTyping(event) && !isForWindow() && takeLetter(event, act, fieldLetters.includes(event.key))) return;
    if (!act) return;
    event.preventDefault();
    act();
  });
}
