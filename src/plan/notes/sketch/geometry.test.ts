/*
 * Checks the geometry behind drawing on a sketch: recognizing a held shape, erasing parts of
 * strokes, and picking, measuring and transforming with the lasso. Strokes store their points
 * encoded, so the tests decode them before comparing coordinates. The expected numbers for the
 * eraser and the lasso include half the stroke width, which is 2 for the default stroke of
 * makeStroke.
 */
import { describe, expect, test } from 'vitest';
import { makeSketch, makeStroke } from '#kit/sketches.ts';
import { eraseFromStroke } from './erasing.ts';
import { lassoOutline, lassoPick, selectionBounds, transformStroke } from './lasso.ts';
import { decodeSketchPoints, type SketchPoint, strokePointCount } from './points.ts';
import { recognizeShape } from './shapes.ts';

/** A line drawn by hand through some corners, with a point every few units. */
function drawn(...corners: [x: number, y: number][]): SketchPoint[] {
  return corners.flatMap(([x, y], index) => {
    const [toX, toY] = corners[index + 1] ?? [x, y];
    // Each side gives ten points and leaves out its end, which the next side supplies as its
    // start. The last corner has no side after it and adds just itself.
    const steps = index + 1 < corners.length ? 10 : 1;
    return Array.from({ length: steps }, (_, step) => ({
      x: x + ((toX - x) * step) / steps,
      y: y + ((toY - y) * step) / steps,
      pressure: 30,
    }));
  });
}

/**
 * Forty points on an ellipse around (200, 200), starting at its rightmost point. The start is not
 * repeated at the end, so a small gap stays open.
 */
const loop = (width: number, height: number) =>
  Array.from({ length: 40 }, (_, index) => ({
    x: 200 + (width / 2) * Math.cos((index / 40) * 2 * Math.PI),
    y: 200 + (height / 2) * Math.sin((index / 40) * 2 * Math.PI),
    pressure: 30,
  }));

describe('a shape that is held', () => {
  test.each([
    ['a line with a small bulge', drawn([0, 0], [50, 5], [100, 0]), 'line'],
    ['a line with a larger bulge', drawn([0, 0], [50, 7], [100, 0]), undefined],
    ['something tiny', drawn([0, 0], [10, 0], [10, 10], [0, 0]), undefined],
    ['three corners', drawn([0, 0], [100, 0], [50, 90], [2, 3]), 'triangle'],
    ['four corners, a little tilted', drawn([5, 0], [105, 8], [98, 104], [0, 97], [6, 4]), 'rectangle'],
    ['three corners, closed to the very point', drawn([0, 0], [100, 0], [50, 90], [0, 0]), 'circle'],
    ['a loop about as high as wide', loop(100, 90), 'circle'],
    ['a flat loop', loop(100, 70), 'ellipse'],
  ])('%s', (_, points, shape) => expect(recognizeShape(points)?.shape).toBe(shape));

  test('a rectangle always stands upright, and a circle is as wide as the loop on average', () => {
    const { shape, pts } = recognizeShape(drawn([10, 10], [90, 70], [60, 110], [-20, 50], [8, 12])) ?? {};
    expect(shape).toBe('rectangle');
    // The tilted corners are replaced by the box around them, x from -20 to 90 and y from 10 to
    // 110. The fifth point repeats the first to close the outline.
    expect(pts?.map(({ x, y }) => [x, y])).toEqual([
      [-20, 10],
      [90, 10],
      [90, 110],
      [-20, 110],
      [-20, 10],
    ]);
    // The width of 100 and the height of 90 average 95, so the radius is 47.5 and the first point
    // lies that far right of the centre.
    expect(recognizeShape(loop(100, 90))?.pts[0]?.x).toBeCloseTo(200 + 47.5, 0);
  });
});

