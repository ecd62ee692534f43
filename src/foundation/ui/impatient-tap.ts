import { reactionMs } from './pointer-press.ts';

/** The greatest distance between two taps on the same thing, in pixels. */
const sameThingPx = 40;

let press: PointerEvent | undefined;

/** The last tap, with the page or window in which it was, and when its effect could be seen. */
let last: { layer: Element | null; x: number; y: number; seenAt: number } | undefined;

function noteTap(layer: Element | null, { clientX: x, clientY: y }: MouseEvent): void {
  const tap = { layer, x, y, seenAt: Number.POSITIVE_INFINITY };
  last = tap;
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      tap.seenAt = performance.now();
    }),
  );
}

/**
 * On a slow phone, people tap again if nothing happens at once. If the first tap has opened or closed a window by then,
 * the second one would press something that they haven't seen yet, so it is ignored. The browser doesn't count taps, as
 * it does with clicks.
 */
function onTap(event: MouseEvent): void {
  // A click with detail 0 comes from a key or from code, not from this press.
  if (press?.pointerType !== 'touch' || event.detail === 0 || !(event.target instanceof Element)) return;
  const layer = event.target.closest('body > *');
  const isElsewhere = layer !== last?.layer && layer?.classList[0] !== last?.layer?.classList[0];
  const isAgain = last && Math.hypot(event.clientX - last.x, event.clientY - last.y) <= sameThingPx;
  if (last && isElsewhere && isAgain && press.timeStamp < last.seenAt + reactionMs) {
    event.preventDefault();
    // The press still ends for whoever waits for that, and the focus stays where it is.
    if (event.type === 'click') event.stopImmediatePropagation();
  } else if (event.type === 'click') noteTap(layer, event);
}

window.addEventListener(
  'pointerdown',
  (event) => {
    press = event;
  },
  true,
);
for (const type of ['mousedown', 'click'] as const) window.addEventListener(type, onTap, true);
