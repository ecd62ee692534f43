// The browser only lays out the visible part of a long board. After a redraw it has forgotten how high the rest was.
// The page would be shorter for a moment and lose its scroll position.

const strips = '.strip-box';
const stacked = ':is(.is-list, .is-strip, .is-phone-rows) > .strip-box > .bcol, .row-stretch';

const elements = (root: HTMLElement, selector: string) => [...root.querySelectorAll<HTMLElement>(selector)];

/** The heights of all strips of a page, and of the elements that are stacked in them. */
export interface Heights {
  strips: number[];
  stacked: number[];
}

export function readHeights(root: HTMLElement): Heights {
  const heightsOf = (selector: string) => elements(root, selector).map(({ offsetHeight }) => offsetHeight);
  return { strips: heightsOf(strips), stacked: heightsOf(stacked) };
}

/** Applies the old heights to the redrawn page until it has its own. */
export function keepHeights(root: HTMLElement, heights: Heights): void {
  for (const [at, part] of elements(root, stacked).entries()) {
    if (heights.stacked[at]) part.style.containIntrinsicHeight = `auto ${heights.stacked[at]}px`;
  }
  const boxes = elements(root, strips);
  for (const [at, box] of boxes.entries()) box.style.minHeight = `${heights.strips[at] ?? 0}px`;
  // After two frames, the visible part is laid out.
  const release = () => {
    for (const box of boxes) box.style.removeProperty('min-height');
  };
  requestAnimationFrame(() => requestAnimationFrame(release));
}
