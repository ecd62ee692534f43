import './row-moves.css';
import { computed, Trigger, track } from '#foundation/signals.ts';
import { aimAtFormerPlaces, type RowPlace, rowsInSight } from './aimed-rows.ts';
import { makeButton } from './element.ts';
import { isFocusSeen, keepFocus, showFocus } from './focus.ts';
import { holdRows, isHoldingRows, rowMark, settledMark } from './held-rows.ts';
import { ownSignal } from './parts.ts';
import { afterPointerUp } from './pointer-press.ts';
import { drawHeldRows } from './redraw.ts';
import { prefersReducedMotion } from './reduced-motion.ts';
import { writtenIn } from './second-press.ts';
import { isBehindWindow, isWindowOpen } from './windows.ts';

// Rows stay where they are while the pointer is in use, so that every press reaches the row that it was aimed at.
// Whatever changes is shown at once, except for the places of the rows.

/** For how long the pointer must rest before rows move, in milliseconds. */
const restMs = 2_500;

const rowsOnPage = `[${rowMark}]`;

/** When the pointer was last moved or pressed. On its way back to the rows, it is in use, too. */
let pointedAt = Number.NEGATIVE_INFINITY;
/** Whether the last press was made by mouse, finger or pen, and not by a key. */
let isPointing = false;
let waiting: ReturnType<typeof setTimeout> | undefined;

/** For how long nobody can have seen that the focus has gone on to the next row by itself, in milliseconds. */
const reactionToFocusMs = 500;
/** When it has. Whoever then presses the arrow key to go there is already there. */
let wentOnAt = Number.NEGATIVE_INFINITY;
/** Whether Space is held. A control only answers to it when it is released, so nothing must move before. */
let isSpaceDown = false;

