import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { registerScrollKeeper } from '#shell/layers.ts';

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

/** Notes how far all strips and columns are scrolled, before they are drawn anew. */
export function saveColumnScroll(root: ParentNode): ScrollPlace[] {
  return [...root.querySelectorAll(scrolling)].map(({ scrollLeft, scrollTop }) => ({
    left: scrollLeft,
    top: scrollTop,
  }));
}

/** Scrolls them back to where they were. */
export function restoreColumnScroll(root: ParentNode, saved: readonly ScrollPlace[]): void {
  if (saved.every(({ left, top }) => !left && !top)) return;
  const put = () => {
    const parts = root.querySelectorAll(scrolling);
    saved.forEach(({ left, top }, at) => {
      const part = parts[at];
      if (part && left && part.scrollLeft !== left) part.scrollLeft = left;
      if (part && top && part.scrollTop !== top) part.scrollTop = top;
    });
  };
  put();
  // Fitting the columns into the window gives them their height only then.
  requestAnimationFrame(put);
}

registerScrollKeeper({
  read: saveColumnScroll,
  place: (root, places) => {
    if (places) restoreColumnScroll(root, places);
  },
});
