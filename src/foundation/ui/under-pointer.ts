import { identify, standInFor } from './focus-after-redraw.ts';
import { drawNow } from './redraw.ts';

/** Makes a change that moves the pressed control, and scrolls so that the next press at the same place reaches it, too. */
export function keepUnderPointer(control: HTMLElement, change: () => void): void {
  const identity = identify(control, document.body);
  const { top } = control.getBoundingClientRect();
  change();
  drawNow();
  const now = standInFor(identity);
  for (let at = now?.parentElement; now && at; at = at.parentElement) {
    const isFixed = /hidden|clip/.test(getComputedStyle(at).overflowY);
    if (!isFixed) at.scrollBy(0, now.getBoundingClientRect().top - top);
  }
}
