import './row-moves.css';
import { computed, Trigger, track } from '#foundation/signals.ts';
import { aimAtFormerPlaces, rowsInSight } from './aimed-presses.ts';
import { holdRows, isHoldingRows, rowMark, settledMark } from './held-rows.ts';
import { ownSignal } from './parts.ts';
import { afterPointerUp } from './pointer-press.ts';
import { glideRows } from './row-glides.ts';
import { writtenIn } from './second-press.ts';
import { onTheWayMs, surprisedMs } from './timings.ts';
import { isBehindWindow, isWindowOpen } from './windows.ts';

// Rows stay where they are while the pointer is in use, so that every press reaches the row that it was aimed at.
// Whatever changes is shown at once, except for the places of the rows.
//
// To be called just before a change:
// - by a press that changes rows: `keepRowsStill`
// - by a press that removes its row: `leaveRow`, or `leaveFromAmong` if the element isn't always a row
// - by a window that changes what has rows on the page: `keepRowsBehind`, or `leaveRowsOf` if it removes that
// - by whatever adds something that is to be seen at once: `keepAim`
// What moves something else waits with `whenHandRests`, or while it is drawn, with `isShownAtRest` or `withGaps`.

/** For how long the pointer must rest before rows move, in milliseconds. */
const restMs = 2_500;

const rowsOnPage = `[${rowMark}]`;

/** When the pointer was last moved or pressed. On its way back to the rows, it is in use, too. */
let pointedAt = Number.NEGATIVE_INFINITY;
/** Whether the last press was made by mouse, finger or pen, and not by a key. */
let isPointing = false;
let waiting: ReturnType<typeof setTimeout> | undefined;

if (typeof window !== 'undefined') {
  const notePointer = ({ type }: Event) => {
    isPointing ||= type === 'pointerdown';
    pointedAt = performance.now();
  };
  const noteKey = () => {
    isPointing = false;
  };
  for (const type of ['pointerdown', 'pointermove', 'pointerup'] as const) {
    window.addEventListener(type, notePointer, { capture: true, passive: true });
  }
  for (const type of ['keydown', 'keyup'] as const) window.addEventListener(type, noteKey, true);
}

/** Noted when something may come or go that has waited for the hand to rest. */
const rest = new Trigger();
let isAnythingWaiting = false;
let isAtRest = false;

function moveHeldRows(): void {
  if (isHoldingRows() || isAnythingWaiting) {
    isAtRest = true;
    rest.noteQuietly();
    glideRows();
    isAtRest = false;
    isAnythingWaiting = false;
  }
  const { activeElement: field } = document;
  // While somebody writes beside a row, it may be gone, but not redrawn yet.
  if (field?.matches(writtenIn)) {
    const goOn = () => setTimeout(() => whenHandRests(moveHeldRows));
    field.addEventListener('blur', goOn, { once: true });
    return;
  }
  // Otherwise, what is still there was refused, or takes longer.
  for (const row of document.querySelectorAll<HTMLElement>(`.is-leaving[${settledMark}]`)) {
    row.classList.remove('is-leaving');
    row.inert = false;
    row.removeAttribute(settledMark);
  }
}

const afterRest = new Set<() => void>();

function runAfterRest(): void {
  const actions = [...afterRest];
  afterRest.clear();
  for (const action of actions) {
    try {
      action();
    } catch (error) {
      // The others still have to let the rows move.
      reportError(error);
    }
  }
}

const coveredMs = 250;

/** Whether a window covers all rows. */
const areRowsCovered = () => isWindowOpen() && rowsInSight().every(({ element }) => isBehindWindow(element));

function awaitRest(): void {
  clearTimeout(waiting);
  // Nobody would see the rows move, but then press where they were.
  if (areRowsCovered()) {
    pointedAt = performance.now();
    waiting = setTimeout(awaitRest, coveredMs);
    return;
  }
  const restLeft = pointedAt + restMs - performance.now();
  if (restLeft > 0) waiting = setTimeout(awaitRest, restLeft);
  else afterPointerUp(runAfterRest);
}

/** Runs an action that moves things on the page: at once after a key, but only when the pointer rests after a press. */
export function whenHandRests(action: () => void): void {
  if (isPointing) runAtRest(action);
  else action();
}

function runAtRest(action: () => void): void {
  pointedAt = performance.now();
  afterRest.add(action);
  awaitRest();
}

