import { endLeftEditing } from '#foundation/ui/fields.ts';
import { toastLifetime } from '#foundation/ui/timings.ts';

const buttonLikeInputs: readonly string[] = ['checkbox', 'radio', 'button', 'submit'];

/** Whether an element uses the pressed keys as input. */
export function isField(element: EventTarget | null): element is HTMLElement {
  return (
    element instanceof HTMLSelectElement ||
    (element instanceof HTMLTextAreaElement && !element.readOnly) ||
    (element instanceof HTMLInputElement && !element.readOnly && !buttonLikeInputs.includes(element.type)) ||
    (element instanceof HTMLElement && element.isContentEditable)
  );
}

/** Whether the person is typing a text that a redraw or reload would discard. */
export function typingInProgress(): boolean {
  const focused = document.activeElement;
  if (!isField(focused)) return false;
  if (focused instanceof HTMLInputElement || focused instanceof HTMLTextAreaElement) {
    return focused.value.trim() !== '';
  }
  return focused.isContentEditable;
}

/** Letters that follow each other faster than this are words that somebody types, and not shortcuts. */
export const wordPaceMs = 300;

/** The keys that begin a character which an input method or an accent completes. */
const beginsCharacter: readonly string[] = ['Process', 'Dead'];

/** Whether a key types a character, or a part of it. */
export const isCharacter = ({ key }: KeyboardEvent): boolean =>
  key.length === 1 || beginsCharacter.includes(key);

/** What the next letters begin after something was added. */
let nextLine: { open: () => void; until: number } | undefined;
/** The first of these letters, while it could still be a shortcut. */
let held: { letter: string; timer: ReturnType<typeof setTimeout> } | undefined;

function forgetNextLine(): void {
  clearTimeout(held?.timer);
  nextLine = held = undefined;
}

/** Opens the next line. The browser types the letter that was just pressed into it. */
function beginNextLine(): void {
  const [open, letter] = [nextLine?.open, held?.letter];
  forgetNextLine();
  open?.();
  if (letter) document.execCommand('insertText', false, letter);
}

function onNextKey(event: KeyboardEvent): void {
  if (event.key === 'Escape') forgetNextLine();
  if (!held || event.key === 'Shift') return;
  if (!isCharacter(event)) {
    forgetNextLine();
    return;
  }
  // The focused control could use the key, too.
  event.stopImmediatePropagation();
  beginNextLine();
}

/**
 * After something was added in passing, makes the next letters begin another line, for as long as a message says that it
 * was added. Escape or a press elsewhere cancels that.
 */
export function offerNextLine(open: () => void): void {
  forgetNextLine();
  nextLine = { open, until: Date.now() + toastLifetime };
  addEventListener('pointerdown', forgetNextLine, { capture: true, once: true });
  addEventListener('keydown', onNextKey, { capture: true });
}

/**
 * Begins the next line with a letter if that was offered. A letter that is also a shortcut waits: if another one follows
 * at the pace of a word, both begin the line, and otherwise `shortcut` is run. Returns whether the letter was used.
 */
export function typeNextLine({ key }: KeyboardEvent, shortcut: (() => void) | undefined): boolean {
  if (!nextLine || key === ' ' || Date.now() > nextLine.until) return false;
  if (!shortcut) {
    beginNextLine();
    return isField(document.activeElement);
  }
  const timer = setTimeout(() => {
    forgetNextLine();
    shortcut();
  }, wordPaceMs);
  held = { letter: key, timer };
  return true;
}

let isPageLeaving = false;

/**
 * Runs an action after the focus has moved on. If the page is being hidden or closed, it runs at once, or `withPage`
 * instead of it.
 */
export function afterFocusMoved(action: () => void, withPage = action): void {
  if (isPageLeaving) withPage();
  else setTimeout(action);
}

/**
 * Leaves the focused field because the page is being hidden or closed, which saves the typed text. If the page becomes
 * visible again, the field gets the focus back.
 */
export function leaveFieldWithPage(): void {
  const field = document.activeElement;
  // A rich text is saved by its editor.
  if (!isField(field) || field.isContentEditable) return;
  isPageLeaving = true;
  try {
    field.blur();
    // If the person had already switched to another window, the field doesn't report that it is left now.
    endLeftEditing();
  } finally {
    isPageLeaving = false;
  }
  const back = new AbortController();
  const focusAgain = () => {
    if (document.visibilityState !== 'visible') return;
    back.abort();
    if (document.activeElement === document.body) field.focus({ preventScroll: true });
  };
  document.addEventListener('visibilitychange', focusAgain, back);
  addEventListener('pageshow', focusAgain, back);
}
