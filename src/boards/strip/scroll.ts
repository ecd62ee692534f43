import { drawWaiting } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { registerScrollKeeper } from '#shell/layers.ts';
import { keepHeights, readHeights } from './kept-heights.ts';

/** Where a part of a strip is scrolled to. */
export interface ScrollPlace {
  left: number;
  top: number;
}

/** What scrolls by itself in a strip: the box of its columns, and the body of each column. */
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

/** Makes the columns of a strip as tall as the window has room for, now and whenever its size changes. */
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

// Kept as it happens: asked for before a redraw, the browser would first lay out every column out of sight.
const places = new WeakMap<Element, ScrollPlace>();

function notePlace({ target }: Event): void {
  if (!(target instanceof Element) || !target.matches(scrolling)) return;
  places.set(target, { left: target.scrollLeft, top: target.scrollTop });
}

if (typeof document !== 'undefined') {
  document.addEventListener('scroll', notePlace, { capture: true, passive: true });
}

/** Draws a column anew around its rows, which stay, and leaves it scrolled to where it was. */
export function drawAroundRows(rows: HTMLElement, draw: () => HTMLElement): HTMLElement {
  const last = rows.closest(scrolling);
  const place = last && places.get(last);
  const column = draw();
  const body = rows.closest(scrolling);
  if (body && place?.top) {
    places.set(body, place);
    // It stands on the page by then.
    queueMicrotask(() => {
      body.scrollTop = place.top;
    });
  }
  return column;
}

/** Notes how far all strips and columns are scrolled, before they are drawn anew. */
export function saveColumnScroll(root: ParentNode): ScrollPlace[] {
  return [...root.querySelectorAll(scrolling)].map((part) => places.get(part) ?? { left: 0, top: 0 });
}

/** Scrolls them back to where they were. */
export function restoreColumnScroll(root: ParentNode, saved: readonly ScrollPlace[]): void {
  if (saved.every(({ left, top }) => !left && !top)) return;
  const put = () => {
    const parts = root.querySelectorAll(scrolling);
    saved.forEach((place, at) => {
      const part = parts[at];
      const { left, top } = place;
      if (!part || (!left && !top)) return;
      // There is nothing to scroll before its rows are there.
      if (top) drawWaiting((waiting) => waiting.contains(part));
      if (left && part.scrollLeft !== left) part.scrollLeft = left;
      if (top && part.scrollTop !== top) part.scrollTop = top;
      places.set(part, place);
    });
  };
  put();
  // Fitting the columns into the window gives them their height only then.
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
