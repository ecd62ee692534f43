/*
 * Exercises the moves of blocks and rows on small layouts written as text. `layoutOf` turns such
 * text into a fresh `Dashboard`, a move changes that in place, and `written` turns it back into
 * text for comparison. Ids follow from positions, so tests can name rows and columns directly:
 * "r2" is the third row, "c50" the first column of the sixth. Where a move must be refused, a
 * `structuredClone` taken beforehand shows that nothing was left changed, not even ids or heights,
 * which the text leaves out.
 */
import { expect, test } from 'vitest';
import type { Dashboard, DashboardRow } from '#plan/document/layout-types.ts';
import {
  addRowForNewBlock,
  type BlockStep,
  moveBlockBeside,
  moveBlockIntoRow,
  moveBlockToNewRow,
  neighbourOfStep,
  takeBlockOut,
} from './arrange-moves.ts';

/** A layout written as it looks: a text for each row, columns apart by "|", a letter for each block. */
function layoutOf(rows: readonly (string | [string, Partial<DashboardRow>])[], target?: string): Dashboard {
  return {
    id: 'view',
    name: 'View',
    order: 0,
    ...(target && { target }),
    rows: rows.map((row, index) => {
      // A row given as a pair brings fields of its own. They are spread last below, so they win
      // over the defaults: a height of 300 replaces the 0.
      const [text, fields] = typeof row === 'string' ? [row, {}] : row;
      return {
        id: `r${index}`,
        height: 0,
        columns: text.split('|').map((blocks, at) => ({
          id: `c${index}${at}`,
          span: 1,
          blocks: [...blocks.trim()].map((id) => ({ id, kind: 'text', config: {} })),
        })),
        ...fields,
      };
    }),
  };
}

/**
 * An empty column gives an empty text, so an empty row reads as ''. Ids of rows and columns,
 * hidden flags and parts are lost here.
 */
const written = ({ rows }: Dashboard) =>
  rows.map(({ columns }) => columns.map(({ blocks }) => blocks.map(({ id }) => id).join('')).join('|'));

/**
 * Six rows are as many as a page takes. Emptying "a" frees a row, while taking "g" out of "fg"
 * frees none, so only the first can then get a row of its own.
 */
const full = ['a', 'b', 'c', 'd', 'e', 'fg'];
const viewRows = [
  ['a', { part: 'header' }],
  ['b', { part: 'body' }],
  ['', { part: 'footer' }],
] as [string, Partial<DashboardRow>][];

test.each([
  ['above', 'a', 'c', ['b', 'ac|d']],
  ['below', 'a', 'c', ['b', 'ca|d']],
  ['left', 'a', 'c', ['b', 'a|c|d']],
  ['right', 'a', 'c', ['b', 'c|a|d']],
  ['right', 'c', 'a', ['a|c|b', 'd']],
] as const)('a block dropped %s of another stands there', (side, blockId, targetId, result) => {
  const layout = layoutOf(['a|b', 'c|d']);
  expect(moveBlockBeside(layout, blockId, targetId, side)).toBe(true);
  expect(written(layout)).toEqual(result);
});

// The row already has eight columns, so "right" falls back to the place below "b". The row of "i"
// is gone because it was emptied.
test('a block dropped beside one in a full row goes below it', () => {
  const layout = layoutOf(['a|b|c|d|e|f|g|h', 'i']);
  moveBlockBeside(layout, 'i', 'b', 'right');
  expect(written(layout)).toEqual(['a|bi|c|d|e|f|g|h']);
});

test('a block dropped on itself, or beside one that is gone, stays where it is', () => {
  const layout = layoutOf(['a|b']);
  const before = structuredClone(layout);
  expect(moveBlockBeside(layout, 'a', 'a', 'left')).toBe(false);
  expect(moveBlockBeside(layout, 'a', 'gone', 'left')).toBe(false);
  expect(moveBlockIntoRow(layout, 'a', 'gone')).toBe(false);
  expect(layout).toEqual(before);
});

