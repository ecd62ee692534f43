// The browser lays out long boards only where they are in sight, and forgets how high the rest was when a page is drawn
// anew. The page would be shorter for a moment then, and lose its place.

const strips = '.strip-box';
const stacked = ':is(.is-list, .is-strip, .is-phone-rows) > .strip-box > .bcol, .row-stretch';

const elements = (root: HTMLElement, selector: string) => [...root.querySelectorAll<HTMLElement>(selector)];

/** How high the strips of a page are, and what stands one under the other in it. */
export interface Heights {
  strips: number[];
  stacked: number[];
}

export function readHeights(root: HTMLElement): Heights {
  const heightsOf = (selector: string) => elements(root, selector).map(({ offsetHeight }) => offsetHeight);
  return { strips: heightsOf(strips), stacked: heightsOf(stacked) };
}

/** Gives the next drawing of the page these heights until it has its own. */
export function keepHeights(root: HTMLElement, heights: Heights): void {
  for (const [at, part] of elements(root, stacked).entries()) {
    if (heights.stacked[at]) part.style.containIntrinsicHeight = `auto ${heights.stacked[at]}px`;
  }
  const boxes = elements(root, strips);
  for (const [at, box] of boxes.entries()) box.style.minHeight = `${heights.strips[at] ?? 0}px`;
  // By then, what is in sight is laid out.
  const release = () => {
    for (const box of boxes) box.style.removeProperty('min-height');
  };
  requestAnimationFrame(() => requestAnimationFrame(release));
}
