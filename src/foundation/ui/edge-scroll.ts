const edgePx = 56;
const fastestPx = 18;
const atColumnMs = 800;
// As wide as the margin around a page: what ends there is meant by a finger that has gone on to the edge of the window.
const marginPx = 20;

/** A place in the window. */
export interface Point {
  x: number;
  y: number;
}

/** How far to scroll on: slowly while somebody still aims at what is there, and fast at the very edge. */
function stepAt(at: number, start: number, end: number): number {
  const inside = Math.min(at - start, end - at);
  if (inside > edgePx) return 0;
  const speed = Math.ceil((1 - Math.max(0, inside) / edgePx) ** 3 * fastestPx);
  return at - start < end - at ? -speed : speed;
}

// Until when the columns under the finger stand still.
let restsUntil = 0;

/** Scrolls on, but rests whenever the column under the finger is all there, so that something can be dropped on it. */
function scrollAcross(scroller: Element, step: number): void {
  const now = performance.now();
  if (!step || now < restsUntil) return;
  const side = step > 0 ? 'right' : 'left';
  const from = scroller.scrollLeft;
  const edge = scroller.getBoundingClientRect()[side] - from;
  const rest = [...scroller.children]
    .map((column) => Math.round(column.getBoundingClientRect()[side] - edge))
    .find((place) =>
      step > 0 ? place > from && place <= from + step : place < from && place >= from + step,
    );
  scroller.scrollLeft = rest ?? from + step;
  if (rest !== undefined) restsUntil = now + atColumnMs;
}

/**
 * Scrolls what lies under a pointer that drags something while it rests near an edge; called at every frame. Tells
 * whether anything has moved.
 */
export function scrollAtEdge({ x, y }: Point): boolean {
  const inPage = Math.max(marginPx, Math.min(x, innerWidth - marginPx));
  let pageTop = 0;
  for (let at = document.elementFromPoint(inPage, y); at; at = at.parentElement) {
    const isPage = at === document.documentElement;
    const { overflowX, overflowY, position, top: pinnedAt } = getComputedStyle(at);
    const { left, right, top, bottom } = isPage
      ? new DOMRect(0, pageTop, innerWidth, innerHeight - pageTop)
      : at.getBoundingClientRect();
    // Under a bar that stays at the top, the page goes on: whoever is over the bar wants to get there.
    if (position === 'sticky' && pinnedAt !== 'auto' && bottom < innerHeight / 2) {
      pageTop = Math.max(pageTop, bottom - edgePx / 2);
    }
    const scrolls = (overflow: string) => isPage || overflow === 'auto' || overflow === 'scroll';
    const before = [at.scrollLeft, at.scrollTop].join();
    if (scrolls(overflowX) && at.scrollWidth > at.clientWidth) scrollAcross(at, stepAt(x, left, right));
    if (scrolls(overflowY) && at.scrollHeight > at.clientHeight) at.scrollTop += stepAt(y, top, bottom);
    if ([at.scrollLeft, at.scrollTop].join() !== before) return true;
  }
  return false;
}
