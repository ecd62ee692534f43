import { identify, standInFor } from './focus-after-redraw.ts';
import { drawNow } from './redraw.ts';
import { enhanceSelect } from './select-buttons.ts';

/** Makes a change that moves the pressed control, and scrolls so that the next press at the same place reaches it, too. */
export function keepUnderPointer(control: HTMLElement, change: () => void): void {
  const identity = identify(control, document.body);
  const { left, top } = control.getBoundingClientRect();
  change();
  drawNow();
  // Short menus would only turn into buttons afterwards, and these can have another height.
  document.querySelectorAll('select').forEach(enhanceSelect);
  const now = standInFor(identity);
  for (let at = now?.parentElement; now && at; at = at.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(at);
    const { left: x, top: y } = now.getBoundingClientRect();
    const isFixed = (overflow: string) => /hidden|clip/.test(overflow);
    at.scrollBy(isFixed(overflowX) ? 0 : x - left, isFixed(overflowY) ? 0 : y - top);
  }
}
