/*
 * People press again when nothing seems to happen, and some double-click everything. If the first press has opened or
 * closed something, the second one would hit what they haven't seen yet, or take back the first. So it is ignored.
 */

/** For how long people press again for what was there before something opened, in milliseconds. */
const openedMs = 1_000;

/** The greatest distance between two presses in the same place, in pixels. */
const samePlacePx = { mouse: 8, finger: 24 };

interface Press {
  /** Where it ended. */
  x: number;
  y: number;
  /** What had the focus before. */
  readonly focused: Element | null;
}

/** The last press, unless the person has done something else since. */
let press: Press | undefined;
/** Whether the last press has ended. Before that, it can't have opened anything. */
let isOver = false;
/** The press that has opened something, and until when others in its place are ignored. */
let answered: (Press & { until: number }) | undefined;
let isIgnored = false;
/** Whether something has opened since a key was pressed that is still held. */
let isKeyAnswered = false;

/**
 * To be called when something has opened or closed. Further presses in the place of the last one are then ignored for
 * some time, counted from when the person can see what has happened.
 */
export function ignoreSecondPress(forMs = openedMs): void {
  isKeyAnswered = true;
  if (!press || !isOver) return;
  const first = { ...press, until: Number.POSITIVE_INFINITY };
  answered = first;
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      first.until = performance.now() + forMs;
    }),
  );
}

/** To be called when the person has done something else since the last press, so the next one is meant. */
export function forgetPress(): void {
  press = undefined;
  answered = undefined;
}

function isSecond({ x, y, pointerType, timeStamp }: PointerEvent): boolean {
  if (!answered || timeStamp > answered.until) return false;
  const distance = Math.hypot(x - answered.x, y - answered.y);
  return distance <= samePlacePx[pointerType === 'mouse' ? 'mouse' : 'finger'];
}

function onPointerDown(event: PointerEvent): void {
  isIgnored = isSecond(event);
  if (isIgnored) return;
  press = { x: event.x, y: event.y, focused: document.activeElement };
  // Whoever presses elsewhere in between means the next press in the old place.
  answered = undefined;
}

function onPointerUp({ x, y }: PointerEvent): void {
  if (press && !isIgnored) Object.assign(press, { x, y });
}

function onPress(event: MouseEvent): void {
  // A click with detail 0 comes from a key or from code.
  if (event.type === 'click' && event.detail === 0) return;
  // After a touch, the browser only moves the focus between `mousedown` and `mouseup`.
  if (!isIgnored) isOver = event.type !== 'pointerdown' && event.type !== 'mousedown';
  else {
    event.stopImmediatePropagation();
    // Preventing `mousedown` keeps the focus where it is. It wouldn't occur if `pointerdown` was prevented.
    if (event.type !== 'pointerdown') event.preventDefault();
  }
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

const writtenIn =
  'textarea, [contenteditable="true"], input:not([type="checkbox"], [type="radio"], [type="button"], [type="range"])';

/** A field that gets the focus after a press elsewhere was opened by it. */
function onFocus({ target }: FocusEvent): void {
  if (target instanceof Element && target.matches(writtenIn) && target !== press?.focused)
    ignoreSecondPress();
}

if (typeof window !== 'undefined') {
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
