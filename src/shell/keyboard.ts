import { isUndoKey } from '#foundation/ui/fields.ts';
import { isWindowOpen } from '#foundation/ui/windows.ts';
import { openFindPalette } from './find/find-palette.ts';
import { openNewItem } from './new-items.ts';
import type { CreateKind } from './openers.ts';
import type { ShellCore } from './shell-core.ts';
import { letGoOnEscape } from './shell-state.ts';
import { isCharacter, isField, offerNextLine, typeNextLine, wordPaceMs } from './typing.ts';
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

/** Whether a key types a character. The space bar can also press a button. */
const isTyping = (event: KeyboardEvent): boolean =>
  isCharacter(event) &&
  !event.metaKey &&
  !event.ctrlKey &&
  !event.altKey &&
  !(event.key === ' ' && event.target instanceof HTMLButtonElement);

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
      openNewItem(shell, target, { byLetter: true });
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
  if ((!target && event.key !== 'Escape') || isWindowOpen()) return undefined;
  if (!target) return letGoOnEscape() ? () => {} : undefined;
  return () => openByLetter(shell, target);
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
  let last: Event | undefined;
  let previous: Event | undefined;
  const notePace = (event: Event) => {
    if (event instanceof KeyboardEvent && event.key === 'Shift') return;
    previous = last;
    last = event;
  };
  window.addEventListener('keydown', notePace, { capture: true });
  window.addEventListener('pointerdown', notePace, { capture: true });
  // A text is finished by Enter, or by a press on the main button right after it was typed.
  const noteFinished = (event: Event) => {
    const isFinished =
      event instanceof KeyboardEvent
        ? event.key === 'Enter' && !event.isComposing && isField(event.target)
        : event.target instanceof Element &&
          event.target.closest('.is-main') &&
          previous instanceof KeyboardEvent &&
          isField(previous.target);
    if (isFinished) offerNextLine();
  };
  window.addEventListener('keydown', noteFinished, { capture: true });
  window.addEventListener('click', noteFinished, { capture: true });
  const isInWord = ({ timeStamp }: KeyboardEvent) =>
    previous instanceof KeyboardEvent && isTyping(previous) && timeStamp - previous.timeStamp < wordPaceMs;
  document.addEventListener('keydown', (event) => {
    if (document.documentElement.classList.contains('is-gated')) return;
    if (isField(event.target) && !(isUndoKey(event) && hasNoWords(event.target))) return;
    const act = actionOf(shell, event);
    if (isTyping(event) && ((!isWindowOpen() && typeNextLine(event, act)) || isInWord(event))) return;
    if (!act) return;
    event.preventDefault();
    act();
  });
}
