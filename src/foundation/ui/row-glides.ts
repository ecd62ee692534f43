import { aimAtFormerPlaces, type Place, rowsInSight } from './aimed-presses.ts';
import { isFocusSeen, keepFocus, showFocus } from './focus.ts';
import { isHoldingRows, rowMark } from './held-rows.ts';
import { drawHeldRows } from './redraw.ts';
import { prefersReducedMotion } from './reduced-motion.ts';
import { noticeMs } from './timings.ts';

// Rows glide to their new places, and the focus goes with them.

/** When the focus has gone on to the next row by itself. Whoever then presses the arrow key to go there is already there. */
let wentOnAt = Number.NEGATIVE_INFINITY;
/** Whether Space is held. A control only answers to it when it is released, so nothing must move before. */
let isSpaceDown = false;

if (typeof window !== 'undefined') {
  const noteKey = (event: KeyboardEvent) => {
    isSpaceDown = event.type === 'keydown' && event.key === ' ';
    if (event.type === 'keyup') return;
    if (event.key === 'ArrowDown' && event.timeStamp < wentOnAt + noticeMs) {
      event.preventDefault();
      event.stopImmediatePropagation();
    }
    wentOnAt = Number.NEGATIVE_INFINITY;
  };
  for (const type of ['keydown', 'keyup'] as const) window.addEventListener(type, noteKey, true);
}

const glides = 'cubic-bezier(.2, .8, .2, 1)';
const glideMs = 380;
const farthestPx = 1_500;
/** The longest delay until an animation starts. */
const startMs = 50;
/**
 * How long the animation continues after the row has arrived. Cancelling it during this time costs one frame, but
 * letting it end would cost three.
 */
const lingerMs = 300;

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
function wayOf({ element, box: { top } }: Place, before: readonly Place[]): number {
  const same = before.find((each) => each.element === element);
  if (same) return same.box.top - top;
  const ways = before
    .filter((each) => each.element.dataset.record === element.dataset.record)
    .map((each) => each.box.top - top);
  return ways.sort((one, other) => Math.abs(one) - Math.abs(other))[0] ?? Number.POSITIVE_INFINITY;
}

/**
 * Runs a change and draws all rows in their new places. They glide there from where they were. The page is only drawn
 * once for this, because the compositor does the rest. If `ticked` has the focus and moves away, the focus goes on to the
 * next row.
 */
export function glideRows(change = () => {}, ticked?: HTMLElement): void {
  const wasFocusSeen = isFocusSeen();
  const farthest = prefersReducedMotion() ? 0 : farthestPx;
  const before = rowsInSight();
  const glide = () => {
    // All positions are measured before the first animation starts. Otherwise, each measurement would force a new
    // layout.
    const moved = rowsInSight()
      .map((place) => ({ row: place.element, way: wayOf(place, before) }))
      .filter(({ way }) => Math.abs(way) >= 1);
    // The focus is moved first, while the measured layout is still valid.
    queueMicrotask(() => {
      const movements = moved.flatMap(({ row, way }) =>
        Math.abs(way) <= farthest ? glideFrom(way, row) : [],
      );
      aimAtFormerPlaces(before, noticeMs);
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
  const around = document.activeElement
    ?.closest(`[${rowMark}]`)
    ?.closest<HTMLElement>('main, [role="dialog"]');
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
