import './canvas.css';
import { buildElement, type Child, makeDiv } from '#foundation/ui/element.ts';
import type { PlayPalette } from './play-colours.ts';

/** A position in a scene, from its upper left corner. */
export interface ScenePoint {
  x: number;
  y: number;
}

/**
 * Paints one frame of a scene. `time` is the timestamp of the animation frame in milliseconds. Returns true while
 * something is moving that must not be stopped halfway.
 */
export type DrawFrame = (
  context: CanvasRenderingContext2D,
  width: number,
  height: number,
  time: number,
) => unknown;

/**
 * Handles the pointer on a scene, with positions relative to its upper left corner. If it returns true for "down", the
 * scene captures the pointer until it is released, wherever it goes.
 */
export type ScenePointer = (kind: 'down' | 'move' | 'up' | 'leave', x: number, y: number) => unknown;

const maxRatio = 2;
/** A scene stops moving when nobody has touched it for this long. */
const restAfterMs = 5_000;

function followPointer(canvas: HTMLCanvasElement, tell: ScenePointer): void {
  let claimed: number | undefined;
  canvas.draggable = false;
  // Dragging inside a scene must not drag the block around it.
  canvas.addEventListener('mousedown', (event) => event.stopPropagation());
  canvas.addEventListener('pointerdown', (event) => {
    if (event.button !== 0 || claimed !== undefined) return;
    if (tell('down', event.offsetX, event.offsetY) !== true) return;
    claimed = event.pointerId;
    canvas.setPointerCapture(event.pointerId);
    event.preventDefault();
    event.stopPropagation();
  });
  // A finger scrolls the page, unless it has taken hold of something in the scene.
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
 * Builds the box of a play scene. The scene moves only while it is visible, and comes to rest when nobody touches it
 * and nothing happens in it. The canvas is hidden from screen readers, so `bar` should also describe it in words.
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
    // Resizing a canvas clears it. It is painted again at once, so that it doesn't flicker.
    draw(context, width, height, performance.now());
  }).observe(box);

  // Out of sight, no frames are requested. In a hidden tab, the browser itself stops them.
  new IntersectionObserver((changes) => {
    isSeen = changes.at(-1)?.isIntersecting === true;
    move();
  }).observe(box);

  if (pointer) followPointer(canvas, pointer);
  return box;
}

/** The controls on top of a scene. */
export function playBar(palette: PlayPalette, ...elements: Child[]): HTMLDivElement {
  return makeDiv(`play-bar is-${palette}`, elements);
}

/** The button that opens a scene at a larger size. */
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