describe('the eraser', () => {
  const line = makeStroke([
    [0, 0],
    [100, 0],
  ]);
  const pieces = (stroke: typeof line, x: number) => eraseFromStroke(stroke, x, 0, 10)?.length;

  test('cuts a stroke through, trims its end, or leaves it alone', () => {
    // The eraser reaches its radius of 10 plus 2 for half the stroke width. At 50 that leaves a
    // piece on either side, at 0 only the far one, and 130 is 30 away from the end, which gives
    // undefined for a stroke that was not touched.
    expect([pieces(line, 50), pieces(line, 0), pieces(line, 130)]).toEqual([2, 1, undefined]);
    const [left] = eraseFromStroke(line, 50, 0, 10) ?? [];
    expect(decodeSketchPoints(left?.p).at(-1)?.x).toBeLessThan(50 - 12 + 1);
  });

  test('leaves a single dot of a pen line, but not of a pencil line', () => {
    const short = makeStroke([
      [0, 0],
      [13, 0],
    ]);
    // A stroke that is erased completely gives an empty list, not undefined, so callers can tell
    // it from a miss.
    expect(pieces(makeStroke([[0, 0]]), 0)).toBe(0);
    // The reach is 10.5 + 2 = 12.5, so only the end at 13 is left. A pen piece may be a single
    // point, while other tools need two.
    expect(eraseFromStroke(short, 0, 0, 10.5)?.map(strokePointCount)).toEqual([1]);
    expect(eraseFromStroke({ ...short, t: 'pencil' }, 0, 0, 10.5)).toEqual([]);
  });
});

describe('the lasso', () => {
  const sketch = makeSketch({
    strokes: [
      makeStroke([
        [10, 10],
        [90, 10],
      ]),
      makeStroke([
        [10, 10],
        [200, 10],
        [210, 10],
      ]),
    ],
    imgs: [{ id: 'i', imageId: 'im', x: 40, y: 40, w: 100, h: 20 }],
    texts: [{ id: 't', x: 20, y: 20, size: 20, c: '#000000', v: 'Hi' }],
  });
  const around = (side: number) => lassoOutline('square', { x: 0, y: 0 }, [{ x: side, y: side }]);

  test('picks strokes with half of their points inside, and everything else by its middle', () => {
    expect(lassoPick(sketch, around(100))).toEqual({ strokes: [0], imgs: ['i'], texts: ['t'] });
    // Exactly half is enough: one of the two points of the first stroke lies inside. The middle of
    // the image is (90, 50), so it drops out, while the text has its middle near (31, 33).
    expect(lassoPick(sketch, around(50))).toEqual({ strokes: [0], imgs: [], texts: ['t'] });
    expect(lassoPick(sketch, lassoOutline('free', { x: 0, y: 0 }, [{ x: 9, y: 9 }])).strokes).toEqual([]);
    expect(lassoPick(sketch, around(0))).toEqual({ strokes: [], imgs: [], texts: [] });
  });

  test('knows the box around what it picked, with the width of the lines', () => {
    const box = selectionBounds(sketch, { strokes: [0, 7], imgs: ['i'], texts: [] });
    // The stroke covers 8 to 92 across with its width, and the image ends at (140, 60), hence 140
    // - 8 = 132 and 60 - 8 = 52. Index 7 matches no stroke and is passed over.
    expect(box).toEqual({ x: 8, y: 8, w: 132, h: 52 });
    expect(selectionBounds(sketch, { strokes: [7], imgs: [], texts: ['gone'] })).toBeUndefined();
  });

  test('moves and sizes strokes, their width within its limits', () => {
    const stroke = makeStroke(
      [
        [10, 10],
        [20, 30],
      ],
      { s: 60 },
    );
    // Points are scaled around (10, 10) and then moved by 5: 20 becomes 10 + 10 × 2 + 5 = 35. The
    // width would be 120 but stops at 80.
    const moved = transformStroke(stroke, 5, 0, 2, 10, 10);
    expect([moved.s, decodeSketchPoints(moved.p).map(({ x, y }) => [x, y])]).toEqual([
      80,
      [
        [15, 10],
        [35, 50],
      ],
    ]);
    // Here 60 × 0.01 would be 0.6, so the lower limit of 1 applies.
    expect(transformStroke(stroke, 0, 0, 0.01).s).toBe(1);
  });
});
