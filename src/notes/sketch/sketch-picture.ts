import { buildElement } from '#foundation/ui/element.ts';
import type { Sketch } from '#plan/document/sketch-types.ts';
import type { Box } from '#plan/notes/sketch/bounds.ts';
import { drawSketch } from './paint.ts';

/** Paints a sketch, or a part of it, on a canvas of a certain width. What exceeds `heightCap` is cut off. */
export function paintSketch(
  canvas: HTMLCanvasElement,
  sketch: Sketch,
  width: number,
  heightCap: number,
  part: Box = { x: 0, y: 0, w: sketch.w, h: sketch.h },
): void {
  const scale = width / part.w;
  canvas.width = Math.round(width);
  canvas.height = Math.round(Math.min(heightCap, part.h * scale));
  const surface = canvas.getContext('2d');
  if (!surface) return;
  surface.setTransform(scale, 0, 0, scale, -part.x * scale, -part.y * scale);
  drawSketch(surface, sketch, {
    lineScale: 1 / scale,
    part: { ...part, h: canvas.height / scale },
    onPictureLoaded: () => paintSketch(canvas, sketch, width, heightCap, part),
  });
}

// Cached, because pages are often redrawn, and copying a canvas is much faster than painting it again.
const painted = new WeakMap<Sketch, Map<string, HTMLCanvasElement>>();

/** An image of a sketch, or of a part of it. */
export function sketchCanvas(
  sketch: Sketch,
  width: number,
  heightCap: number,
  part?: Box,
): HTMLCanvasElement {
  const canvas = buildElement('canvas', { class: 'sk-picture', 'aria-hidden': 'true' });
  const size = `${width} ${heightCap} ${part?.x} ${part?.y}`;
  const before = painted.get(sketch)?.get(size);
  if (before) {
    canvas.width = before.width;
    canvas.height = before.height;
    canvas.getContext('2d')?.drawImage(before, 0, 0);
    return canvas;
  }
  paintSketch(canvas, sketch, width, heightCap, part);
  // Sketches with pictures aren't cached, because these may still be loading.
  if (!sketch.imgs) painted.set(sketch, new Map([...(painted.get(sketch) ?? []), [size, canvas]]));
  return canvas;
}
