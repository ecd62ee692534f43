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

/** Until when the person may go on typing after a text was finished, and the line that their next letters begin, if any. */
let goingOn: { open: (() => void) | undefined; until: number } | undefined;
/** The first letters, while they could still be a shortcut or have no line to go to. */
let held:
  | { letters: string; shortcut: (() => void) | undefined; timer: ReturnType<typeof setTimeout> }
  | undefined;

/**
 * Letters that begin no word: the first one was a shortcut, and what follows it is a text of its own. Only letters that
 * open a field are listed in pairs, because elsewhere the text would be lost.
 */
const shortcutAndText = /^(?:\p{Ll}\p{Lu}|t(?:[bcdfgjklmnpqstxz]|v\p{L}|w[ahr])|s[bdfgrsvxz])/u;
/** Pairs of letters that only the third one decides, as in "two eggs" and T with "walk the dog". */
const undecided = /^t[vw]$/;

function forgetNextLine(): void {
  clearTimeout(held?.timer);
  goingOn = held = undefined;
}

const insertText = (text = '') => text && document.execCommand('insertText', false, text);

/** Opens the next line. The browser types the letter that was just pressed into it. */
function beginNextLine(): void {
  const [open, letters] = [goingOn?.open, held?.letters];
  forgetNextLine();
  open?.();
  if (isField(document.activeElement)) insertText(letters);
}

/** Waits for another letter at the pace of a word. */
function holdLetters(letters: string, shortcut?: () => void): void {
  clearTimeout(held?.timer);
  const timer = setTimeout(() => {
    if (letters.length > 1 && goingOn?.open) beginNextLine();
    else if (letters.length > 1 || !shortcut) held = undefined;
    else {
      forgetNextLine();
      shortcut();
    }
  }, wordPaceMs);
  held = { letters, shortcut, timer };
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
  const { letters, shortcut } = held;
  const typed = letters + event.key;
  if (shortcut && shortcutAndText.test(typed)) {
    forgetNextLine();
    shortcut();
    insertText(letters.slice(1));
  } else if (undecided.test(typed) || !(goingOn?.open || isField(event.target))) {
    event.preventDefault();
    holdLetters(typed, shortcut);
  } else beginNextLine();
}

/**
 * To be called when a text was finished. People often go on typing, so for as long as a message says what was added, a
 * letter is only a shortcut if it stays alone. With `open`, their words begin another line. Escape or a press elsewhere ends
 * that.
 */
export function offerNextLine(open?: () => void): void {
  goingOn = { open, until: Date.now() + toastLifetime };
  addEventListener('pointerdown', forgetNextLine, { capture: true, once: true });
  addEventListener('keydown', onNextKey, { capture: true });
}

/**
 * Begins the next line with a letter if that was offered. A letter that is also a shortcut waits: if another one follows
 * at the pace of a word, both begin the line, and otherwise `shortcut` is run. Without a line, the word does nothing.
 * Returns whether the letter was used.
 */
export function typeNextLine({ key }: KeyboardEvent, shortcut: (() => void) | undefined): boolean {
  if (!goingOn || key === ' ' || Date.now() > goingOn.until) return false;
  if (shortcut || !goingOn.open) {
    holdLetters(key, shortcut);
    return true;
  }
  beginNextLine();
  return isField(document.activeElement);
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
