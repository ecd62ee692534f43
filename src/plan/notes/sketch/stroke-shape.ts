import type { SketchStroke } from '#plan/document/sketch-types.ts';
import { within } from './limits.ts';
import type { Place } from './paths.ts';
import type { SketchPoint } from './points.ts';

/** The shape of a stroke without its colour: either an outline to be filled, or a line of constant width. */
export interface StrokeShape {
  path: Path2D;
  /** The width of a line. Undefined for an outline. */
  width?: number;
}

const thinnest = 0.5;
// How far an outline may deviate from the exact curve, in units of the sketch. This isn't visible even at the highest
// zoom.
const tolerance = 0.03;
const mostSteps = 24;
// If the width changes faster than this along a line, the round ends of its sections would be visible at the sides.
const steepest = 0.2;
const sharpTurn = Math.cos(Math.PI / 9);

/** The width of a stroke at a certain pressure, from 0 to 100. */
export function strokeWidthAt({ t, s }: Pick<SketchStroke, 't' | 's'>, pressure: number): number {
  if (t === 'hl' || t === 'marker') return s;
  return t === 'pencil' ? s * (0.45 + (0.4 * pressure) / 100) : s * (0.3 + (0.7 * pressure) / 100);
}

/** Which part of its width a fountain pen shows in a direction. Its nib is held at 45°. */
export function fountainNibFactor(dx: number, dy: number): number {
  return 0.25 + 0.75 * Math.abs(Math.sin(Math.atan2(dy, dx) - Math.PI / 4));
}

const middle = (a: Place, b: Place): Place => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });

/** A smooth line of constant width through the points. */
function evenLine(points: readonly SketchPoint[]): Path2D {
  const path = new Path2D();
  points.forEach((point, index) => {
    const next = points[index + 1];
    if (index === 0) path.moveTo(point.x, point.y);
    else if (next) path.quadraticCurveTo(point.x, point.y, (point.x + next.x) / 2, (point.y + next.y) / 2);
    else path.lineTo(point.x, point.y);
  });
  // A line without any length would be invisible.
  const [dot] = points;
  if (points.length === 1 && dot) path.lineTo(dot.x + 0.01, dot.y);
  return path;
}

/** The change of direction at a point, from 0 to π. */
function turnAt(before: Place, point: Place, next: Place): number {
  const [ax, ay] = [point.x - before.x, point.y - before.y];
  const [bx, by] = [next.x - point.x, next.y - point.y];
  return Math.abs(Math.atan2(ax * by - ay * bx, ax * bx + ay * by));
}

/** Points are stored as whole numbers, so each coordinate can be off by this much. */
const rounding = 0.5;
const smoothings = 20;

/** The smoothest curve of numbers that would be rounded to the stored ones. */
function roundest(stored: readonly number[]): number[] {
  const curve = [...stored];
  const at = (index: number) => curve[index] ?? 0;
  for (let time = 0; time < smoothings; time += 1) {
    for (let index = 2; index < curve.length - 2; index += 1) {
      // Where a smooth curve through the neighbouring points would have this one.
      const wanted = (4 * (at(index - 1) + at(index + 1)) - at(index - 2) - at(index + 2)) / 6;
      const kept = stored[index] ?? 0;
      curve[index] = Math.min(kept + rounding, Math.max(kept - rounding, wanted));
    }
  }
  return curve;
}

/**
 * Removes the jitter that comes from storing points as whole numbers and is visible when zoomed in. Two points at the
 * same place are a corner, which stays where it is. At a single point, lines are rounded.
 */
function steadied(points: readonly SketchPoint[]): SketchPoint[] {
  const isAt = (other: SketchPoint | undefined, { x, y }: SketchPoint) => other?.x === x && other.y === y;
  const xs = roundest(points.map(({ x }) => x));
  const ys = roundest(points.map(({ y }) => y));
  return points.map((point, index) => {
    const isCorner = isAt(points[index - 1], point) || isAt(points[index + 1], point);
    return isCorner ? point : { ...point, x: xs[index] ?? point.x, y: ys[index] ?? point.y };
  });
}

/** A position on the centre line of a stroke, and half of its width there. */
interface Knot extends Place {
  r: number;
}

