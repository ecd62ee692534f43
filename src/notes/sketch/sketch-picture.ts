import { buildElement } from '#foundation/ui/element.ts';
import type { Sketch } from '#plan/document/sketch-types.ts';
import { drawSketch } from './paint.ts';

/** Paints a sketch as a picture of a width; what would be lower than `heightCap` is cut off. */
export function paintSketch(
  canvas: HTMLCanvasElement,
  sketch: Sketch,
  width: number,
  heightCap: number,
): void {
  const scale = width / sketch.w;
  canvas.width = Math.round(width);
  canvas.height = Math.round(Math.min(heightCap, sketch.h * scale));
  const surface = canvas.getContext('2d');
  if (!surface) return;
  surface.setTransform(scale, 0, 0, scale, 0, 0);
  drawSketch(surface, sketch, {
    lineScale: 1 / scale,
    part: { x: 0, y: 0, w: sketch.w, h: canvas.height / scale },
    onPictureLoaded: () => paintSketch(canvas, sketch, width, heightCap),
  });
}

// A page is drawn anew after every change, and a copy is far quicker than a new painting.
const painted = new WeakMap<Sketch, Map<string, HTMLCanvasElement>>();

/** A picture of a sketch. */
export function sketchCanvas(sketch: Sketch, width: number, heightCap: number): HTMLCanvasElement {
  const canvas = buildElement('canvas', { class: 'sk-picture', 'aria-hidden': 'true' });
  const size = `${width} ${heightCap}`;
  const before = painted.get(sketch)?.get(size);
  if (before) {
    canvas.width = before.width;
    canvas.height = before.height;
    canvas.getContext('2d')?.drawImage(before, 0, 0);
    return canvas;
  }
  paintSketch(canvas, sketch, width, heightCap);
  // Pictures on it may still be loading.
  if (!sketch.imgs) painted.set(sketch, new Map([...(painted.get(sketch) ?? []), [size, canvas]]));
  return canvas;
}
