import { changesSoFar, onEveryChange } from '#foundation/signals.ts';
import { drawUnexpected, forgetUnexpected } from './late-press.ts';
import { afterPointerUp, isLeavingField } from './pointer-press.ts';

// What is on the screen follows changes by itself, so whoever changes something doesn't ask for a redraw. The redraw
// happens after the running code has ended, and after the person has finished the current press or typing.

/** Something on the screen that is redrawn after changes. */
export interface Follower {
  /** To be called when drawing starts. Only later changes cause another redraw. */
  begin(): void;
  /** Stops following changes, even if the element stays on the page. */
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

/** How many milliseconds a new element has to get onto the page. After that it is given up. */
const mostMsToPage = 2_000;

// In the order in which they were added, so the page is drawn before the windows over it.
const followers = new Set<Entry>();
let isDue = false;
let isDrawing = false;
/**
 * Whether a pending change was made in answer to a key, a press or a choice, as opposed to typing, the network or a
 * timer.
 */
let isAskedFor = false;
/** Whether a pending change was made by typing, such as looking for something. */
let isTyped = false;

/** Calls `draw` after every change from now on, until `place` has left the page. Then `leave` is called once. */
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

/** Whether an entry has to be drawn again. An entry whose element has left the page is removed. */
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

/** Elements that don't move for now, what stands above them, and what draws all that in the end. */
interface Steady {
  elements: Set<Element>;
  above: Set<Element>;
  move: (draw: () => void) => void;
}

let steady: Steady | undefined;
let steadyEvent: Event | undefined;

/** What would move an element by getting higher or lower. */
function standingAbove(element: Element): Element[] {
  const above: Element[] = [];
  const { left, right, top } = element.getBoundingClientRect();
  for (let at = element.parentElement; at && !at.matches('main, [role="dialog"]'); at = at.parentElement) {
    for (let other = at.previousElementSibling; other; other = other.previousElementSibling) {
      const box = other.getBoundingClientRect();
      if (box.bottom <= top && box.left < right && box.right > left) above.push(other);
    }
  }
  return above;
}

/**
 * Leaves what contains an element as it is, and what stands above it, whatever the current event changes, because the
 * person may already be aiming at something there. This ends with the next change that they ask for, and with
 * `drawNow`. Then `move` is called with the function that draws it.
 */
export function keepSteady(element: Element, move: (draw: () => void) => void): void {
  steady = {
    elements: new Set(steady?.elements).add(element),
    above: new Set([...(steady?.above ?? []), ...standingAbove(element)]),
    move,
  };
  steadyEvent = window.event;
}

function isSteady(place: Element | undefined): boolean {
  if (!steady || !place) return false;
  const { elements, above } = steady;
  return (
    [...elements].some((each) => place.contains(each)) || [...above].some((each) => each.contains(place))
  );
}

/** Draws every entry that is out of date, and returns whether there were any. */
function drawOnce(): boolean {
  let isAny = false;
  for (const entry of [...followers]) {
    if (!isBehind(entry)) continue;
    isAny = true;
    entry.drawnAt = changesSoFar();
    try {
      entry.draw();
    } catch (error) {
      // An error in one entry must not keep the others from being drawn.
      reportError(error);
    }
  }
  return isAny;
}

/** Draws pending changes now, for callers that need the result at once, for example to set the focus or to measure. */
export function drawNow(): void {
  if (isDrawing) return;
  if (steady) steady.move(drawHeld);
  else drawChanges();
}

/** Draws what was kept steady, even if nothing has changed since. */
function drawHeld(): void {
  for (const entry of followers) if (isSteady(entry.place)) entry.drawnAt = -1;
  steady = undefined;
  drawChanges();
}

function drawChanges(): void {
  if (isDrawing) return;
  isDue = false;
  isDrawing = true;
  try {
    // Drawing one entry may change something that another has read, so several rounds can be needed. Their number is
    // limited in case the changes never end.
    for (let round = 0; round < mostRounds && drawOnce(); round++);
  } finally {
    isDrawing = false;
    isAskedFor = isTyped = false;
    nextField = null;
  }
}

/** Draws everything again that may have been held back, whether or not anything has changed since. */
function drawWaiting(): void {
  for (const entry of followers) entry.drawnAt = -1;
  drawChanges();
}

const writtenIn =
  'textarea, [contenteditable="true"], input:not([readonly], [type="checkbox"], [type="radio"], [type="button"])';

/**
 * The attribute of an element that is one place to write in, such as an editor together with its toolbar and the fields
 * there.
 */
export const writingPlace = 'data-writing';

/**
 * The field that has already reported its content, by Enter or a change event, and in which nothing was typed since. It
 * can be redrawn without losing text, and the person may be waiting in it for an answer.
 */
let toldField: EventTarget | null = null;

/** The field that got the focus from `toldField`. It can be redrawn until the person presses a key or types in it. */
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

/** The field that the person is writing in. An empty field doesn't count, because nothing in it can be lost. */
function writtenField(): HTMLElement | undefined {
  const { activeElement: field } = document;
  if (!(field instanceof HTMLElement)) return undefined;
  const place = field.closest(`[${writingPlace}]`);
  if ((field === toldField || field === nextField) && (!place || place === field)) return undefined;
  if (place) return field;
  if (!field.matches(writtenIn)) return undefined;
  const { value, validity } = field as HTMLInputElement;
  // A date field that is only partly filled in has an empty value.
  return value || validity?.badInput ? field : undefined;
}

let held: HTMLElement | undefined;

/**
 * Whether an element must not be redrawn now because something in it is kept steady, or because the person is writing
 * in it. It is redrawn after they leave the field. A key, press or choice of theirs redraws it at once.
 */
export function isHeld(element: Element | undefined): boolean {
  if (isSteady(element)) return true;
  const field = isDrawing && !isAskedFor ? writtenField() : undefined;
  if (!field || !element?.contains(field)) return false;
  if (held !== field) {
    held = field;
    const goOn = () => {
      held = undefined;
      // The focus is still moving to another element, perhaps by a press that hasn't ended.
      setTimeout(() => afterPointerUp(drawWaiting));
    };
    field.addEventListener('blur', goOn, { once: true });
  }
  return true;
}

/** Runs an action now, or after the redraw that waits for the person to leave the field they are writing in. */
export function afterWriting(action: () => void): void {
  if (held) held.addEventListener('blur', () => setTimeout(() => afterPointerUp(action)), { once: true });
  else action();
}

function drawDue(): void {
  if (!isDue) return;
  if (isAskedFor || isTyped) {
    drawNow();
    forgetUnexpected();
  } else if (followers.size > 0) drawUnexpected(drawChanges);
  else drawChanges();
}

/** Draws pending changes as soon as the person has finished the current press. */
export function drawWhenFree(): void {
  if (!isDue) return;
  // A change from elsewhere, such as a sync, can arrive in the middle of a press.
  if (isAskedFor) drawDue();
  else afterPointerUp(drawDue);
}

/**
 * The events after which a person expects to see a result. The start of a press isn't one of them, because its end is
 * still to come.
 */
const asking: ReadonlySet<string> = new Set([
  ...['keydown', 'keyup', 'click', 'dblclick', 'contextmenu', 'pointerup', 'mouseup', 'touchend', 'drop'],
  ...['dragend', 'change', 'submit', 'hashchange', 'popstate'],
]);

/** Whether an event is a key, press or choice that expects a result, and doesn't just come from leaving a field. */
function isAnswering({ type }: Event): boolean {
  return asking.has(type) && !isLeavingField();
}

onEveryChange(() => {
  if (isDrawing) return;
  const { event } = globalThis as { event?: Event };
  if (event && event !== steadyEvent && isAnswering(event)) isAskedFor = true;
  if (event?.type === 'input') isTyped = true;
  if (isDue) return;
  isDue = true;
  queueMicrotask(drawWhenFree);
});
