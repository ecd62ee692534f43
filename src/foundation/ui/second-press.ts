import { nameOf } from './focus-after-redraw.ts';
import { controls } from './pointer-press.ts';
import { doubleClickMs, surprisedMs } from './timings.ts';

/*
 * People press again when nothing seems to happen, and some double-click everything. If the first press has opened or
 * closed something, the second one would hit what they haven't seen yet, or take back the first. So it is ignored. The
 * second press of a double click also is if there is another control by then, or if it would switch back what the first
 * has switched.
 *
 * Things also move under a mouse that rests: a key adds something above them, a window closes, a page is drawn late.
 * Whoever presses right then can't mean what has only just come there.
 */

/** The greatest distance between two presses in the same place, in pixels. */
const samePlacePx = { mouse: 8, finger: 24 };

interface Place {
  x: number;
  y: number;
}

interface Press extends Place {
  /** What had the focus before. */
  readonly focused: Element | null;
  /** The name and the state of the control that was pressed. */
  readonly control: string;
  /** Whether it has opened or closed something. */
  hasOpened: boolean;
  /** Until when another press in the same place can be meant for what was there before. */
  until: number;
  /** Until when it is only meant for a control of the same name. */
  sameUntil: number;
}

/** The last press, unless the person has done something else since. */
let press: Press | undefined;
/** Whether the last press has ended. Before that, it can't have opened anything. */
let isOver = false;
let isIgnored = false;
/** Whether something has opened since a key was pressed that is still held. */
let isKeyAnswered = false;

/** Waits for further presses for some time, counted from when the person can see what the first one has done. */
function awaitSecond(first: Press, forMs: number): void {
  first.until = Number.POSITIVE_INFINITY;
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      first.until = performance.now() + forMs;
    }),
  );
}

/**
 * To be called when something has opened or closed, or when a second press would take back what the first has done.
 * Further presses in the place of the last one are then ignored for some time.
 */
export function ignoreSecondPress(forMs = surprisedMs): void {
  isKeyAnswered = true;
  if (!press || !isOver) return;
  press.hasOpened = true;
  awaitSecond(press, forMs);
}

/**
 * To be called when the next thing has taken the place of the one that was answered. People go on pressing the same
 * answer. If there is another one in its place, they haven't seen that yet.
 */
export function expectSameControl(): void {
  if (press) press.sameUntil = performance.now() + surprisedMs;
}

/** To be called when the person has done something else since the last press, so the next one is meant. */
export function forgetPress(): void {
  press = undefined;
}

function controlAt({ target }: Event): string {
  const control = target instanceof Element && target.closest<HTMLElement>(controls);
  if (!control) return '';
  const { ariaChecked, ariaExpanded, ariaPressed } = control;
  return [nameOf(control), ariaChecked, ariaExpanded, ariaPressed].join('\n');
}

function isAt({ x, y, pointerType }: PointerEvent, place: Place): boolean {
  const distance = Math.hypot(x - place.x, y - place.y);
  return distance <= samePlacePx[pointerType === 'mouse' ? 'mouse' : 'finger'];
}

function isSecond(event: PointerEvent): boolean {
  if (!press || !isAt(event, press)) return false;
  const isOther = controlAt(event) !== press.control;
  if (isOther && event.timeStamp <= press.sameUntil) return true;
  return event.timeStamp <= press.until && (isOther || press.hasOpened);
}

/** The last place of the mouse. */
let mouse: Place = { x: 0, y: 0 };
/** Where the hand has moved it, with what is there now, perhaps behind a window, and what the person has seen there. */
let aim: Place & { there?: string | undefined; seen?: string | undefined } = mouse;
/** Until when a press can't be meant for what is there, because it has come there by itself. */
let unseenUntil = 0;

/** For how long things go on moving after the wheel was turned, or rows have set out, in milliseconds. */
const movesMs = 500;
let movesSince = Number.NEGATIVE_INFINITY;

/**
 * To be called when what comes under the mouse is no surprise: the person scrolls and looks at what comes, or a press is
 * passed on to what was there before.
 */
export function expectMoves(): void {
  movesSince = performance.now();
  unseenUntil = 0;
}

