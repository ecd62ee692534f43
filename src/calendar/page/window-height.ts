import { Trigger, track } from '#foundation/signals.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';

// The rows of the calendar are fitted to the height of the window. It is remembered from the last resize, because
// reading it while drawing would force a layout.
let height = typeof window === 'undefined' ? 0 : window.innerHeight;
let letters = typeof window === 'undefined' ? 1 : letterSize();
const changes = new Trigger();

/** The person's text size in relation to the normal one. */
function letterSize(): number {
  return Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / 16;
}

/** Converts a height at normal text size to the person's text size, in pixels. */
export function withLetters(pixels: number): number {
  track(changes);
  return pixels * letters;
}

/** The height of the window that is available to a page, in pixels. */
export function pageHeight(): number {
  track(changes);
  return height;
}

if (typeof window !== 'undefined') {
  addEventListener('resize', () => {
    // On a phone a page can be of any length, and the height changes whenever bars or the keyboard appear, so it is
    // ignored.
    if (window.innerHeight === height || isPhoneWidth()) return;
    height = window.innerHeight;
    letters = letterSize();
    changes.note();
  });
}
