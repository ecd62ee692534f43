import { type Box, boxAround } from './bounds.ts';
import { distance, lineDistance, type Place, segmentDistance } from './paths.ts';
import type { SketchPoint } from './points.ts';

/** A clean shape that replaces what was drawn by hand. */
export interface RecognizedShape {
  shape: 'line' | 'triangle' | 'rectangle' | 'circle' | 'ellipse';
  pts: SketchPoint[];
}

/** The pressure of recognized shapes, and of lines from pointers that don't report any. */
export const usualPressure = 55;

const leastDiagonal = 20;
const leastTilt = 10;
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

const boxOf = (places: readonly Place[]): Box | undefined =>
  boxAround(places.map(({ x, y }) => ({ x, y, w: 0, h: 0 })));

/** The places after turning them around the origin by an angle in degrees. */
function turned(places: readonly Place[], degrees: number): Place[] {
  const angle = (degrees / 180) * Math.PI;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  return places.map(({ x, y }) => ({ x: x * cos - y * sin, y: x * sin + y * cos }));
}

/** By how many degrees the smallest box around the places is tilted. What is almost upright is meant to be upright. */
function tiltOf(places: readonly Place[]): number {
  let [tilt, least] = [0, Number.POSITIVE_INFINITY];
  for (let degrees = -45; degrees < 45; degrees += 1) {
    const { w = 0, h = 0 } = boxOf(turned(places, -degrees)) ?? {};
    if (w * h < least) [tilt, least] = [degrees, w * h];
  }
  return Math.abs(tilt) < leastTilt ? 0 : tilt;
}

/** The largest triangle between the places, as a closed line. */
function triangleIn([first, ...places]: readonly [Place, ...Place[]]): Place[] {
  const farthest = (from: Place, away: (place: Place) => number) =>
    places.reduce((far, place) => (away(place) > away(far) ? place : far), from);
  const a = farthest(first, (place) => distance(place, first));
  const b = farthest(a, (place) => distance(place, a));
  const c = farthest(a, (place) => lineDistance(place, a, b));
  return [a, b, c, a];
}

/** How far the places are from a line on average. */
function distanceFrom(line: readonly Place[], places: readonly Place[]): number {
  const away = ({ x, y }: Place) =>
    Math.min(...line.slice(1).map((to, index) => segmentDistance(x, y, line[index] ?? to, to)));
  return places.reduce((sum, place) => sum + away(place), 0) / places.length;
}

/** The line, triangle, rectangle, circle or ellipse that somebody meant to draw, or nothing. */
export function recognizeShape(points: readonly SketchPoint[]): RecognizedShape | undefined {
  const [first, ...others] = points;
  const last = points.at(-1);
  const upright = boxOf(points);
  if (points.length < 4 || !first || !last || !upright) return undefined;
  const diagonal = Math.hypot(upright.w, upright.h);
  if (diagonal < leastDiagonal) return undefined;

  const length = points.reduce((sum, point, index) => sum + distance(points[index - 1] ?? point, point), 0);
  const chord = distance(first, last);
  const bulge = Math.max(...points.map((point) => lineDistance(point, first, last)));
  if (chord > 0.85 * length && bulge < Math.max(6, 0.06 * chord)) {
    return { shape: 'line', pts: inked([first, last]) };
  }
  const isOpen = chord > 0.22 * diagonal;
  if (isOpen) return undefined;

  const tilt = tiltOf(points);
  const { x, y, w, h } = boxOf(turned(points, -tilt)) ?? upright;
  const corner = { x, y };
  const rectangle = [corner, { x: x + w, y }, { x: x + w, y: y + h }, { x, y: y + h }, corner];
  const centre = { x: x + w / 2, y: y + h / 2 };
  const isRound = Math.abs(w - h) < 0.18 * Math.max(w, h);
  const [rx, ry] = isRound ? [(w + h) / 4, (w + h) / 4] : [w / 2, h / 2];
  const shapes = [
    { shape: 'triangle', line: triangleIn([first, ...others]) },
    { shape: 'rectangle', line: turned(rectangle, tilt) },
    { shape: isRound ? 'circle' : 'ellipse', line: turned(ellipsePlaces(centre, rx, ry, arcs, true), tilt) },
  ] as const;
  const [nearest] = shapes
    .map((each) => ({ ...each, away: distanceFrom(each.line, points) }))
    .sort((one, other) => one.away - other.away);
  return nearest && { shape: nearest.shape, pts: inked(nearest.line) };
}
