/*
 * Checks the arithmetic of column widths on small rows made by `rowOf`: which spans a named share
 * leads to, which shares are offered, what applying one does to the row, and how dragging the line
 * between two columns splits them.
 */
import { expect, test } from 'vitest';
import type { DashboardRow } from '#plan/document/layout-types.ts';
import {
  applyColumnWidth,
  offeredWidths,
  resplitSpans,
  solveColumnSpans,
  widthLabel,
} from './column-widths.ts';

/** A row of columns with a block each; 0 stands for an empty column. */
function rowOf(...spans: number[]): DashboardRow {
  // An empty column still gets span 1, so only its missing blocks keep it out of the sums.
  return {
    id: 'row',
    height: 0,
    columns: spans.map((span, index) => ({
      id: `c${index}`,
      span: span || 1,
      blocks: span ? [{ id: `b${index}`, kind: 'text', config: {} }] : [],
    })),
  };
}

// For 3, 2, 1 with the middle at 1/4, the first keeps its half, and the shares 12, 6, 6 reduce to
// 2, 1, 1. With the last at 1/4, the spans would be 9, 6, 5, and 9 is over the limit of 8, so
// there is no result.
test.each([
  { from: [1, 1], column: 0, to: '3/4', spans: [3, 1] },
  { from: [1, 1], column: 0, to: '1/3', spans: [1, 2] },
  // The other columns become equally wide if that width has a name, else they keep their proportions.
  { from: [1, 1, 1], column: 0, to: '1/2', spans: [2, 1, 1] },
  { from: [1, 1, 1], column: 0, to: '1/4', spans: [2, 3, 3] },
  // Columns whose width has a name keep it, and the others give way.
  { from: [3, 2, 1], column: 1, to: '1/4', spans: [2, 1, 1] },
  { from: [3, 2, 1], column: 1, to: '2/3', spans: [3, 8, 1] },
  { from: [3, 2, 1], column: 2, to: '1/4', spans: undefined },
  { from: [1, 1], column: 0, to: '1/5', spans: undefined },
  { from: [1], column: 0, to: '1/2', spans: undefined },
  { from: [1, 1, 0], column: 2, to: '1/2', spans: undefined },
])('columns of $from: column $column at $to makes them $spans', ({ from, column, to, spans }) => {
  expect(solveColumnSpans(rowOf(...from), column, to)).toEqual(spans);
});

// Five equal columns are not offered 3/4, because that takes spans of 12, 1, 1, 1, 1.
test.each([
  { spans: [1, 1], column: 0, label: '1/2', offered: ['3/4', '2/3', '1/2', '1/3', '1/4'] },
  { spans: [3, 2, 1], column: 2, label: 'custom', offered: ['1/2', '1/3'] },
  { spans: [1, 1, 1, 1, 1], column: 0, label: 'custom', offered: ['2/3', '1/2', '1/3', '1/4'] },
  { spans: [2, 0], column: 0, label: 'full', offered: [] },
])('column $column of $spans is called $label', ({ spans, column, label, offered }) => {
  const row = rowOf(...spans);
  expect(widthLabel(row, column)).toBe(label);
  expect(offeredWidths(row, column)).toEqual(offered);
});

test('a chosen width drops empty columns and is kept as a choice', () => {
  const row = rowOf(1, 0, 1);
  expect(applyColumnWidth(row, 2, '3/4')).toBe(true);
  expect(row.columns).toMatchObject([
    { id: 'c0', span: 1, sized: true },
    { id: 'c2', span: 3, sized: true },
  ]);
  const before = structuredClone(row);
  expect(applyColumnWidth(row, 0, 'full')).toBe(false);
  expect(row).toEqual(before);
});

// For 1, 1 at 0.3, the spans are first scaled to 6, 6; the left one gets 3.6 of 12, rounded to 4,
// and 4, 8 reduces to 1, 2.
test.each([
  { spans: [1, 1], ratio: 0.3, split: [1, 2] },
  { spans: [1, 1, 1], ratio: 0.5, split: [1, 1, 1] },
  { spans: [1, 1, 1], ratio: 0.12, split: [1, 7, 4] },
  { spans: [8, 8], ratio: 0.88, split: [7, 1] },
  { spans: [0, 1], ratio: 0.25, split: [1, 3] },
])('dragging $spans to $ratio gives $split', ({ spans, ratio, split }) => {
  expect(resplitSpans(spans, 0, ratio)).toEqual(split);
});
