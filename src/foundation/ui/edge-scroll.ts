const edgePx = 56;
const fastestPx = 18;
const atColumnMs = 800;
// Less than that is no way towards an edge.
const meantPx = 16;
// As wide as the margin around a page: what ends there is meant by a finger that has gone on to the edge of the window.
const marginPx = 20;

/** A place in the window. */
export interface Point {
  x: number;
  y: number;
}

/**
 * How far to scroll on: slowly while somebody still aims at what is there, and fast at the very edge. What was taken up
 * at `from`, near that edge, is to go there only once it is carried on towards it.
 */
function stepAt(at: number, start: number, end: number, from?: number): number {
  const isAtStart = at - start < end - at;
  const toEdge = (place: number) => (isAtStart ? place - start : end - place);
  const inside = toEdge(at);
  if (inside > edgePx || (from !== undefined && inside > toEdge(from) - meantPx)) return 0;
  const speed = Math.ceil((1 - Math.max(0, inside) / edgePx) ** 3 * fastestPx);
  return isAtStart ? -speed : speed;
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
 * Gives what scrolls the things under a pointer that drags something from `start` on, while it rests near an edge of
 * them. It is called at every frame, and tells whether anything has moved.
 */
export function edgeScroller(start: Point): (at: Point) => boolean {
  let from: Point | undefined = start;
  return (at) => {
    // From elsewhere it comes back to that edge on purpose.
    if (from && Math.hypot(at.x - from.x, at.y - from.y) > 2 * edgePx) from = undefined;
    return scrollAtEdge(at, from);
  };
}

/** Scrolls what lies under a pointer that rests near an edge of it, and tells whether anything has moved. */
export function scrollAtEdge({ x, y }: Point, from?: Point): boolean {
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
    if (scrolls(overflowX) && at.scrollWidth > at.clientWidth)
      scrollAcross(at, stepAt(x, left, right, from?.x));
    if (scrolls(overflowY) && at.scrollHeight > at.clientHeight)
      at.scrollTop += stepAt(y, top, bottom, from?.y);
    if ([at.scrollLeft, at.scrollTop].join() !== before) return true;
  }
  return false;
}
