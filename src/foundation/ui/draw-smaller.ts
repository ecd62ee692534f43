import { buildElement } from './element.ts';

/**
 * Fills a canvas with a part of a larger picture: its left, its top, its width and its height. Firefox and Safari look at
 * no more than four pixels for each new one, and would leave out thin lines: it is halved until that is enough.
 */
export function drawSmaller(
  surface: CanvasRenderingContext2D,
  picture: HTMLCanvasElement | ImageBitmap,
  [x, y, width, height]: readonly [number, number, number, number],
): void {
  const { canvas } = surface;
  if (width < 2 * canvas.width || height < 2 * canvas.height) {
    surface.drawImage(picture, x, y, width, height, 0, 0, canvas.width, canvas.height);
    return;
  }
  const half = buildElement('canvas', { width: Math.ceil(width / 2), height: Math.ceil(height / 2) });
  half.getContext('2d')?.drawImage(picture, x, y, width, height, 0, 0, half.width, half.height);
  drawSmaller(surface, half, [0, 0, half.width, half.height]);
}
