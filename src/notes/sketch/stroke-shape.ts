import type { SketchStroke } from '#plan/document/sketch-types.ts';
import { within } from '#plan/notes/sketch/limits.ts';
import type { Place } from '#plan/notes/sketch/paths.ts';
import type { SketchPoint } from '#plan/notes/sketch/points.ts';

/** What a stroke looks like, without its colour: an outline to be filled, or a line of one width. */
export interface StrokeShape {
  path: Path2D;
  /** The width of a line; an outline has none. */
  width?: number;
}

const thinnest = 0.5;
// How far an outline may be off the true curve: less than can be seen at the closest view.
const tolerance = 0.03;
const mostSteps = 24;
// From here on a line swells so quickly that its rounding shows at the sides.
const steepest = 0.2;
const sharpTurn = Math.cos(Math.PI / 9);

/** How wide a stroke is where it was pressed this hard, from 0 to 100. */
export function strokeWidthAt({ t, s }: Pick<SketchStroke, 't' | 's'>, pressure: number): number {
  if (t === 'hl' || t === 'marker') return s;
  return t === 'pencil' ? s * (0.45 + (0.4 * pressure) / 100) : s * (0.3 + (0.7 * pressure) / 100);
}

/** How much of its width a fountain pen shows in a direction: its nib is held at 45°. */
export function fountainNibFactor(dx: number, dy: number): number {
  return 0.25 + 0.75 * Math.abs(Math.sin(Math.atan2(dy, dx) - Math.PI / 4));
}

const middle = (a: Place, b: Place): Place => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });

/** A line of one width through the points, rounded between them. */
function evenLine(points: readonly SketchPoint[]): Path2D {
  const path = new Path2D();
  points.forEach((point, index) => {
    const next = points[index + 1];
    if (index === 0) path.moveTo(point.x, point.y);
    else if (next) path.quadraticCurveTo(point.x, point.y, (point.x + next.x) / 2, (point.y + next.y) / 2);
    else path.lineTo(point.x, point.y);
  });
  // A line without any length would not show.
  const [dot] = points;
  if (points.length === 1 && dot) path.lineTo(dot.x + 0.01, dot.y);
  return path;
}

/** By how much the way turns at a point, from 0 to π. */
function turnAt(before: Place, point: Place, next: Place): number {
  const [ax, ay] = [point.x - before.x, point.y - before.y];
  const [bx, by] = [next.x - point.x, next.y - point.y];
  return Math.abs(Math.atan2(ax * by - ay * bx, ax * bx + ay * by));
}

/** Storing a point has moved it by this much at most, in each direction. */
const rounding = 0.5;
const smoothings = 20;

/** The roundest curve of numbers that would be stored as these. */
function roundest(stored: readonly number[]): number[] {
  const curve = [...stored];
  const at = (index: number) => curve[index] ?? 0;
  for (let time = 0; time < smoothings; time += 1) {
    for (let index = 2; index < curve.length - 2; index += 1) {
      // Where a curve through the points around it would have this one.
      const wanted = (4 * (at(index - 1) + at(index + 1)) - at(index - 2) - at(index + 2)) / 6;
      const kept = stored[index] ?? 0;
      curve[index] = Math.min(kept + rounding, Math.max(kept - rounding, wanted));
    }
  }
  return curve;
}

/** The points without the tremble that a close look would show: they are stored as whole numbers. */
function steadied(points: readonly SketchPoint[]): SketchPoint[] {
  const xs = roundest(points.map(({ x }) => x));
  const ys = roundest(points.map(({ y }) => y));
  return points.map(({ x, y, pressure }, index) => ({ x: xs[index] ?? x, y: ys[index] ?? y, pressure }));
}

/** A place on the middle of a line, and half its width there. */
interface Knot extends Place {
  r: number;
}

/** The middle of a line whose width follows the hand, in steps too short to be seen. */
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
    // The outer edge of a wide line is longer than its middle.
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

/** The way from one knot to the next: its direction, its length, and whether the line swells much on it. */
function wayTo(knot: Knot, next: Knot | undefined) {
  if (!next) return undefined;
  const length = Math.hypot(next.x - knot.x, next.y - knot.y);
  const swells = Math.abs(next.r - knot.r) > length * steepest;
  return { dx: (next.x - knot.x) / length, dy: (next.y - knot.y) / length, length, swells };
}

/**
 * The outline of a line whose width changes: bands along it, and a disc at each end and each sharp turn. All of them
 * go around the same way, so that they fill as one, without seams or darker places where they overlap.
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
      // Past this, the inner edge of a band would run backwards.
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

/** Works out what a stroke looks like along its points. */
export function strokeShape(stroke: SketchStroke, points: readonly SketchPoint[]): StrokeShape {
  const steady = steadied(points);
  if (stroke.t === 'hl' || stroke.t === 'marker') return { path: evenLine(steady), width: stroke.s };
  return { path: outline(knotsOf(stroke, steady)) };
}
