import type { Sketch, SketchStroke } from '#plan/document/sketch-types.ts';

/** Where a pen was, in units of the sketch, and how hard it was pressed, from 0 to 100. */
export interface SketchPoint {
  x: number;
  y: number;
  pressure: number;
}

// Rounds halves up, and turns -0 into 0.
const whole = (value: number) => Math.round(value) + 0;

/** Writes points as text: three whole numbers for each, as differences from the point before. */
export function encodeSketchPoints(points: readonly SketchPoint[]): string {
  let [x, y, pressure] = [0, 0, 0];
  const differences: number[] = [];
  for (const point of points) {
    const [nextX, nextY] = [whole(point.x), whole(point.y)];
    const nextPressure = Math.min(100, Math.max(0, whole(point.pressure)));
    differences.push(nextX - x, nextY - y, nextPressure - pressure);
    [x, y, pressure] = [nextX, nextY, nextPressure];
  }
  return differences.join(',');
}

/** Reads points from text, up to the first that is not valid. */
export function decodeSketchPoints(text: string | undefined): SketchPoint[] {
  if (!text) return [];
  const fields = text.split(',');
  const points: SketchPoint[] = [];
  let [x, y, pressure] = [0, 0, 0];
  for (let field = 0; field + 2 < fields.length; field += 3) {
    x += Number(fields[field]);
    y += Number(fields[field + 1]);
    pressure += Number(fields[field + 2]);
    if (!Number.isFinite(x + y + pressure)) break;
    points.push({ x, y, pressure });
  }
  return points;
}

/** How many points a stroke has, counted without decoding them. */
export function strokePointCount({ p }: Pick<SketchStroke, 'p'>): number {
  if (!p) return 0;
  let fields = 1;
  for (let at = p.indexOf(','); at >= 0; at = p.indexOf(',', at + 1)) fields += 1;
  return Math.floor(fields / 3);
}

/** How many points the strokes of a sketch have together. */
export function sketchPointCount({ strokes }: Pick<Sketch, 'strokes'>): number {
  return strokes.reduce((count, stroke) => count + strokePointCount(stroke), 0);
}
