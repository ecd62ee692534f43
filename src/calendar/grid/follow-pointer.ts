import { edgeScroller } from '#foundation/ui/edge-scroll.ts';
import { touchHoldMs } from './grid-geometry.ts';

/** How far a finger may tremble while it rests, in pixels. */
const restsWithin = 8;

/** What a gesture on the grid does. */
export interface GridGesture {
  /** Whether the pointer has moved far enough from where it was put down. */
  begins: (dx: number, dy: number) => boolean;
  /** A finger has rested long enough to take hold. */
  onHold?: () => void;
  /** The pointer has moved, or what lies under it has. */
  onMove: (at: { clientX: number; clientY: number }) => void;
  /** Called once: whether the gesture was begun, and ended by letting go. */
  onEnd: (isBegun: boolean, isDone: boolean) => void;
}

/**
 * Follows a pointer from its press to its release. A mouse takes hold at once; a finger or pen only after it has
 * rested, because one that moves on scrolls.
 */
export function followPointer(press: PointerEvent, { begins, onHold, onMove, onEnd }: GridGesture): void {
  const { pointerId, clientX, clientY, target, currentTarget: held } = press;
  // The browser would drag selected text that lies here, and take the pointer away.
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
    // What a redraw has taken away stands nowhere any more, and so cannot be let go anywhere.
    onEnd(isBegun, isDone && !(held instanceof Node && !held.isConnected));
  };
  const scrollAtEdge = edgeScroller({ x: clientX, y: clientY });
  // Near an edge the page goes on under the pointer, which then is over something else.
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
  // A finger that stops a page on its way scrolls it on: the browser no longer lets anybody else have it.
  const yieldToScrolling = (event: Event) => event.cancelable || end(false);
  target?.addEventListener('touchstart', yieldToScrolling, { signal, passive: true });
  // Once it has hold of something, the page stands still under the finger.
  const keepStill = (event: Event) => {
    if (hasHold && event.cancelable) event.preventDefault();
  };
  target?.addEventListener('touchmove', keepStill, { signal, passive: false });
}
