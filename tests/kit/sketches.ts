import type { Sketch, SketchStroke } from '#plan/document/sketch-types.ts';
import { encodeSketchPoints } from '#plan/notes/sketch/points.ts';

/** A black stroke through the given places, as if drawn with the mouse. */
export function makeStroke(
  places: readonly [x: number, y: number][],
  fields: Partial<SketchStroke> = {},
): SketchStroke {
  const p = encodeSketchPoints(places.map(([x, y]) => ({ x, y, pressure: 55 })));
  return { t: 'pen', c: '#1f2328', s: 4, p, ...fields };
}

/** A sketch of one empty portrait page. */
export function makeSketch(fields: Partial<Sketch> = {}): Sketch {
  const page = { w: 1200, h: 1600, o: 'p', pw: 1200, ph: 1600 } as const;
  return { id: 'sk-1', updatedAt: '2024-01-01T09:00:00.000Z', strokes: [], ...page, ...fields };
}
