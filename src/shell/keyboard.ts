import { isUndoKey } from '#foundation/ui/fields.ts';
import { letGoOnEscape } from './cells.ts';
import { openFindPalette } from './find/find-palette.ts';
import { openNewItem } from './new-items.ts';
import type { CreateKind } from './openers.ts';
import type { ShellCore } from './shell-core.ts';
import { afterTypingMs, isField, openNextLine } from './typing.ts';
import { undoNewest } from './undo.ts';

/** What a letter opens: something new, the palette, a mode or the planner. */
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

/** What a key pressed by itself opens. */
function letterKeyTarget(event: KeyboardEvent): LetterTarget | undefined {
  if (event.metaKey || event.ctrlKey || event.altKey || event.shiftKey || event.key.length !== 1)
    return undefined;
  const letter = event.key.toLowerCase();
  return Object.hasOwn(letterTargets, letter) ? letterTargets[letter] : undefined;
}

// Each kind of window that covers the page.
const overlaySelectors = [
  '[aria-modal="true"]',
  '.overlay',
  '.key-sheet-back',
  '.newitem-back',
  '.tw-scrim',
  '.sw-scrim',
  '.panel-scrim',
  '.share-scrim',
  '.pbar-scrim',
  '.play-pop-scrim',
  '.note-backdrop',
  '.qa-back',
  '.pv-back',
  '.glyph-pop',
].join(',');

/** Whether a window lies over the page; keys then belong to it. */
export function overlayOpen(): boolean {
  return document.querySelector(overlaySelectors) !== null;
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

/** What a key pressed outside of fields does, or nothing. */
function actionOf(shell: ShellCore, event: KeyboardEvent): (() => void) | undefined {
  if (isUndoKey(event)) {
    return () => undoNewest(shell);
  }
  const target = letterKeyTarget(event);
  if ((!target && event.key !== 'Escape') || overlayOpen()) return undefined;
  if (!target) return letGoOnEscape() ? () => {} : undefined;
  return () => openByLetter(shell, target);
}

function isEmptyLine(field: EventTarget | null): boolean {
  return (field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement) && field.value === '';
}

/** Lets keys open things and take steps back, while no field has them and no gate stands before the plan. */
export function listenToKeys(shell: ShellCore): void {
  let last = { at: 0, key: '', field: document.documentElement };
  /** Escape has ended the text, and so has an Enter that took the field away. */
  const mayStillType = () =>
    Date.now() - last.at < afterTypingMs &&
    last.key !== 'Escape' &&
    (last.key !== 'Enter' || last.field.isConnected);
  // Before the field itself and the window around it, which may keep a key from all others.
  const note = ({ target, key }: KeyboardEvent) => {
    if (isField(target)) last = { at: Date.now(), key, field: target };
  };
  window.addEventListener('keydown', note, { capture: true });
  let edited: { field: EventTarget | null; isEmpty: boolean } | undefined;
  const noteEdit = ({ target }: Event) => {
    edited = { field: target, isEmpty: isEmptyLine(target) };
  };
  window.addEventListener('input', noteEdit, { capture: true });
  /** What was typed there has been added: that is what can be taken back, not the typing. */
  const hasNoWords = (field: EventTarget | null) =>
    isEmptyLine(field) && !(edited?.field === field && edited.isEmpty);
  document.addEventListener('keydown', (event) => {
    if (document.documentElement.classList.contains('is-gated')) return;
    if (isField(event.target) && !(isUndoKey(event) && hasNoWords(event.target))) return;
    const isPlain = !event.metaKey && !event.ctrlKey && !event.altKey;
    if (isPlain && mayStillType()) return;
    // A look for windows goes through the whole page: not for a key that is only held.
    if (isPlain && event.key.length === 1 && !overlayOpen() && openNextLine(event)) return;
    const act = actionOf(shell, event);
    if (!act) return;
    event.preventDefault();
    act();
  });
}
