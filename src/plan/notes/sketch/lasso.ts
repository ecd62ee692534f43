import type { Sketch, SketchStroke } from '#plan/document/sketch-types.ts';
import { type Box, boxAround, strokeBounds, textBoxBounds } from './bounds.ts';
import { strokeSizes, within } from './limits.ts';
import type { Place } from './paths.ts';
import { decodeSketchPoints, encodeSketchPoints, type SketchPoint } from './points.ts';
import { ellipsePlaces } from './shapes.ts';

/** What a lasso has picked: strokes by their index in the sketch, the rest by id. */
export interface SketchSelection {
  strokes: readonly number[];
  imgs: readonly string[];
  texts: readonly string[];
}

/** The outline that a lasso draws. */
export type LassoShape = 'free' | 'circle' | 'square';

const circlePlaces = 48;

/** The outline of a lasso that began at a place and went along a path. */
export function lassoOutline(shape: LassoShape, start: Place, path: readonly Place[]): readonly Place[] {
  const last = path.at(-1) ?? start;
  if (shape === 'free') return path.length ? path : [start];
  if (shape === 'square') return [start, { x: last.x, y: start.y }, last, { x: start.x, y: last.y }];
  const centre = { x: (start.x + last.x) / 2, y: (start.y + last.y) / 2 };
  const [rx, ry] = [Math.abs(last.x - start.x) / 2, Math.abs(last.y - start.y) / 2];
  return ellipsePlaces(centre, rx, ry, circlePlaces, false);
}

/**
 * Whether a place is inside an outline: then a line from it to the right crosses the outline an odd number of times.
 */
export function pointInPolygon(x: number, y: number, outline: readonly Place[]): boolean {
  let isInside = false;
  let from = outline.at(-1);
  for (const to of outline) {
    if (from && to.y > y !== from.y > y) {
      const crossing = to.x + ((from.x - to.x) * (y - to.y)) / (from.y - to.y || 1e-9);
      if (x < crossing) isInside = !isInside;
    }
    from = to;
  }
  return isInside;
}

/**
 * What an outline picks from a sketch: strokes with at least half of their points inside, and other things with their
 * middle inside.
 */
export function lassoPick(
  { strokes, imgs = [], texts = [] }: Sketch,
  outline: readonly Place[],
  pointsOf: (stroke: SketchStroke) => readonly SketchPoint[] = ({ p }) => decodeSketchPoints(p),
): SketchSelection {
  if (outline.length < 3) return { strokes: [], imgs: [], texts: [] };
  const holds = ({ x, y }: Place) => pointInPolygon(x, y, outline);
  const holdsMiddle = ({ x, y, w, h }: Box) => holds({ x: x + w / 2, y: y + h / 2 });
  const holdsStroke = (stroke: SketchStroke) => {
    const points = pointsOf(stroke);
    return points.length > 0 && points.filter(holds).length * 2 >= points.length;
  };
  return {
    strokes: strokes.flatMap((stroke, index) => (holdsStroke(stroke) ? [index] : [])),
    imgs: imgs.filter(holdsMiddle).map(({ id }) => id),
    texts: texts.filter((text) => holdsMiddle(textBoxBounds(text))).map(({ id }) => id),
  };
}

/** The box around what is selected, or undefined if nothing of it exists any more. */
export function selectionBounds(sketch: Sketch, selection: SketchSelection): Box | undefined {
  const { strokes, imgs = [], texts = [] } = sketch;
  const boxes = [
    ...selection.strokes.map((index) => strokes[index] && strokeBounds(strokes[index])),
    ...imgs.filter(({ id }) => selection.imgs.includes(id)),
    ...texts.filter(({ id }) => selection.texts.includes(id)).map(textBoxBounds),
  ];
  return boxAround(boxes.filter((box) => box !== undefined));
}

/** The stroke, scaled from an origin and then moved. */
export function transformStroke(
  stroke: SketchStroke,
  dx: number,
  dy: number,
  factor = 1,
  originX = 0,
  originY = 0,
): SketchStroke {
  const points = decodeSketchPoints(stroke.p).map(({ x, y, pressure }) => ({
    x: originX + (x - originX) * factor + dx,
    y: originY + (y - originY) * factor + dy,
    pressure,
  }));
  return { ...stroke, s: within(strokeSizes, stroke.s * factor), p: encodeSketchPoints(points) };
}
