import type { SketchPoint } from './points.ts';

/** A place on a sketch. */
export interface Place {
  x: number;
  y: number;
}

/** How far two places are apart. */
export function distance(a: Place, b: Place): number {
  return Math.hypot(b.x - a.x, b.y - a.y);
}

/** How far a place is from the infinite line through two others. */
export function lineDistance(place: Place, a: Place, b: Place): number {
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  return Math.abs(dy * place.x - dx * place.y + b.x * a.y - b.y * a.x) / (Math.hypot(dx, dy) || 1);
}

/** How far a place is from the line segment between two others. */
export function segmentDistance(x: number, y: number, a: Place, b: Place): number {
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  const along = ((x - a.x) * dx + (y - a.y) * dy) / (dx * dx + dy * dy || 1);
  const nearest = Math.min(1, Math.max(0, along));
  return Math.hypot(x - a.x - nearest * dx, y - a.y - nearest * dy);
}

/** The corners of a path. Points that are closer than `tolerance` to the line past them are left out. */
export function simplifyPath<Point extends Place>(points: readonly Point[], tolerance: number): Point[] {
  const [first, last] = [points[0], points.at(-1)];
  if (points.length < 3 || !first || !last) return [...points];
  let [farthest, at] = [-1, 0];
  points.slice(1, -1).forEach((point, index) => {
    const away = lineDistance(point, first, last);
    if (away > farthest) [farthest, at] = [away, index + 1];
  });
  if (farthest <= tolerance) return [first, last];
  const toCorner = simplifyPath(points.slice(0, at + 1), tolerance);
  return [...toCorner.slice(0, -1), ...simplifyPath(points.slice(at), tolerance)];
}

/**
 * The points without those that are closer than `spacing` to the one kept before them. The first and the last always
 * stay.
 */
export function thinPoints(points: readonly SketchPoint[], spacing = 2.5): readonly SketchPoint[] {
  const last = points.at(-1);
  if (points.length < 3 || !last) return points;
  const kept: SketchPoint[] = [];
  for (const point of points.slice(0, -1)) {
    const before = kept.at(-1);
    if (!before || distance(before, point) >= spacing) kept.push(point);
  }
  return [...kept, last];
}

/** The points with more between them, so that no step is longer than `gap`. */
export function resamplePoints(points: readonly SketchPoint[], gap: number): readonly SketchPoint[] {
  const [first, ...others] = points;
  if (!first || !others.length) return points;
  const dense = [first];
  let from = first;
  for (const to of others) {
    const steps = Math.floor(distance(from, to) / gap) + 1;
    for (let step = 1; step < steps; step += 1) {
      const between = (a: number, b: number) => a + ((b - a) * step) / steps;
      dense.push({
        x: between(from.x, to.x),
        y: between(from.y, to.y),
        pressure: between(from.pressure, to.pressure),
      });
    }
    dense.push(to);
    from = to;
  }
  return dense;
}