/** The centre line of a stroke with variable width, in steps that are too short to be visible. */
function knotsOf(stroke: SketchStroke, points: readonly SketchPoint[]): Knot[] {
  const halfWidth = (from: SketchPoint, to: SketchPoint) => {
    const nib = stroke.t === 'fountain' ? fountainNibFactor(to.x - from.x, to.y - from.y) : 1;
    return Math.max(thinnest, strokeWidthAt(stroke, (from.pressure + to.pressure) / 2) * nib) / 2;
  };
  const [first, second] = points;
  if (!first) return [];
  let from: Knot = { x: first.x, y: first.y, r: halfWidth(first, second ?? first) };
  const knots = [from];
  for (let index = 1; index < points.length; index += 1) {
    const [before, point, next] = [points[index - 1], points[index], points[index + 1]];
    if (!before || !point) break;
    const to: Knot = next
      ? { ...middle(point, next), r: halfWidth(point, next) }
      : { x: point.x, y: point.y, r: halfWidth(before, point) };
    const bend = Math.hypot(from.x - 2 * point.x + to.x, from.y - 2 * point.y + to.y) / 4;
    // The outer edge of a wide line is longer than its centre line, so it may need more steps.
    const outerSteps = turnAt(from, point, to) * Math.sqrt(Math.max(from.r, to.r) / (8 * tolerance));
    const steps = next
      ? within({ least: 1, most: mostSteps }, Math.ceil(Math.max(Math.sqrt(bend / tolerance), outerSteps)))
      : 1;
    for (let step = 1; step <= steps; step += 1) {
      const t = step / steps;
      const [a, b, c] = [(1 - t) ** 2, 2 * t * (1 - t), t ** 2];
      const knot = {
        x: a * from.x + b * point.x + c * to.x,
        y: a * from.y + b * point.y + c * to.y,
        r: from.r + (to.r - from.r) * t,
      };
      const last = knots.at(-1);
      if (!last || knot.x !== last.x || knot.y !== last.y) knots.push(knot);
    }
    from = to;
  }
  return knots;
}

/** The section from one knot to the next: its direction, its length, and whether the width changes much. */
function wayTo(knot: Knot, next: Knot | undefined) {
  if (!next) return undefined;
  const length = Math.hypot(next.x - knot.x, next.y - knot.y);
  const swells = Math.abs(next.r - knot.r) > length * steepest;
  return { dx: (next.x - knot.x) / length, dy: (next.y - knot.y) / length, length, swells };
}

/**
 * The outline of a line with variable width. It consists of bands along the line, and discs at its ends and sharp
 * turns. All of them have the same winding direction, so they are filled as one shape without seams or darker overlaps.
 */
function outline(knots: readonly Knot[]): Path2D {
  const path = new Path2D();
  const disc = ({ x, y, r }: Knot) => {
    path.moveTo(x + r, y);
    path.arc(x, y, r, 0, 2 * Math.PI);
  };
  let left: Place[] = [];
  let right: Place[] = [];
  const edge = ({ x, y, r }: Knot, dx: number, dy: number) => {
    left.push({ x: x + dy * r, y: y - dx * r });
    right.push({ x: x - dy * r, y: y + dx * r });
  };
  const endBand = () => {
    const [start, ...others] = [...left, ...right.reverse()];
    if (start) path.moveTo(start.x, start.y);
    for (const place of others) path.lineTo(place.x, place.y);
    path.closePath();
    left = [];
    right = [];
  };

  let before: ReturnType<typeof wayTo>;
  knots.forEach((knot, index) => {
    const after = wayTo(knot, knots[index + 1]);
    if (before && after) {
      const cosine = before.dx * after.dx + before.dy * after.dy;
      // Beyond this, the inner edge of a band would run backwards.
      const innerLoss = knot.r * Math.sqrt(Math.max(0, 1 - cosine) / (1 + cosine));
      const isEven = innerLoss < Math.min(before.length, after.length) && !before.swells && !after.swells;
      if (cosine > sharpTurn && isEven) {
        const [dx, dy] = [before.dx + after.dx, before.dy + after.dy];
        const size = Math.hypot(dx, dy);
        edge(knot, dx / size, dy / size);
      } else {
        edge(knot, before.dx, before.dy);
        endBand();
        disc(knot);
        edge(knot, after.dx, after.dy);
      }
    } else {
      disc(knot);
      const only = before ?? after;
      if (only) edge(knot, only.dx, only.dy);
    }
    before = after;
  });
  if (left.length > 1) endBand();
  return path;
}

/** Computes the shape of a stroke from its points. */
export function strokeShape(stroke: SketchStroke, points: readonly SketchPoint[]): StrokeShape {
  const steady = steadied(points);
  if (stroke.t === 'hl' || stroke.t === 'marker') return { path: evenLine(steady), width: stroke.s };
  return { path: outline(knotsOf(stroke, steady)) };
}