test.each([
  { rows: ['ab', 'c'], block: 'b', before: 'r0', result: ['b', 'a', 'c'] },
  { rows: ['a', 'b', 'c'], block: 'a', before: 'r2', result: ['b', 'a', 'c'] },
  { rows: ['a', 'b', 'c'], block: 'a', before: undefined, result: ['b', 'c', 'a'] },
  // New rows never go above the head of the page or below its footer.
  { rows: [...viewRows, 'cd'], block: 'c', before: 'r0', result: ['a', 'c', 'b', '', 'd'] },
  { rows: viewRows, block: 'a', before: undefined, result: ['', 'b', 'a', ''] },
  // The row that is emptied makes room for the new one.
  { rows: full, block: 'a', before: 'r2', result: ['b', 'a', 'c', 'd', 'e', 'fg'] },
  { rows: full, block: 'g', before: 'r2', result: undefined },
])('block $block of $rows gets a row of its own: $result', ({ rows, block, before, result }) => {
  const layout = layoutOf(rows);
  const old = structuredClone(layout);
  expect(moveBlockToNewRow(layout, block, before)).toBe(result !== undefined);
  if (result) expect(written(layout)).toEqual(result);
  else expect(layout).toEqual(old);
});

// With "r1" the block is dropped before its own row. With "r2", once its row is out, the new index
// is 1, just where the row was. Both are refused, and the restored row keeps its title and height.
test.each(['r1', 'r2'])(
  'a block alone in its row keeps that row when it is dropped at its edge (%s)',
  (before) => {
    const layout = layoutOf(['a', ['b', { title: 'Morning', height: 300 }], 'c']);
    const old = structuredClone(layout);
    moveBlockToNewRow(layout, 'b', before);
    expect(layout).toEqual(old);
  },
);

test('taking out the last block of a row removes the row, unless the page needs it', () => {
  const layout = layoutOf(['a', 'b'], 'list:l-1');
  takeBlockOut(layout, 'b');
  expect(written(layout)).toEqual(['a']);
  takeBlockOut(layout, 'a');
  expect(written(layout)).toEqual(['']);
  expect(takeBlockOut(layout, 'a')).toBeUndefined();
});

test.each([
  { rows: ['a', 'b'], where: 'top', result: ['', 'a', 'b'] },
  { rows: viewRows, where: 'top', result: ['a', '', 'b', ''] },
  { rows: viewRows, where: 'bottom', result: ['a', 'b', '', ''] },
  { rows: full, where: 'top', result: full, column: 'c00' },
  { rows: full, where: 'bottom', result: full, column: 'c50' },
] as const)('a new block at the $where of $rows', ({ rows, where, result, ...given }) => {
  const layout = layoutOf([...rows]);
  const columnId = addRowForNewBlock(layout, where);
  expect(written(layout)).toEqual(result);
  // The id must belong to a column that is really in the layout, because the caller puts the block
  // there.
  const isThere = layout.rows.some(({ columns }) => columns.some(({ id }) => id === columnId));
  expect(isThere).toBe(true);
  if ('column' in given) expect(columnId).toBe(given.column);
});

test('a full page with only headers and hidden rows has no place for a new block', () => {
  const hidden: [string, Partial<DashboardRow>] = ['a', { hidden: true }];
  const layout = layoutOf([
    ['', { part: 'header' }],
    hidden,
    hidden,
    hidden,
    hidden,
    ['', { part: 'footer' }],
  ]);
  // All six rows are taken, so an existing one would have to do. Header and footer don't count as
  // body rows, and the other four are hidden.
  expect(addRowForNewBlock(layout, 'top')).toBeUndefined();
});

test('by single steps a block reaches every place', () => {
  const layout = layoutOf(['a|b', 'cd']);
  const step = (id: string, way: BlockStep) => {
    const to = neighbourOfStep(layout, id, way);
    if (to) moveBlockBeside(layout, id, to.targetId, to.side);
    return written(layout);
  };
  expect(step('a', 'up')).toEqual(['a|b', 'cd']);
  expect(step('a', 'left')).toEqual(['a|b', 'cd']);
  expect(step('a', 'right')).toEqual(['b|a', 'cd']);
  // The reading order is now b, a, c, d, so the next block is "c" and "a" lands below it, between
  // "c" and "d".
  expect(step('a', 'down')).toEqual(['b', 'cad']);
  // Here "a" shares its column, so it first leaves that for a new one on the right.
  expect(step('a', 'right')).toEqual(['b', 'cd|a']);
  expect(step('c', 'up')).toEqual(['cb', 'd|a']);
  expect(step('c', 'left')).toEqual(['c|b', 'd|a']);
});
