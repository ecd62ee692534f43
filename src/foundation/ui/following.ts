import { changesSoFar, onEveryChange } from '#foundation/reads.ts';
import { afterPointerUp, isLeavingField } from './pointer-press.ts';

// What is drawn follows by itself what it has read: whoever changes something has nothing more to do. It is drawn once the
// code that runs has ended, and once the person has done what they are at.

/** Something on the screen that follows changes. */
export interface Follower {
  /** Notes that it is being drawn: what changes from here on is drawn again. */
  begin(): void;
  /** Has it follow no longer, though its place stays. */
  end(): void;
}

interface Entry {
  readonly place: Element;
  readonly draw: () => void;
  readonly leave: () => void;
  drawnAt: number;
  wasShown: boolean;
  readonly madeAt: number;
}

/** What was made and is not on the page by then never will be. */
const mostMsToPage = 2_000;

// In the order in which they began: the page comes before what lies over it.
const followers = new Set<Entry>();
let isDue = false;
let isDrawing = false;
/** Whether a key, a press or a choice has made the changes that are due, and not text being typed, the network or a clock. */
let isAskedFor = false;

/**
 * Has something drawn after every change from now on, for as long as its place stands on the page. `leave` is called once
 * that has left it.
 */
export function followChanges(place: Element, draw: () => void, leave = () => {}): Follower {
  const entry: Entry = {
    place,
    draw,
    leave,
    drawnAt: changesSoFar(),
    wasShown: place.isConnected,
    madeAt: performance.now(),
  };
  followers.add(entry);
  return {
    begin() {
      entry.drawnAt = changesSoFar();
    },
    end: () => void followers.delete(entry),
  };
}

/** Whether it has to be drawn; whoever has left the page is forgotten. */
function isBehind(entry: Entry): boolean {
  const { isConnected } = entry.place;
  const isGone = entry.wasShown || performance.now() - entry.madeAt > mostMsToPage;
  if (!isConnected && isGone) {
    followers.delete(entry);
    entry.leave();
  }
  entry.wasShown = isConnected;
  return followers.has(entry) && entry.drawnAt !== changesSoFar();
}

const mostRounds = 4;

/** Draws what has changed, and tells whether there was anything. */
function drawOnce(): boolean {
  let isAny = false;
  for (const entry of [...followers]) {
    if (!isBehind(entry)) continue;
    isAny = true;
    entry.drawnAt = changesSoFar();
    try {
      entry.draw();
    } catch (error) {
      // One that can't be drawn leaves the others their turn.
      reportError(error);
    }
  }
  return isAny;
}

/** Draws now what is due, for whoever goes on with what is then there: the focus, a place, a size. */
export function drawNow(): void {
  if (isDrawing) return;
  isDue = false;
  isDrawing = true;
  try {
    // A drawing may change something that another was drawn from; but none may go on changing things for ever.
    for (let round = 0; round < mostRounds && drawOnce(); round++);
  } finally {
    isDrawing = false;
    isAskedFor = false;
    nextField = null;
  }
}

/** Draws all that may have waited, whether anything has changed since or not. */
function drawWaiting(): void {
  for (const entry of followers) entry.drawnAt = -1;
  drawNow();
}

const writtenIn =
  'textarea, [contenteditable="true"], input:not([readonly], [type="checkbox"], [type="radio"], [type="button"])';

/** Marks what is one place to write in, with its tools and their own fields. */
export const writingPlace = 'data-writing';

/**
 * The field that has told what it holds, by Enter or because something was picked there, and in which nothing was typed
 * since: none of it can be lost, and the person may wait there for an answer.
 */
let toldField: EventTarget | null = null;

/** The field that the person has gone on to from one that has told what it holds, until that is drawn or they write there. */
let nextField: EventTarget | null = null;

if (typeof window !== 'undefined') {
  window.addEventListener('change', ({ target }) => (toldField = target), true);
  window.addEventListener('input', () => (toldField = nextField = null), true);
  const onFocus = ({ target, relatedTarget }: FocusEvent) => {
    nextField = relatedTarget && relatedTarget === toldField ? target : null;
  };
  window.addEventListener('focusin', onFocus, true);
  const onKey = ({ key, target, isComposing }: KeyboardEvent) => {
    nextField = null;
    if (key === 'Enter' && !isComposing && target instanceof HTMLInputElement) toldField = target;
  };
  window.addEventListener('keydown', onKey, true);
}

/** Where the person is writing; an empty line that only offers to add something holds nothing. */
function writtenField(): HTMLElement | undefined {
  const { activeElement: field } = document;
  if (!(field instanceof HTMLElement)) return undefined;
  const place = field.closest(`[${writingPlace}]`);
  if ((field === toldField || field === nextField) && (!place || place === field)) return undefined;
  if (place) return field;
  if (!field.matches(writtenIn)) return undefined;
  const { value, validity } = field as HTMLInputElement;
  // A day of which only a part is typed reads as empty.
  return value || validity?.badInput ? field : undefined;
}

let held: HTMLElement | undefined;

/**
 * Whether an element is to stay as it is for now, because the person is writing in it: it is drawn once they leave the
 * field, unless a key or a press of theirs asks for it.
 */
export function isHeldByWriting(element: Element | undefined): boolean {
  const field = isDrawing && !isAskedFor ? writtenField() : undefined;
  if (!field || !element?.contains(field)) return false;
  if (held !== field) {
    held = field;
    const goOn = () => {
      held = undefined;
      // The focus is on its way to another element, and perhaps by a press that is not over.
      setTimeout(() => afterPointerUp(drawWaiting));
    };
    field.addEventListener('blur', goOn, { once: true });
  }
  return true;
}

function drawDue(): void {
  if (isDue) drawNow();
}

/** Draws what is due, once the person has done what they are at. */
export function drawWhenFree(): void {
  if (!isDue) return;
  // What comes from elsewhere may come in the middle of a press.
  if (isAskedFor) drawNow();
  else afterPointerUp(drawDue);
}

/** What the person does and then looks for an answer to. The beginning of a press is none: its end is still to come. */
const asking: ReadonlySet<string> = new Set([
  ...['keydown', 'keyup', 'click', 'dblclick', 'contextmenu', 'pointerup', 'mouseup', 'touchend', 'drop'],
  ...['dragend', 'change', 'submit', 'hashchange', 'popstate'],
]);

/** Whether a key, a press or a choice of the person is being answered, and not a text that they go on typing. */
function isAnswering({ type }: Event): boolean {
  return asking.has(type) && !isLeavingField();
}

onEveryChange(() => {
  if (isDrawing) return;
  const { event } = globalThis as { event?: Event };
  if (event) isAskedFor ||= isAnswering(event);
  if (isDue) return;
  isDue = true;
  queueMicrotask(drawWhenFree);
});
