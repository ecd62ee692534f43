import './canvas.css';
import { buildElement, type Child, makeDiv } from '#foundation/ui/element.ts';
import type { PlayPalette } from './palette.ts';

/**
 * Paints one frame of a scene; the time is that of the page's animations, in milliseconds. True while something is under
 * way that is to be seen to its end.
 */
export type DrawFrame = (
  context: CanvasRenderingContext2D,
  width: number,
  height: number,
  time: number,
) => unknown;

/**
 * Hears of the pointer, at a place counted from the scene's upper left corner. True in answer to "down" claims it: what
 * follows then comes here, wherever the pointer goes.
 */
export type ScenePointer = (kind: 'down' | 'move' | 'up' | 'leave', x: number, y: number) => unknown;

const maxRatio = 2;
/** So long a scene moves without anybody touching it. */
const restAfterMs = 5_000;

function followPointer(canvas: HTMLCanvasElement, tell: ScenePointer): void {
  let claimed: number | undefined;
  canvas.draggable = false;
  // What is dragged inside a scene does not drag the block around it.
  canvas.addEventListener('mousedown', (event) => event.stopPropagation());
  canvas.addEventListener('pointerdown', (event) => {
    if (event.button !== 0 || claimed !== undefined) return;
    if (tell('down', event.offsetX, event.offsetY) !== true) return;
    claimed = event.pointerId;
    canvas.setPointerCapture(event.pointerId);
    event.preventDefault();
    event.stopPropagation();
  });
  // A finger moves the page, unless it has taken hold of something.
  canvas.addEventListener('touchstart', (event) => claimed !== undefined && event.preventDefault(), {
    passive: false,
  });
  const pass = (
    type: 'pointermove' | 'pointerup' | 'pointerleave' | 'pointercancel',
    kind: 'move' | 'up' | 'leave',
  ) =>
    canvas.addEventListener(type, (event) => {
      if (claimed !== undefined && event.pointerId !== claimed) return;
      if (kind !== 'move') claimed = undefined;
      tell(kind, event.offsetX, event.offsetY);
    });
  pass('pointermove', 'move');
  pass('pointerup', 'up');
  pass('pointerleave', 'leave');
  pass('pointercancel', 'leave');
}

/**
 * Builds the box of a play scene and moves it while somebody can see it. It comes to rest when nobody touches it and
 * nothing happens in it. What it shows is told in words beside it.
 */
export function playCanvas(
  classes: string,
  bar: Child,
  draw: DrawFrame,
  pointer?: ScenePointer,
): HTMLDivElement {
  const canvas = buildElement('canvas', { class: 'play-canvas', 'aria-hidden': 'true' });
  const box = makeDiv(`play-box ${classes}`, canvas, bar);
  const context = canvas.getContext('2d');
  if (!context) return box;
  let [width, height] = [0, 0];
  let isSeen = false;
  let isMoving = false;
  let restsAt = 0;

  const step = (time: number) => {
    isMoving = isSeen && box.isConnected && time < restsAt;
    if (!isMoving) return;
    if (draw(context, width, height, time) === true) restsAt = time + restAfterMs;
    requestAnimationFrame(step);
  };
  const move = () => {
    restsAt = performance.now() + restAfterMs;
    if (!isSeen || isMoving) return;
    isMoving = true;
    requestAnimationFrame(step);
  };
  for (const touch of ['pointermove', 'pointerdown', 'keydown', 'focusin']) box.addEventListener(touch, move);

  new ResizeObserver(() => {
    if (!box.isConnected) return;
    width = Math.max(10, box.clientWidth);
    height = Math.max(10, box.clientHeight);
    const ratio = Math.min(maxRatio, devicePixelRatio || 1);
    canvas.width = Math.round(width * ratio);
    canvas.height = Math.round(height * ratio);
    context.scale(ratio, ratio);
    // A canvas of another size is empty: it is painted before anybody sees that.
    draw(context, width, height, performance.now());
  }).observe(box);

  // Out of sight there are no frames at all. A hidden tab asks for none by itself.
  new IntersectionObserver((changes) => {
    isSeen = changes.at(-1)?.isIntersecting === true;
    move();
  }).observe(box);

  if (pointer) followPointer(canvas, pointer);
  return box;
}

/** The controls that lie over a scene. */
export function playBar(palette: PlayPalette, ...elements: Child[]): HTMLDivElement {
  return makeDiv(`play-bar is-${palette}`, elements);
}

/** The button that opens a scene large. */
export function popOutButton(palette: PlayPalette, open: () => void): HTMLButtonElement {
  return buildElement(
    'button',
    {
      class: `play-btn is-${palette} play-pop-btn`,
      type: 'button',
      title: 'Open large',
      'aria-label': 'Open large',
      onClick: open,
    },
    '⤢',
  );
}
