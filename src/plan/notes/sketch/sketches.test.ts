/*
 * Checks how sketches are stored and read back: points as text of differences, whole sketches
 * through `normalizeSketch`, and lists of them through the functions that replace, insert and
 * remove by id. Reading mends or drops bad parts, while writing passes over entries that can't be
 * read.
 */
import { expect, test } from 'vitest';
import { makeSketch, makeStroke } from '#kit/sketches.ts';
import { decodeSketchPoints, encodeSketchPoints, sketchPointCount } from './points.ts';
import { normalizeSketch, sketchesOf, withoutSketch, withSketch } from './sketches.ts';

const picture = { id: 'ski-1', imageId: 'im-1', x: 1.4, y: -5, w: 300, h: 200 };
const text = { id: 'skt-1', x: 0, y: 0, size: 40, c: '#DC2626', v: 'Plan' };

test('Points come back as whole numbers, up to the first that cannot be read', () => {
  // The second point is whole already, so it comes back unchanged, while the first comes back
  // rounded.
  const [first, second] = [
    { x: 10.4, y: 20.6, pressure: 55 },
    { x: 12, y: 18, pressure: 60 },
  ];
  // The second triple holds differences from the rounded first point: 12 - 10, 18 - 21 and 60 -
  // 55.
  expect(encodeSketchPoints([first, second])).toBe('10,21,55,2,-3,5');
  // Halves round up, so 0.5 gives 1 and -0.5 gives 0; pressure is capped at 100.
  expect(encodeSketchPoints([{ x: 0.5, y: -0.5, pressure: 101 }])).toBe('1,0,100');
  expect(decodeSketchPoints('10,21,55,2,-3,5')).toEqual([{ x: 10, y: 21, pressure: 55 }, second]);
  // A lone minus sign becomes NaN, which ends the reading there.
  expect(decodeSketchPoints('5,5,50,-,1,1')).toEqual([{ x: 5, y: 5, pressure: 50 }]);
  // The incomplete triple at the end is ignored.
  expect(decodeSketchPoints('1,2,3,4,5')).toHaveLength(1);
  expect(decodeSketchPoints('')).toEqual([]);
  expect(
    sketchPointCount({
      strokes: [
        makeStroke([
          [1, 1],
          [2, 2],
        ]),
        makeStroke([]),
      ],
    }),
  ).toBe(2);
});

test('A stored sketch is read as it was written', () => {
  // The values are ones that reading keeps as they are: a size of 2.5 is within limits and isn't
  // rounded, but a picture's `x` would be, hence 1 in place of 1.4.
  const sketch = makeSketch({
    strokes: [makeStroke([[1, 1]], { s: 2.5, c: '#ABCDEF' })],
    dir: 'right',
    imgs: [{ ...picture, x: 1, front: true }],
    texts: [text],
    bg: 'dots',
    paper: 'dark',
  });
  expect(normalizeSketch(JSON.parse(JSON.stringify(sketch)))).toEqual(sketch);
});

test.each([
  ['no sketch', 'text'],
  ['no id', { w: 1200, h: 1600 }],
  ['a side that is too short', makeSketch({ w: 99 })],
  ['a side that is too long', makeSketch({ h: 40_001 })],
])('%s is not read', (_, stored) => expect(normalizeSketch(stored)).toBeUndefined());

test('What is broken in a sketch is left out or mended, and the rest stays', () => {
  // Size 0 counts as missing and becomes 4, while 200 and -3 are brought to the limits 80 and 1. A
  // missing `ph` also drops `pw`, as the two are only kept together.
  const stored = {
    ...makeSketch(),
    w: '1200',
    ph: undefined,
    strokes: [
      ...[
        { p: '1,2,3', s: 0 },
        { p: '1,2,3', s: 200, t: 'brush' },
        { p: '1,2,3', s: -3, c: 'red' },
      ],
      ...[{ p: '1,x,3' }, null, { p: 5 }],
    ],
    imgs: [{ ...picture, w: 3 }, { ...picture, imageId: '../x' }, ...Array(13).fill(picture)],
    texts: [{ ...text, v: '  ' }, { ...text, size: 500, v: 'x'.repeat(2500) }, ...Array(61).fill(text)],
    bg: 'blank',
    dir: 'up',
  };
  const sketch = normalizeSketch(stored);
  expect(sketch).toMatchObject({ w: 1200 });
  for (const field of ['pw', 'ph', 'bg', 'dir']) expect(sketch).not.toHaveProperty(field);
  expect(sketch?.strokes.map(({ t, c, s }) => [t, c, s])).toEqual([
    ['pen', '#1f2328', 4],
    ['pen', '#1f2328', 80],
    ['pen', '#1f2328', 1],
  ]);
  expect(sketch?.imgs).toHaveLength(12);
  expect(sketch?.texts).toHaveLength(60);
  // The blank text is skipped without using up a place, so the oversized one comes first, with its
  // size and length cut down.
  expect(sketch?.texts?.[0]).toMatchObject({ size: 200, v: 'x'.repeat(2000) });
});

test('Writing one sketch leaves alone what cannot be read here', () => {
  // It has an id but no sides, so reading skips it, while writing matches by id alone and keeps
  // it.
  const foreign = { id: 'sk-new', layers: [] };
  const stored = [makeSketch({ id: 'a' }), foreign, makeSketch({ id: 'b' })];
  expect(sketchesOf({ sketches: stored }).map(({ id }) => id)).toEqual(['a', 'b']);
  const drawn = makeSketch({ id: 'b', paper: 'dark' });
  expect(withSketch(stored, drawn)).toEqual([stored[0], foreign, drawn]);
  // An unknown id is inserted at the given place, counted among the stored entries, unreadable
  // ones included.
  expect(withSketch(stored, makeSketch({ id: 'c' }), 1).map(({ id }) => id)).toEqual([
    'a',
    'c',
    'sk-new',
    'b',
  ]);
  expect(withoutSketch(stored, 'a')).toEqual([foreign, stored[2]]);
  // Removing the last one gives undefined, not an empty list.
  expect(withoutSketch([drawn], 'b')).toBeUndefined();
});
