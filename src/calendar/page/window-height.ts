import { ChangeSignal, noteRead } from '#foundation/reads.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';

// The rows of the calendar are made to fit the window. Its height is known from when it changed last: asking for it
// while drawing would cost a layout.
let height = typeof window === 'undefined' ? 0 : window.innerHeight;
let letters = typeof window === 'undefined' ? 1 : letterSize();
const changes = new ChangeSignal();

/** How large the person has letters, in times of their usual size. */
function letterSize(): number {
  return Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / 16;
}

/** How many pixels something takes that is so many high with letters of the usual size. */
export function withLetters(pixels: number): number {
  noteRead(changes);
  return pixels * letters;
}

/** How much of the window a page has, in pixels. */
export function pageHeight(): number {
  noteRead(changes);
  return height;
}

if (typeof window !== 'undefined') {
  addEventListener('resize', () => {
    // On a phone the page is as long as it needs to be, while bars and keyboards come and go.
    if (window.innerHeight === height || isPhoneWidth()) return;
    height = window.innerHeight;
    letters = letterSize();
    changes.note();
  });
}
