/*
 * Checks the page arithmetic of sketches: how lengths snap, grow and shrink by whole pages, and
 * when another shape or direction is refused. The `reaching` helper draws a one-point stroke, so a
 * case sets how far the ink goes apart from the stored width and height.
 */
import { expect, test } from 'vitest';
import { makeSketch, makeStroke } from '#kit/sketches.ts';
import type { Sketch } from '#plan/document/sketch-types.ts';
import {
  addSketchPage,
  changeSketchDirection,
  changeSketchOrientation,
  fillPageSize,
  growSketchToFit,
  sketchPageCount,
  sketchPageSize,
  snapSketchToPages,
  trimSketchPages,
} from './pages.ts';

const reaching = (x: number, y: number, fields: Partial<Sketch> = {}) =>
  makeSketch({ strokes: [makeStroke([[x, y]])], ...fields });
const landscape = { o: 'l', w: 1600, h: 1200, pw: 1600, ph: 1200 } as const;

test('A sketch from before pages had sizes opens on whole pages', () => {
  // Without these fields the shape follows from the sides: 900 is wider than 600, so landscape,
  // with a page height of 900 * 3 / 4 = 675.
  const { o: _, pw: __, ph: ___, ...old } = makeSketch({ w: 900, h: 600 });
  expect(sketchPageSize(old)).toEqual({ pw: 900, ph: 675 });
  expect(snapSketchToPages(old)).toMatchObject({ w: 900, h: 675, o: 'l', pw: 900, ph: 675 });
  // The excess is forgiven: 3.004 - 0.01 = 2.994, which rounds up to 3.
  expect(sketchPageCount(snapSketchToPages(makeSketch({ h: 1600 * 3.004 })))).toBe(3);
  expect(sketchPageCount(snapSketchToPages(makeSketch({ h: 800 })))).toBe(1);
});

test('Whoever draws near the end gets another page, ten at most, and the empty ones go when it is saved', () => {
  // Growth starts past 1600 - 0.2 * 1600 = 1280, so 1270 adds nothing and 1300 adds a page.
  expect(growSketchToFit(makeSketch(), 0, 1270)).toEqual({ w: 1200, h: 1600 });
  expect(growSketchToFit(makeSketch(), 0, 1300)).toEqual({ w: 1200, h: 3200 });
  expect(growSketchToFit(makeSketch({ dir: 'right' }), 1000, 0)).toEqual({ w: 2400, h: 1600 });
  const longest = makeSketch({ h: 16_000 });
  expect(growSketchToFit(longest, 0, 15_999)).toEqual({ w: 1200, h: 16_000 });
  expect(addSketchPage(longest)).toBeUndefined();
  expect(addSketchPage(makeSketch())).toMatchObject({ h: 3200 });
  expect(trimSketchPages(reaching(50, 1700, { h: 8000 }))).toMatchObject({ h: 3200 });
  expect(trimSketchPages(makeSketch({ h: 8000 }))).toMatchObject({ h: 1600 });
});

test('Pages take another shape or direction only when they hold all that is drawn', () => {
  expect(changeSketchOrientation(reaching(1400, 50, landscape), 'p')).toBeUndefined();
  expect(changeSketchOrientation(reaching(1100, 1300, landscape), 'p')).toMatchObject({
    o: 'p',
    w: 1200,
    h: 1600,
  });
  // Ink down to 1500 needs two landscape pages of 1200.
  expect(changeSketchOrientation(reaching(50, 1500), 'l')).toMatchObject({ o: 'l', w: 1600, h: 2400 });
  expect(changeSketchOrientation(makeSketch(), 'f')).toBeUndefined();
  const fill = fillPageSize(1000, 500);
  expect(fill).toEqual({ pw: 1600, ph: 800 });
  // The same shape again still takes the new size, unlike with `p` and `l`.
  expect(changeSketchOrientation(makeSketch({ o: 'f' }), 'f', fill)).toMatchObject({ w: 1600, h: 800 });

  // Sideways pages can't stack, so 1700 exceeds the single page height of 1600.
  expect(changeSketchDirection(reaching(50, 1700, { h: 3200 }), 'right')).toBeUndefined();
  const across = changeSketchDirection(reaching(50, 50, { h: 3200 }), 'right');
  expect(across).toMatchObject({ dir: 'right', w: 1200, h: 1600 });
  // Down is the default and is stored as no `dir` at all.
  expect(across && changeSketchDirection(across, 'down')).not.toHaveProperty('dir');
});
