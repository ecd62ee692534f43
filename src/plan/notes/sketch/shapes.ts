import { boxAround } from './bounds.ts';
import { distance, lineDistance, type Place, simplifyPath } from './paths.ts';
import type { SketchPoint } from './points.ts';

/** A clean shape that replaces what was drawn by hand. */
export interface RecognizedShape {
  shape: 'line' | 'triangle' | 'rectangle' | 'circle' | 'ellipse';
  pts: SketchPoint[];
}

/** The pressure of recognized shapes, and of lines from pointers that don't report any. */
export const usualPressure = 55;

const leastDiagonal = 20;
const arcs = 64;

const inked = (places: readonly Place[]): SketchPoint[] =>
  places.map(({ x, y }) => ({ x, y, pressure: usualPressure }));

/** Points around an ellipse, starting at the right. If it is closed, the last one is the first again. */
export function ellipsePlaces(
  centre: Place,
  rx: number,
  ry: number,
  count: number,
  isClosed: boolean,
): Place[] {
  return Array.from({ length: isClosed ? count + 1 : count }, (_, index) => {
    const angle = (index / count) * 2 * Math.PI;
    return { x: centre.x + rx * Math.cos(angle), y: centre.y + ry * Math.sin(angle) };
  });
}

/** The line, triangle, rectangle, circle or ellipse that somebody meant to draw, or nothing. */
export function recognizeShape(points: readonly SketchPoint[]): RecognizedShape | undefined {
  const [first, last] = [points[0], points.at(-1)];
  const box = boxAround(points.map(({ x, y }) => ({ x, y, w: 0, h: 0 })));
  if (points.length < 4 || !first || !last || !box) return undefined;
  const diagonal = Math.hypot(box.w, box.h);
  if (diagonal < leastDiagonal) return undefined;

  const length = points.reduce((sum, point, index) => sum + distance(points[index - 1] ?? point, point), 0);
  const chord = distance(first, last);
  const bulge = Math.max(...points.map((point) => lineDistance(point, first, last)));
  if (chord > 0.85 * length && bulge < Math.max(6, 0.06 * chord)) {
    return { shape: 'line', pts: inked([first, last]) };
  }
  const isOpen = chord > 0.22 * diagonal;
  if (isOpen) return undefined;

  const corners = simplifyPath(points, 0.09 * diagonal).slice(0, -1);
  const [a, b, c] = corners;
  if (corners.length === 3 && a && b && c) return { shape: 'triangle', pts: inked([a, b, c, a]) };
  const { x, y, w, h } = box;
  if (corners.length === 4) {
    const start = { x, y };
    const turns = [start, { x: x + w, y }, { x: x + w, y: y + h }, { x, y: y + h }, start];
    return { shape: 'rectangle', pts: inked(turns) };
  }
  const centre = { x: x + w / 2, y: y + h / 2 };
  const isRound = Math.abs(w - h) < 0.18 * Math.max(w, h);
  const [rx, ry] = isRound ? [(w + h) / 4, (w + h) / 4] : [w / 2, h / 2];
  return { shape: isRound ? 'circle' : 'ellipse', pts: inked(ellipsePlaces(centre, rx, ry, arcs, true)) };
}
