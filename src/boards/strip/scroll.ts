import { drawWaiting } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { registerScrollKeeper } from '#shell/layers.ts';
import { keepHeights, readHeights } from './kept-heights.ts';

/** The scroll position of a part of a strip. */
export interface ScrollPlace {
  left: number;
  top: number;
}

/** The parts of a strip that scroll: the box with the columns, and the body of each column. */
const scrolling = '.strip-box, .bcol-body';
const fitted = 'strip-fitted';
const lowest = 240;
const roomBelow = 20;

let isListening = false;

function fitStrip(strip: HTMLElement): void {
  if (!strip.isConnected || isPhoneWidth()) return;
  const main = strip.closest<HTMLElement>('.main') ?? document.documentElement;
  const box = strip.querySelector('.strip-box') ?? strip;
  const top = box.getBoundingClientRect().top - main.getBoundingClientRect().top + main.scrollTop;
  const height = Math.max(lowest, Math.round(main.clientHeight - top - roomBelow));
  strip.style.setProperty('--strip-height', `${height}px`);
}

/** Makes the columns of a strip as high as the window allows, now and after each resize of the window. */
export function fitLaneStripToWindow(strip: HTMLElement): void {
  strip.classList.add(fitted);
  requestAnimationFrame(() => fitStrip(strip));
  if (isListening) return;
  isListening = true;
  let isDue = false;
  window.addEventListener(
    'resize',
    () => {
      if (isDue) return;
      isDue = true;
      requestAnimationFrame(() => {
        isDue = false;
        document.querySelectorAll<HTMLElement>(`.${fitted}`).forEach(fitStrip);
      });
    },
    { passive: true },
  );
}

// The positions are recorded on each scroll event. Reading them before a redraw would force the browser to lay out all
// columns, even those out of sight.
const places = new WeakMap<Element, ScrollPlace>();

function notePlace({ target }: Event): void {
  if (!(target instanceof Element) || !target.matches(scrolling)) return;
  places.set(target, { left: target.scrollLeft, top: target.scrollTop });
}

if (typeof document !== 'undefined') {
  document.addEventListener('scroll', notePlace, { capture: true, passive: true });
}

/**
 * Redraws the frame of a column around its rows. The rows stay as they are, and the column keeps its scroll position.
 */
export function drawAroundRows(rows: HTMLElement, draw: () => HTMLElement): HTMLElement {
  const last = rows.closest(scrolling);
  const place = last && places.get(last);
  const column = draw();
  const body = rows.closest(scrolling);
  if (body && place?.top) {
    places.set(body, place);
    // By then, the column is on the page.
    queueMicrotask(() => {
      body.scrollTop = place.top;
    });
  }
  return column;
}

/** The scroll positions of all strips and columns, to be read before a redraw. */
export function saveColumnScroll(root: ParentNode): ScrollPlace[] {
  return [...root.querySelectorAll(scrolling)].map((part) => places.get(part) ?? { left: 0, top: 0 });
}

/** Restores these positions after the redraw. */
export function restoreColumnScroll(root: ParentNode, saved: readonly ScrollPlace[]): void {
  if (saved.every(({ left, top }) => !left && !top)) return;
  const restored = new Set<Element>();
  const put = () => {
    const parts = root.querySelectorAll(scrolling);
    saved.forEach((place, at) => {
      const part = parts[at];
      const { left, top } = place;
      if (!part || restored.has(part) || (!left && !top)) return;
      // Rows that are drawn later must be there first, or there would be nothing to scroll.
      if (top) drawWaiting((waiting) => waiting.contains(part));
      if (left && part.scrollLeft !== left) part.scrollLeft = left;
      if (top && part.scrollTop !== top) part.scrollTop = top;
      places.set(part, place);
      if (part.scrollLeft === left && part.scrollTop === top) restored.add(part);
    });
  };
  put();
  // Some columns only get their final height when they are fitted to the window, so their positions are set once more.
  // The others may have been scrolled on by then.
  requestAnimationFrame(put);
}

registerScrollKeeper({
  read: (root) => ({ heights: readHeights(root), places: saveColumnScroll(root) }),
  place: (root, saved) => {
    if (!saved) return;
    keepHeights(root, saved.heights);
    restoreColumnScroll(root, saved.places);
  },
});
