import type { SketchStroke } from '#plan/document/sketch-types.ts';
import { resamplePoints, segmentDistance, thinPoints } from './paths.ts';
import { decodeSketchPoints, encodeSketchPoints, type SketchPoint } from './points.ts';

/** Whether a round eraser touches a stroke. */
export function strokeHit(
  stroke: SketchStroke,
  x: number,
  y: number,
  radius: number,
  points: readonly SketchPoint[] = decodeSketchPoints(stroke.p),
): boolean {
  const reach = radius + stroke.s / 2;
  return points.some((point, index) => {
    // The first point counts as a line from itself to itself, so that single dots are hit as well.
    const from = points[index - 1] ?? point;
    return segmentDistance(x, y, from, point) <= reach;
  });
}

/** What a round eraser leaves of a stroke: any number of shorter ones, or undefined if it does not touch the stroke. */
export function eraseFromStroke(
  stroke: SketchStroke,
  x: number,
  y: number,
  radius: number,
  points: readonly SketchPoint[] = decodeSketchPoints(stroke.p),
): SketchStroke[] | undefined {
  if (!strokeHit(stroke, x, y, radius, points)) return undefined;
  const reach = radius + stroke.s / 2;
  const pieces: SketchPoint[][] = [[]];
  for (const point of resamplePoints(points, Math.max(1, radius / 3))) {
    if (Math.hypot(point.x - x, point.y - y) <= reach) pieces.push([]);
    else pieces.at(-1)?.push(point);
  }
  const shortest = stroke.t === 'pen' ? 1 : 2;
  return pieces
    .filter((piece) => piece.length >= shortest)
    .map((piece) => ({ ...stroke, p: encodeSketchPoints(thinPoints(piece, 1)) }));
}
