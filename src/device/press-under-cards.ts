import { afterPointerUp } from '#foundation/ui/pointer-press.ts';

/** In milliseconds. A finger or pen that comes down sooner was on its way to what was there before. */
const onItsWayMs = 500;

/** The last move of a mouse. Nothing else rests on the page without pressing. */
let lastMove: PointerEvent | undefined;
document.addEventListener(
  'pointermove',
  (event) => {
    if (event.pointerType === 'mouse') lastMove = event;
  },
  { capture: true, passive: true },
);

function isWithin(box: DOMRect, { clientX: x, clientY: y }: PointerEvent): boolean {
  return x >= box.left && x <= box.right && y >= box.top && y <= box.bottom;
}

let waiting: AbortController | undefined;

/**
 * Lets presses go to what lies under the cards, because one has just come up there: until the mouse has moved that rests on
 * them, or for half a second for a finger or pen. Where another card was before, nothing is pressed meanwhile.
 * `heightBefore` is how far the cards have reached up.
 */
export function pressUnderCards(stack: HTMLElement, heightBefore: number): void {
  waiting?.abort();
  waiting = new AbortController();
  const { signal } = waiting;
  const before = lastMove;
  const end = () => {
    if (signal.aborted) return;
    stack.classList.remove('is-new');
    waiting?.abort();
  };
  const listen = (type: 'pointermove' | 'pointerdown', run: (event: PointerEvent) => void) =>
    window.addEventListener(type, run, { capture: true, signal });

  stack.classList.add('is-new');
  stack.style.setProperty('--height-before', `${heightBefore}px`);
  listen('pointermove', ({ pointerType, clientX, clientY }) => {
    // Browsers also report a move when only the page has changed under the mouse.
    const hasMoved = clientX !== before?.clientX || clientY !== before.clientY;
    if (pointerType === 'mouse' && hasMoved) afterPointerUp(end);
  });
  setTimeout(() => {
    if (!before || !isWithin(stack.getBoundingClientRect(), before)) afterPointerUp(end);
    else {
      listen('pointerdown', ({ pointerType }) => {
        if (pointerType !== 'mouse') end();
      });
    }
  }, onItsWayMs);
}
