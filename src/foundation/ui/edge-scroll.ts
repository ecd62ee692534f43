const edgePx = 56;
const fastestPx = 18;
const atColumnMs = 800;
// A pointer that has moved by fewer pixels isn't considered to be moving towards an edge.
const meantPx = 16;

/** A position in the window, in pixels. */
export interface Point {
  x: number;
  y: number;
}

/**
 * By how many pixels to scroll: slowly at first, so that one can still aim at what is there, and fast at the very edge.
 * If the drag started at `from`, near that edge, scrolling only starts after the pointer has moved towards the edge.
 */
function stepAt(at: number, start: number, end: number, from?: number): number {
  const isAtStart = at - start < end - at;
  const toEdge = (place: number) => (isAtStart ? place - start : end - place);
  const inside = toEdge(at);
  if (inside > edgePx || (from !== undefined && inside > toEdge(from) - meantPx)) return 0;
  const speed = Math.ceil((1 - Math.max(0, inside) / edgePx) ** 3 * fastestPx);
  return isAtStart ? -speed : speed;
}

// Until this time, the columns under the pointer don't scroll.
let restsUntil = 0;

/** Scrolls sideways, but pauses whenever a column is fully visible, so that something can be dropped on it. */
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
 * Creates the function that scrolls during a drag that began at `start`. It has to be called on every frame, and
 * returns whether anything has scrolled.
 */
export function edgeScroller(start: Point, scroll = scrollAtEdge): (at: Point) => boolean {
  let from: Point | undefined = start;
  return (at) => {
    // After the pointer has been further away, coming back to this edge is intentional.
    if (from && Math.hypot(at.x - from.x, at.y - from.y) > 2 * edgePx) from = undefined;
    return scroll(at, from);
  };
}

/**
 * The element at a point, or what is beside the point if it lies in the padding of an element. So a finger in the
 * margin of a page, or of a card on it, counts as being at the edge of what these contain.
 */
function elementNear(x: number, y: number): Element | null {
  const at = document.elementFromPoint(x, y);
  if (!at) return null;
  const { left, right } = at.getBoundingClientRect();
  const { paddingLeft, paddingRight } = getComputedStyle(at);
  const start = left + at.clientLeft + Number.parseFloat(paddingLeft);
  const end = right - at.clientLeft - Number.parseFloat(paddingRight);
  if (x >= start && x < end) return at;
  const inside = x < start ? start + 1 : end - 1;
  const beside = document.elementFromPoint(inside, y);
  // A column whose content begins beyond the edge of its row is itself what is near.
  return beside && beside !== at && at.contains(beside) ? elementNear(inside, y) : at;
}

const scrolls = (overflow: string) => overflow === 'auto' || overflow === 'scroll';

/**
 * Scrolls sideways what is around the innermost scrolling element near a point, and returns whether it did. This is for
 * drags by mouse, during which browsers only scroll the innermost one: a long column, but not the row that it is in.
 * What is dragged into a row only passes its edge. So a row doesn't scroll until it is `entered`: until the pointer has
 * been further inside.
 */
export function scrollAround(entered: Set<EventTarget>, { x, y }: Point, from?: Point): boolean {
  const near = elementNear(x, y);
  let isInnermost = near === document.elementFromPoint(x, y);
  for (let at = near; at; at = at.parentElement) {
    const { overflowX, overflowY } = getComputedStyle(at);
    const isWide = scrolls(overflowX) && at.scrollWidth > at.clientWidth;
    if (isWide) {
      const { left, right } = at.getBoundingClientRect();
      if (!stepAt(x, left, right)) entered.add(at);
      if (!isInnermost) {
        const before = at.scrollLeft;
        if (entered.has(at)) scrollAcross(at, stepAt(x, left, right, from?.x));
        return at.scrollLeft !== before;
      }
    }
    if (isWide || (scrolls(overflowY) && at.scrollHeight > at.clientHeight)) isInnermost = false;
  }
  return false;
}

/** Where a bar ends that stays at the top: this element, or the one above it if this has scrolled under it. */
function endOfBar(element: Element, x: number): number {
  const { top } = element.getBoundingClientRect();
  for (const bar of [element, element.previousElementSibling]) {
    if (!bar) continue;
    const { position, top: pinnedAt } = getComputedStyle(bar);
    const { left, right, bottom } = bar.getBoundingClientRect();
    const isOver = bottom > top + 1 && bottom < innerHeight / 2 && left <= x && x < right;
    if (isOver && position === 'sticky' && pinnedAt !== 'auto') return bottom;
  }
  return 0;
}

/**
 * Scrolls the elements under the pointer if it is near one of their edges, and returns whether anything has scrolled.
 * With `entered`, a row doesn't scroll sideways until the pointer has been further inside, as in `scrollAround`.
 */
export function scrollAtEdge({ x, y }: Point, from?: Point, entered?: Set<EventTarget>): boolean {
  // Where bars stay at the top or bottom, the edges are taken to be at these: somebody who drags there wants to scroll.
  let topEdge = 0;
  let bottomEdge = innerHeight;
  for (let at = elementNear(x, y); at; at = at.parentElement) {
    const isPage = at === document.documentElement;
    const { overflowX, overflowY, position, bottom: pinnedBelow } = getComputedStyle(at);
    const { left, right, top, bottom } = isPage
      ? new DOMRect(0, 0, innerWidth, innerHeight)
      : at.getBoundingClientRect();
    const before = [at.scrollLeft, at.scrollTop].join();
    if ((isPage || scrolls(overflowX)) && at.scrollWidth > at.clientWidth) {
      if (!stepAt(x, left, right)) entered?.add(at);
      if (!entered || entered.has(at)) scrollAcross(at, stepAt(x, left, right, from?.x));
    }
    if ((isPage || scrolls(overflowY)) && at.scrollHeight > at.clientHeight)
      at.scrollTop += stepAt(y, Math.max(top, topEdge), Math.min(bottom, bottomEdge), from?.y);
    if ([at.scrollLeft, at.scrollTop].join() !== before) return true;
    topEdge = Math.max(topEdge, endOfBar(at, x) - edgePx / 2);
    const isBelow = position === 'fixed' || (position === 'sticky' && pinnedBelow !== 'auto');
    if (isBelow && top > innerHeight / 2 && right - left > innerWidth / 2) {
      bottomEdge = Math.min(bottomEdge, top + edgePx / 2);
    }
  }
  return false;
}