/** Whether the part being drawn has to leave something as it was. If so, it is drawn again when the hand rests. */
function waitsForRest(): boolean {
  if (isAtRest) return false;
  track(rest);
  isAnythingWaiting = true;
  runAtRest(moveHeldRows);
  return true;
}

/**
 * The items of the part being drawn, and in between those that have gone after a press. Their places are left empty until
 * the hand rests, unless something that `fills` them has come.
 */
export function withGaps<Item>(
  items: readonly Item[],
  keyOf: (item: Item) => string,
  fills: (came: Item, gone: Item) => boolean = () => false,
): readonly Item[] {
  const last = ownSignal('with gaps', { items }).value;
  const indexIn = (some: readonly Item[], item: Item) =>
    some.findIndex((each) => keyOf(each) === keyOf(item));
  const came = items.filter((item) => indexIn(last.items, item) < 0);
  const all = [...items];
  let next = all.length;
  for (const item of last.items.toReversed()) {
    const now = indexIn(all, item);
    if (now >= 0) next = now;
    else if (!came.some((each) => fills(each, item)) && isPointing && waitsForRest())
      all.splice(next, 0, item);
  }
  last.items = all;
  return all;
}

/**
 * Whether something is shown that comes and goes by itself, such as a list in the sidebar that is hidden while it is
 * empty. The part being drawn follows `ask` only when the hand rests. That is also so after a key, because the person may
 * press next where something has always been.
 */
export function isShownAtRest(key: string, ask: () => boolean): boolean {
  const isShown = computed(ask);
  const last = ownSignal(key, { isShown }).value;
  if (isShown === last.isShown || !waitsForRest()) last.isShown = isShown;
  return last.isShown;
}

/**
 * To be called just before a change from elsewhere, such as another device. If the pointer is in use, rows stay where they
 * are until it rests.
 */
export function keepPointedRows(behind?: Element): void {
  if (performance.now() > pointedAt + restMs) return;
  holdRows(behind);
  afterRest.add(moveHeldRows);
  awaitRest();
}

/**
 * To be called by a control of a row, just before its change. If it was pressed by mouse, finger or pen, all rows stay
 * where they are until the pointer rests. By keyboard they move at once, and the focus goes on to the next one. A row that
 * already shows the change by itself is passed as `settled`, and is only redrawn when the rows may move.
 */
export function keepRowsStill(settled?: HTMLElement): void {
  if (!isPointing) return;
  keepRowsForHand();
  settled?.toggleAttribute(settledMark, true);
}

/** The same for a change by key after which the hand goes on to press, such as one that ends a sheet. */
export function keepRowsForHand(behind?: Element): void {
  pointedAt = performance.now();
  keepPointedRows(behind);
}

/** In place of `keepRowsStill`, for a press in a window: only the rows behind it stay where they are. */
export function keepRowsBehind(window: Element): void {
  if (isPointing) keepRowsForHand(window);
}

function fadeFromHeldPlace(row: HTMLElement): void {
  // Otherwise, the redraw removes it, or leaves it if it can't be removed.
  if (!isHoldingRows()) return;
  row.classList.add('is-leaving');
  row.inert = true;
  row.toggleAttribute(settledMark, true);
}

/**
 * In place of `keepRowsStill`, for a control whose row leaves its list. The row fades and leaves a gap until the pointer
 * rests. Returns the row, if there is one around the control.
 */
export function leaveRow(control: Element): HTMLElement | null {
  const row = control.closest<HTMLElement>(rowsOnPage);
  if (!row) return null;
  keepRowsStill();
  fadeFromHeldPlace(row);
  return row;
}

/** The same for an element that isn't always a row. For now, it is one, and so are those beside it. */
export function leaveFromAmong(element: Element): void {
  for (const each of element.parentElement?.children ?? []) each.toggleAttribute(rowMark, true);
  leaveRow(element);
}

/** The same for a window in which a record was removed that has rows on the page behind it. */
export function leaveRowsOf(record: string): void {
  keepRowsStill();
  const rows = `${rowsOnPage}[data-record="${CSS.escape(record)}"]`;
  for (const row of document.querySelectorAll<HTMLElement>(rows)) fadeFromHeldPlace(row);
}

/**
 * To be called just before a change that adds something among the rows or beside them, such as a task with a column of its
 * own. It is shown at once, but a press that follows is for the row that was there before.
 */
export function keepAim(): void {
  aimAtFormerPlaces(rowsInSight(), isPointing ? onTheWayMs : surprisedMs);
}
