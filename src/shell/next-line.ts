import { slowWordMs, toastLifetime, wordPaceMs } from '#foundation/ui/timings.ts';
import { isWindowOpen } from '#foundation/ui/windows.ts';
import { onLeavePage } from './shell-state.ts';
import { isField, isTyping } from './typing.ts';

/*
 * Outside of text fields, a letter is a shortcut. But people often go on typing after a text was finished, although its
 * field is gone. So for as long as a message says what was added, and as long after a press that closed a window, words
 * begin the next line, or do nothing if there is none. A letter is still a shortcut if it opens a field, where nobody
 * overlooks what they type, or if it stays alone.
 */

/** What the person can go on with. `begun` are letters that were taken for shortcuts, but may have begun the line. */
let goingOn: { openLine?: (() => void) | undefined; begun?: string; until: number } | undefined;
/** A letter that could still be a shortcut. */
let held: { letter: string; shortcut: () => void; timer: ReturnType<typeof setTimeout> } | undefined;
/** The last key, if it was typed. */
let typed: KeyboardEvent | undefined;
let isInWord = false;

const isCapital = (letter: string): boolean => /^\p{Lu}$/u.test(letter);

function letGo(): typeof held {
  const was = held;
  clearTimeout(was?.timer);
  held = undefined;
  return was;
}

function stopGoingOn(): void {
  letGo();
  goingOn = undefined;
}

/** Opens the next line, if there is one. The browser types the letter that was just pressed into it. */
function beginNextLine(before = ''): void {
  const { openLine, begun = '' } = goingOn ?? {};
  if (openLine) stopGoingOn();
  openLine?.();
  const letters = begun + before;
  if (letters && isField(document.activeElement)) document.execCommand('insertText', false, letters);
}

/**
 * To be called when a text was finished. With `openLine`, the next words begin another line. Escape, moving the focus by
 * keys, or a press elsewhere ends this.
 */
export function offerNextLine(openLine?: () => void): void {
  goingOn = { openLine, until: Date.now() + toastLifetime };
}

/**
 * Takes a letter that was pressed outside of text fields if it belongs to a word. If it could also be a shortcut, that is
 * run later. Returns whether the letter was taken.
 */
export function takeLetter({ key }: KeyboardEvent, shortcut?: () => void, opensField = false): boolean {
  if (!goingOn || Date.now() > goingOn.until || key === ' ') return false;
  const { openLine, begun = '' } = goingOn;
  if (isInWord && !openLine) return true;
  if (opensField) {
    stopGoingOn();
    return false;
  }
  // A line often begins with a capital, and a shortcut hardly ever does.
  if (!shortcut || (openLine && isCapital(key))) {
    beginNextLine();
    return true;
  }
  const timer = setTimeout(() => {
    stopGoingOn();
    shortcut();
    if (openLine) goingOn = { openLine, begun: begun + key, until: Date.now() + slowWordMs };
  }, wordPaceMs);
  held = { letter: key, shortcut, timer };
  return true;
}

function onKeyFirst(event: KeyboardEvent): void {
  const { key, target, timeStamp, isComposing } = event;
  if (key === 'Shift') return;
  const last = typed && timeStamp - typed.timeStamp < wordPaceMs ? typed : undefined;
  // What a menu has used is no word.
  const isLost = last?.defaultPrevented === false && last.target === target && !isField(target);
  const endsWord = isLost && (key === ' ' || key === 'Enter');
  isInWord = isTyping(event) && last !== undefined;
  typed = isInWord || (isTyping(event) && key !== ' ') ? event : undefined;
  const before = letGo();
  if (/^(?:Escape|Tab|Arrow)/.test(key)) stopGoingOn();
  else if (key === 'Enter' && !isComposing && isField(target)) offerNextLine();
  else if (before && typed) {
    // Hardly any word begins like this, so two shortcuts are meant.
    if (!goingOn?.begun && /^[cdnp][cdnpst]$/.test(before.letter + key)) {
      stopGoingOn();
      before.shortcut();
      return;
    }
    // The focused control could use the key, too.
    event.stopImmediatePropagation();
    beginNextLine(before.letter);
  } else if (endsWord) {
    // It would press the focused control.
    event.preventDefault();
    event.stopImmediatePropagation();
  }
}

/**
 * A press on the main button finishes the text that is being written. One beside a window may only close it, and the
 * person types what they meant to add there.
 */
function onPressFirst({ target }: Event): void {
  typed = undefined;
  stopGoingOn();
  const isMain = target instanceof Element && target.closest('.is-main');
  if (isWindowOpen() || (isMain && isField(document.activeElement))) offerNextLine();
}

// The line stays behind.
onLeavePage(() => {
  if (goingOn) goingOn.openLine = undefined;
});

/** Starts to tell words from shortcuts. */
export function listenToTyping(): void {
  window.addEventListener('keydown', onKeyFirst, { capture: true });
  window.addEventListener('pointerdown', onPressFirst, { capture: true });
}