/** Whoever goes to another page looks at what comes, too. */
function onNewPage(): void {
  aim = mouse;
  unseenUntil = 0;
}

function followMouse(event: PointerEvent): void {
  const { type, target, x, y, pointerType } = event;
  if (pointerType !== 'mouse' || !(target instanceof Element)) return;
  // When something comes under the mouse by itself, the browser reports it at the same place as before.
  const isMoved = type === 'pointermove' || x !== mouse.x || y !== mouse.y;
  mouse = { x, y };
  const record = target.closest<HTMLElement>('main [data-record]')?.dataset.record;
  // A hand that rests isn't quite still.
  if (isAt(event, aim) && (!record || record === aim.there)) return;
  const now = performance.now();
  const seen = now < unseenUntil ? aim.seen : aim.there;
  const isExpected =
    isMoved ||
    now < movesSince + movesMs ||
    // What comes after a press may be its result, and the next press meant for it.
    (press && isAt(event, press)) ||
    // On a page that has just opened, there was nothing to press. And a list that is redrawn is gone for a moment.
    !seen ||
    record === seen;
  unseenUntil = isExpected ? 0 : now + surprisedMs;
  const there = record ?? (target.closest(controls) ? 'another control' : undefined);
  aim = { ...(isAt(event, aim) ? aim : mouse), there, seen: isExpected ? there : seen };
}

function onPointerDown(event: PointerEvent): void {
  const isUnseen = event.pointerType === 'mouse' && event.timeStamp < unseenUntil && isAt(event, aim);
  isIgnored = isUnseen || isSecond(event);
  if (isIgnored) return;
  const { x, y } = event;
  const { activeElement: focused } = document;
  press = { x, y, focused, control: controlAt(event), hasOpened: false, until: 0, sameUntil: 0 };
}

function onPointerUp({ x, y }: PointerEvent): void {
  if (press && !isIgnored) Object.assign(press, { x, y });
}

function onPress(event: MouseEvent): void {
  // A click with detail 0 comes from a key or from code.
  if (event.type === 'click' && event.detail === 0) return;
  if (isIgnored) {
    event.stopImmediatePropagation();
    // Preventing `mousedown` keeps the focus where it is. It wouldn't occur if `pointerdown` was prevented.
    if (event.type !== 'pointerdown') event.preventDefault();
    return;
  }
  // After a touch, the browser only moves the focus between `mousedown` and `mouseup`.
  isOver = event.type !== 'pointerdown' && event.type !== 'mousedown';
  if (event.type === 'click' && press && !press.hasOpened) awaitSecond(press, doubleClickMs);
}

function onKey(event: KeyboardEvent): void {
  if (event.repeat) {
    if (!isKeyAnswered || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  } else {
    isKeyAnswered = false;
    forgetPress();
  }
}

/** The fields in which people write or choose. */
export const writtenIn =
  'textarea, select, [contenteditable="true"], input:not([type="checkbox"], [type="radio"], [type="button"], [type="submit"], [type="range"])';

/** A field that gets the focus after a press elsewhere was opened by it, unless it is read-only. */
function onFocus({ target }: FocusEvent): void {
  if (!(target instanceof Element) || target === press?.focused) return;
  if (target.matches(writtenIn) && !target.matches('[readonly]')) ignoreSecondPress();
}

if (typeof window !== 'undefined') {
  for (const type of ['pointerover', 'pointermove'] as const) {
    window.addEventListener(type, followMouse, { capture: true, passive: true });
  }
  window.addEventListener('wheel', expectMoves, { capture: true, passive: true });
  window.addEventListener('hashchange', onNewPage);
  window.addEventListener('pointerdown', onPointerDown, true);
  window.addEventListener('pointerup', onPointerUp, true);
  for (const type of ['pointerdown', 'pointerup', 'mousedown', 'mouseup', 'click', 'dblclick'] as const) {
    window.addEventListener(type, onPress, true);
  }
  window.addEventListener('keydown', onKey, true);
  // Phones and dictation can enter text without keys.
  window.addEventListener('input', forgetPress, true);
  window.addEventListener('focusin', onFocus, true);
}