if (typeof window !== 'undefined') {
  const notePointer = ({ type }: Event) => {
    isPointing ||= type === 'pointerdown';
    pointedAt = performance.now();
  };
  const noteKey = (event: KeyboardEvent) => {
    isPointing = false;
    isSpaceDown = event.type === 'keydown' && event.key === ' ';
    if (event.type === 'keyup') return;
    if (event.key === 'ArrowDown' && event.timeStamp < wentOnAt + reactionToFocusMs) {
      event.preventDefault();
      event.stopImmediatePropagation();
    }
    wentOnAt = Number.NEGATIVE_INFINITY;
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
    settleRow(row);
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
const areRowsCovered = () => isWindowOpen() && rowsInSight().every(({ row }) => isBehindWindow(row));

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

/** Whether the part being drawn has to keep a gap where something has gone after a press. */
export function isGapKept(): boolean {
  return isPointing && waitsForRest();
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
export function keepPointedRows(): void {
  if (performance.now() > pointedAt + restMs) return;
  holdRows();
  afterRest.add(moveHeldRows);
  awaitRest();
}

/**
 * To be called by a control of a row, just before its change. If it was pressed by mouse, finger or pen, all rows stay
 * where they are until the pointer rests. By keyboard they move at once, and the focus goes on to the next one.
 */
export function keepRowsStill(): void {
  if (isPointing) keepRowsForHand();
}

/** The same for a change by key after which the hand goes on to press, such as one that ends a sheet. */
export function keepRowsForHand(): void {
  pointedAt = performance.now();
  keepPointedRows();
}

/** To be called when a row shows by itself what a press has changed. It is redrawn when the rows may move. */
export function settleRow(row: HTMLElement): void {
  row.toggleAttribute(settledMark, isHoldingRows());
}

/** Lets a row fade that leaves its list. While the rows have to stay where they are, it leaves a gap. */
export function leaveRow(row: HTMLElement): void {
  row.classList.add('is-leaving');
  row.inert = isHoldingRows();
  settleRow(row);
}

/**
 * For a control whose row leaves its list at once. To be called just before the change. Returns the row, if it is one that
 * can be kept in its place.
 */
export function leaveRowByPress(control: Element): HTMLElement | null {
  const row = control.closest<HTMLElement>(rowsOnPage);
  if (!row) return null;
  keepRowsStill();
  // Otherwise, the redraw removes it, or leaves it if it can't be removed.
  if (isHoldingRows()) leaveRow(row);
  return row;
}

/** The same for an element that isn't always a row. For now, it is one, and so are those beside it. */
export function leaveFromAmong(element: Element): void {
  for (const each of element.parentElement?.children ?? []) each.toggleAttribute(rowMark, true);
  leaveRowByPress(element);
}

/** The same for a window in which a record was removed that has rows on the page behind it. */
export function leaveRowsOf(record: string): void {
  keepRowsStill();
  for (const row of document.querySelectorAll<HTMLElement>(
    `${rowsOnPage}[data-record="${CSS.escape(record)}"]`,
  ))
    leaveRow(row);
}

/**
 * A button that removes the row that it is put in, or the one around it that matches the selector `row`. The other rows
 * stay where they are until the pointer rests. They aren't redrawn until then, so `remove` must start from what is stored.
 */
export function removeButton(
  name: string,
  remove: () => void,
  { className = 'icon-btn', title = 'Remove', face = '×', row = '*' } = {},
): HTMLButtonElement {
  const press = () => {
    const leaving = button.parentElement?.closest(row);
    if (leaving) leaveFromAmong(leaving);
    remove();
  };
  const button = makeButton(className, press, face);
  button.title = title;
  button.ariaLabel = name;
  return button;
}

const glides = 'cubic-bezier(.2, .8, .2, 1)';
const glideMs = 380;
/** For how long the hand still aims at the places where rows were, after it could see that they have arrived. */
const reactionMs = 150;
/** For how long it does so when they have jumped there, so that it has to find them again. */
const jumpedMs = 800;
/** For how long it does so after a key, when it has yet to come from the keyboard. */
const fromKeysMs = 1_000;
const farthestPx = 1_500;
/** The longest delay until an animation starts. */
const startMs = 50;
/**
 * How long the animation continues after the row has arrived. Cancelling it during this time costs one frame, but
 * letting it end would cost three.
 */
const lingerMs = 300;

/**
 * To be called just before a change that adds something among the rows or beside them, such as a task with a column of its
 * own. It is shown at once, but a press that follows is for the row that was there before.
 */
export function keepAim(): void {
  aimAtFormerPlaces(rowsInSight(), isPointing ? jumpedMs : fromKeysMs);
}

/** Animates a row from `way` pixels below its place. */
function glideFrom(way: number, row: HTMLElement): Animation {
  const duration = glideMs + lingerMs;
  const steps = [
    { transform: `translateY(${way}px)`, easing: glides },
    { transform: 'none', offset: glideMs / duration },
    { transform: 'none' },
  ];
  return row.animate(steps, { duration });
}

/**
 * How far below its place a row was before, or infinity if it wasn't in sight. It may have been redrawn, and its record
 * can be in several lists.
 */
function wayOf({ row, box: { top } }: RowPlace, before: readonly RowPlace[]): number {
  const same = before.find((each) => each.row === row);
  if (same) return same.box.top - top;
  const ways = before
    .filter((each) => each.row.dataset.record === row.dataset.record)
    .map((each) => each.box.top - top);
  return ways.sort((one, other) => Math.abs(one) - Math.abs(other))[0] ?? Number.POSITIVE_INFINITY;
}

/**
 * Runs a change and draws all rows in their new places. They glide there from where they were. The page is only drawn
 * once for this, because the compositor does the rest. If `ticked` has the focus and moves away, the focus goes on to the
 * next row.
 */
function glideRows(change = () => {}, ticked?: HTMLElement): void {
  const wasFocusSeen = isFocusSeen();
  const farthest = prefersReducedMotion() ? 0 : farthestPx;
  const before = rowsInSight();
  const glide = () => {
    // All positions are measured before the first animation starts. Otherwise, each measurement would force a new
    // layout.
    const moved = rowsInSight()
      .map((place) => ({ row: place.row, way: wayOf(place, before) }))
      .filter(({ way }) => Math.abs(way) >= 1);
    // The focus is moved first, while the measured layout is still valid.
    queueMicrotask(() => {
      const movements = moved.flatMap(({ row, way }) =>
        Math.abs(way) <= farthest ? glideFrom(way, row) : [],
      );
      aimAtFormerPlaces(before, glideMs + reactionMs);
      // On a busy page, the person sees the first picture of it later.
      requestAnimationFrame(() => {
        setTimeout(() => {
          for (const movement of movements) movement.cancel();
          // The focus ring is only shown now, because the focused row has just arrived.
          if (wasFocusSeen) showFocus();
        }, glideMs + startMs);
      });
    });
  };
  const run = () => {
    change();
    drawHeldRows();
    queueMicrotask(glide);
  };
  // If a row has the focus, the focus is moved before the row is removed. Otherwise the browser would recalculate all
  // styles in the middle of the redraw.
  const around = document.activeElement?.closest(rowsOnPage)?.closest<HTMLElement>('main, [role="dialog"]');
  const isTicked = ticked?.contains(document.activeElement);
  if (around) keepFocus(around, run, isTicked);
  else run();
  if (isTicked) wentOnAt = performance.now();
}

/** Runs the change of a tick, and animates the rows that it moves, unless they have to stay where they are. */
export function moveRows(ticked: HTMLElement, change: () => void): void {
  if (isHoldingRows()) change();
  else if (isSpaceDown)
    window.addEventListener('keyup', () => setTimeout(() => moveRows(ticked, change)), { once: true });
  else glideRows(change, ticked);
}
