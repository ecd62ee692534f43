import { toastLifetime } from '#foundation/ui/timings.ts';
import { isWindowOpen } from '#foundation/ui/windows.ts';
import { onLeavePage } from './shell-state.ts';
import { isField, isTyping } from './typing.ts';

/*
 * Outside of text fields, a letter is a shortcut, and those that quickly follow it do nothing, unless the first one has
 * opened a page and the second one opens a field there. But people often go on typing after a text was finished, although
 * its field is gone. So for as long as a message says what was added, and as long after a press that closed a window:
 *
 * - If there is a next line, words begin it. A letter is a shortcut if it stays alone, or if it has opened the last line.
 * - If there is none, words do nothing. A letter is a shortcut if it stays alone, or if it opens a field for what follows.
 * - T after D, C or P is always a shortcut, because hardly any word begins like this.
 */

/** Letters that follow each other faster than this are words that somebody types, and not shortcuts. */
export const wordPaceMs = 300;
/** A letter that follows a shortcut within this time shows that both are words, typed slowly. */
const slowWordMs = 1_000;
/** How long the person has lately taken from one letter of a word to the next. */
let letterGap = 0;

/**
 * How long a letter has to stay alone. After a shortcut that opens a field, people go on with a title, but not as quickly
 * as within a word.
 */
const timeAlone = (opensField: boolean): number =>
  opensField ? Math.min(Math.max(150, letterGap * 1.5), wordPaceMs) : wordPaceMs;

/** What the person can go on with. `begun` is a letter that was taken for a shortcut, but may have begun the line. */
let goingOn:
  | { openLine?: (() => void) | undefined; letter?: string | undefined; begun?: string; until: number }
  | undefined;
/** A letter that could still be a shortcut. */
let held: { letter: string; shortcut: () => void; timer: ReturnType<typeof setTimeout> } | undefined;
let typedAt = Number.NEGATIVE_INFINITY;
/** What had the focus at the last key. */
let typedOn: EventTarget | null = null;
let isInWord = false;
/** The last letter, if it was the shortcut of a page. */
let pageLetter = '';

/** Whether two letters open a page and then a new task there. With A or N, they could as well begin a word or a note. */
const isPageThenTask = (letters: string): boolean => /^[cdp]t$/.test(letters);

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
  pageLetter = '';
  if (openLine) stopGoingOn();
  openLine?.();
  const letters = begun + before;
  if (letters && isField(document.activeElement)) document.execCommand('insertText', false, letters);
}

/**
 * To be called when a text was finished. With `openLine`, the next words begin another line. `letter` is the shortcut
 * that the person has opened the finished one with. Escape, moving the focus by keys, or a press elsewhere ends this.
 */
export function offerNextLine(openLine?: () => void, letter?: string): void {
  goingOn = { openLine, letter, until: Date.now() + toastLifetime };
  pageLetter = '';
}

/**
 * Takes a letter that was pressed outside of text fields if it belongs to a word. If it could also be a shortcut, that is
 * run later. Returns whether the letter was taken.
 */
export function takeLetter(event: KeyboardEvent, shortcut?: () => void, opensField = false): boolean {
  const { key } = event;
  const next = goingOn && Date.now() < goingOn.until ? goingOn : undefined;
  const before = pageLetter;
  pageLetter = shortcut && !opensField && !isInWord ? key : '';
  if (isPageThenTask(before + key)) {
    stopGoingOn();
    return false;
  }
  if (isInWord && !next?.openLine) return !(before && opensField);
  if (!next || key === ' ') return false;
  // A line often begins with a capital, and a shortcut hardly ever does.
  const isWord = next.begun || isCapital(key);
  if (!shortcut || (next.openLine && isWord)) {
    beginNextLine();
    return true;
  }
  if (next.openLine ? key === next.letter : opensField) return false;
  const { openLine } = next;
  const timer = setTimeout(() => {
    stopGoingOn();
    shortcut();
    if (openLine) goingOn = { openLine, begun: key, until: Date.now() + slowWordMs };
  }, timeAlone(opensField));
  held = { letter: key, shortcut, timer };
  return true;
}

function onKeyFirst(event: KeyboardEvent): void {
  const { key, target, timeStamp, isComposing } = event;
  if (key === 'Shift') return;
  const followsLetter = timeStamp - typedAt < wordPaceMs;
  const endsWord = followsLetter && target === typedOn && (key === ' ' || key === 'Enter');
  typedOn = target;
  const isTyped = isTyping(event) && (key !== ' ' || followsLetter);
  isInWord = isTyped && followsLetter;
  if (isInWord) letterGap += (timeStamp - typedAt - letterGap) / 8;
  typedAt = isTyped ? timeStamp : Number.NEGATIVE_INFINITY;
  const before = letGo();
  if (/^(?:Escape|Tab|Arrow)/.test(key)) stopGoingOn();
  else if (key === 'Enter' && !isComposing && isField(target)) offerNextLine();
  else if (before && isTyped) {
    const opensTask = isPageThenTask(before.letter + key);
    // The focused control could use the key, too.
    if (!opensTask) event.stopImmediatePropagation();
    // A capital after a small letter begins a text of its own.
    if (opensTask || (isCapital(key) && !isCapital(before.letter))) {
      stopGoingOn();
      before.shortcut();
    } else beginNextLine(before.letter);
  } else if (endsWord && !isField(target)) {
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
  typedAt = Number.NEGATIVE_INFINITY;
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
