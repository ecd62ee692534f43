import { edgeScroller } from '#foundation/ui/edge-scroll.ts';
import { keepMenuClosed } from '#foundation/ui/pointer-press.ts';
import { touchHoldMs } from './grid-geometry.ts';

/** How far a finger may move and still count as resting, in pixels. */
const restsWithin = 8;

/** How far above and below a box a finger can take it, in pixels. */
const takenWithin = 4;

/**
 * Whether a press is above or below the box that gets it. Browsers also give a finger the controls around it. A little of
 * that makes boxes and their lower edges easier to take, but all of it would take the free half hours beside them.
 */
export function isBesideBox({ target, clientY }: PointerEvent): boolean {
  const box = target instanceof Element && target.closest('.tg-box');
  if (!box) return false;
  const { top, bottom } = box.getBoundingClientRect();
  return clientY < top - takenWithin || clientY > bottom + takenWithin;
}

/** The callbacks of a gesture on the grid. */
export interface GridGesture {
  /** Returns whether the pointer has moved far enough from its start to begin the gesture. */
  begins: (dx: number, dy: number) => boolean;
  /** Called when a finger has rested long enough to start dragging. */
  onHold?: () => void;
  /** Called when the pointer has moved, or the page has scrolled under it. */
  onMove: (at: { clientX: number; clientY: number }) => void;
  /**
   * Called once at the end, with whether the gesture had begun, and whether it ended by a release and not by
   * cancelling.
   */
  onEnd: (isBegun: boolean, isDone: boolean) => void;
}

/**
 * Follows a pointer from its press to its release. A mouse can start dragging at once. A finger or pen has to rest
 * first, because moving it immediately scrolls.
 */
export function followPointer(press: PointerEvent, { begins, onHold, onMove, onEnd }: GridGesture): void {
  const { pointerId, clientX, clientY, target, currentTarget: held } = press;
  // Otherwise the browser would start dragging selected text here, and cancel the pointer.
  getSelection()?.removeAllRanges();
  const listening = new AbortController();
  const { signal } = listening;
  let hasHold = press.pointerType === 'mouse';
  let isBegun = false;
  let at = { clientX, clientY };
  let frame = 0;

  const end = (isDone: boolean) => {
    listening.abort();
    clearTimeout(timer);
    cancelAnimationFrame(frame);
    // If a redraw has removed the dragged element, it can't be dropped.
    onEnd(isBegun, isDone && !(held instanceof Node && !held.isConnected));
  };
  const scrollAtEdge = edgeScroller({ x: clientX, y: clientY });
  // Near an edge the page scrolls, so something else comes under the pointer.
  const follow = () => {
    if (scrollAtEdge({ x: at.clientX, y: at.clientY })) onMove(at);
    frame = requestAnimationFrame(follow);
  };
  const timer = hasHold
    ? undefined
    : setTimeout(() => {
        hasHold = true;
        onHold?.();
      }, touchHoldMs);

  const isOwn = (event: PointerEvent) => event.pointerId === pointerId;
  const move = (event: PointerEvent) => {
    if (!isOwn(event)) return;
    const [dx, dy] = [event.clientX - clientX, event.clientY - clientY];
    if (!hasHold) {
      if (Math.max(Math.abs(dx), Math.abs(dy)) > restsWithin) end(false);
      return;
    }
    at = event;
    if (!isBegun && begins(dx, dy)) {
      isBegun = true;
      follow();
    }
    if (isBegun) onMove(event);
  };
  window.addEventListener('pointermove', move, { signal });
  window.addEventListener('pointerup', (event) => isOwn(event) && end(true), { signal });
  window.addEventListener('pointercancel', (event) => isOwn(event) && end(false), { signal });
  // Two fingers zoom the page.
  window.addEventListener('pointerdown', (event) => isOwn(event) || end(false), { signal, capture: true });
  window.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape' || !isBegun) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      end(false);
    },
    { signal, capture: true },
  );
  // If a finger touches the page while it is still scrolling, it only scrolls on: the browser no longer lets scripts
  // prevent that.
  const yieldToScrolling = (event: Event) => event.cancelable || end(false);
  target?.addEventListener('touchstart', yieldToScrolling, { signal, passive: true });
  // During a drag by touch, the page must not scroll.
  const keepStill = (event: Event) => {
    if (hasHold && event.cancelable) event.preventDefault();
  };
  target?.addEventListener('touchmove', keepStill, { signal, passive: false });
  keepMenuClosed(signal);
}
