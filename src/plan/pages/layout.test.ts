/*
 * Builds small layouts from strings such as "a b | c", runs the layout functions on them and
 * compares the result. Edits are checked in a table, where the changed layout is written back in
 * the same notation, so a case reads as a before and an after. The later tests cover row names,
 * blocks inside tabs, display choices, layout keys and the matching of blocks between layouts. Ids
 * made by the shared counter differ from run to run of a case, so expectations leave them out.
 */
import { describe, expect, test } from 'vitest';
import { makePlan } from '#kit/plans.ts';
import type { Block, Dashboard } from '#plan/document/layout-types.ts';
import { findTwinBlock } from './block-copies.ts';
import {
  bodyRowInsertIndex,
  insertLayoutRow,
  moveLayoutBlock,
  moveLayoutColumn,
  moveLayoutRow,
  removeLayoutBlock,
  removeLayoutColumn,
  removeLayoutRow,
  setLayoutRowHeight,
  singleColumnRows,
} from './layout-edits.ts';
import { dashboardsFor, layoutKeyFor, onSide } from './layout-keys.ts';
import {
  allLayoutBlocks,
  blockBoardRef,
  findLayoutBlock,
  isFoldedOn,
  type LayoutRows,
  layoutRowNames,
  locateBlock,
  rowOfPart,
  shownTitle,
  showsOn,
  tabsOfBlock,
} from './layout-model.ts';
import { newOwnView } from './own-views.ts';

/**
 * Fields given by a test replace the defaults, and the config is a new object for each block, so
 * changing one leaves the others alone.
 */
const block = (id: string, fields: Partial<Block> = {}): Block => ({
  id,
  kind: 'text',
  title: '',
  config: {},
  ...fields,
});

// A row is written as its columns, a column as the ids of its blocks: "a b | c". Its columns are called by their
// row and place: r1c2.
function layout(...rows: string[]): LayoutRows {
  // Splitting "a b | c" at the bar leaves spaces around the ids, and these become empty strings
  // that the filter drops. An empty row string therefore gives one column without blocks.
  return {
    rows: rows.map((row, index) => ({
      id: `r${index + 1}`,
      height: 0,
      columns: row.split('|').map((column, at) => ({
        id: `r${index + 1}c${at + 1}`,
        span: 1,
        blocks: column
          .split(' ')
          .filter(Boolean)
          .map((id) => block(id)),
      })),
    })),
  };
}

/**
 * Turns a layout back into the notation above, leaving out row and column ids. An empty column
 * becomes an empty string.
 */
const drawn = ({ rows }: LayoutRows) =>
  rows.map(({ columns }) => columns.map(({ blocks }) => blocks.map(({ id }) => id).join(' ')).join(' | '));

let made = 0;
const makeId = (prefix: string) => `${prefix}-${++made}`;

describe('edits of a layout', () => {
  // Each case holds a name, the rows before, the edit and the rows after. A target index counts
  // places before the moved thing is taken out: moving b to 3 in "a b c d" puts it before d and
  // gives "a c b d".
  test.each<[string, string[], (from: LayoutRows) => LayoutRows, string[]]>([
    ['the only row stays', ['a'], (l) => removeLayoutRow(l, 'r1'), ['a']],
    [
      'a removed row leaves its blocks above',
      ['a | b', 'c | d'],
      (l) => removeLayoutRow(l, 'r2'),
      ['a c d | b'],
    ],
    ['the first row leaves them below', ['a | b', 'c | d'], (l) => removeLayoutRow(l, 'r1'), ['c a b | d']],
    ['an only column stays', ['a'], (l) => removeLayoutColumn(l, 'r1c1'), ['a']],
    [
      'a removed column leaves its blocks left',
      ['a | b | c'],
      (l) => removeLayoutColumn(l, 'r1c3'),
      ['a | b c'],
    ],
    ['the first column leaves them right', ['a | b | c'], (l) => removeLayoutColumn(l, 'r1c1'), ['b a | c']],
    ['the last block leaves an only column', ['a'], (l) => removeLayoutBlock(l, 'a'), ['']],
    ['an emptied column goes beside others', ['a | b'], (l) => removeLayoutBlock(l, 'a'), ['b']],
    ['a row moves down by one', ['a', 'b', 'c'], (l) => moveLayoutRow(l, 'r1', 2), ['b', 'a', 'c']],
    ['a row moves up by one', ['a', 'b', 'c'], (l) => moveLayoutRow(l, 'r3', 1), ['a', 'c', 'b']],
    ['a block moves down its column', ['a b c d'], (l) => moveLayoutBlock(l, 'b', 'r1c1', 3), ['a c b d']],
    [
      'a block moves to another column',
      ['a b', 'c d'],
      (l) => moveLayoutBlock(l, 'a', 'r2c1', 1),
      ['b', 'c a d'],
    ],
    [
      'a place past the end is the end',
      ['a b', 'c'],
      (l) => moveLayoutBlock(l, 'a', 'r2c1', 9),
      ['b', 'c a'],
    ],
    ['a block goes to no unknown column', ['a b'], (l) => moveLayoutBlock(l, 'a', 'gone', 1), ['a b']],
    [
      'a column moves right by one',
      ['a | b | c'],
      (l) => moveLayoutColumn(l, 'r1c1', 'r1', 2),
      ['b | a | c'],
    ],
    [
      'a column moves to another row',
      ['a | b', 'c'],
      (l) => moveLayoutColumn(l, 'r1c1', 'r2', 0),
      ['b', 'a | c'],
    ],
    ['a row keeps its only column', ['a', 'b'], (l) => moveLayoutColumn(l, 'r1c1', 'r2', 0), ['a', 'b']],
    ['columns fold into one', ['a | b c', 'd'], singleColumnRows, ['a b c', 'd']],
    ['a row is added at the end', ['a', 'b'], (l) => insertLayoutRow(l, makeId), ['a', 'b', '']],
    ['a row is added between others', ['a', 'b'], (l) => insertLayoutRow(l, makeId, 1), ['a', '', 'b']],
  ])('%s', (_, before, edit, after) => {
    const from = layout(...before);
    const changed = edit(from);
    // Edits change the layout they are given and return that same object, even when they have
    // nothing to do. Each case builds its own layout, so no change reaches the next.
    expect(changed).toBe(from);
    expect(drawn(changed)).toEqual(after);
  });

  test('a row height is a whole number that is never negative', () => {
    const heights = [-5, 123.6, Number.NaN].map(
      (pixels) => setLayoutRowHeight(layout('a'), 'r1', pixels).rows[0]?.height,
    );
    // A negative height becomes 0, 123.6 is rounded to 124, and a value that is not a number
    // becomes 0 as well.
    expect(heights).toEqual([0, 124, 0]);
  });
});

describe('rows of a page', () => {
  const headers = layout('a', 'b', 'c', 'd');
  // The search returns the block itself, not a copy, so assigning to it changes the shared layout.
  // The empty object only satisfies the type checker if no block is found.
  for (const id of ['a', 'b']) Object.assign(findLayoutBlock(headers, id) ?? {}, { kind: 'header' });
  Object.assign(findLayoutBlock(headers, 'd') ?? {}, { kind: 'items', config: { slot: 'notes' } });

  test('on the page of an item each part but the body is there once', () => {
    // Rows a and b both look like titles, but the title is taken after a, so b becomes the first
    // body row and is fixed. Row c is then the second body row, and the notes slot makes d the
    // footer.
    expect(layoutRowNames(headers, true)).toEqual([
      { name: 'Title', fixed: true, part: 'title' },
      { name: 'Body', fixed: true, part: 'body' },
      { name: 'Body · 2', fixed: false, part: 'body' },
      { name: 'Footer', fixed: true, part: 'footer' },
    ]);
    expect(rowOfPart(headers, 'footer')?.id).toBe('r4');
    expect(rowOfPart(headers, 'header')).toBeUndefined();
  });

  test('on other pages rows are numbered unless they have a part', () => {
    const { rows } = newOwnView(makeId);
    // The three rows of a new view store their part and take its name. The added row stores none,
    // so it is named by its place: index 3 gives "Row 4".
    expect(layoutRowNames({ rows: [...rows, ...layout('a').rows] }, false)).toEqual([
      { name: 'Header', fixed: true, part: 'header' },
      { name: 'Body', fixed: false, part: 'body' },
      { name: 'Footer', fixed: true, part: 'footer' },
      { name: 'Row 4', fixed: false, part: 'body' },
    ]);
  });

  test('a new row goes after the last body row of an item page', () => {
    // The body rows have indexes 1 and 2, so the new row goes to 3. A lone footer gives 0, which
    // puts the row above it, while a lone title or a page of another kind gives -1.
    expect(bodyRowInsertIndex(headers, true)).toBe(3);
    expect(bodyRowInsertIndex({ rows: headers.rows.slice(3) }, true)).toBe(0);
    expect(bodyRowInsertIndex({ rows: headers.rows.slice(0, 1) }, true)).toBe(-1);
    expect(bodyRowInsertIndex(headers, false)).toBe(-1);
  });
});

test('blocks inside tabs are found, but have no place of their own', () => {
  const inner = block('inner', {
    kind: 'tabs',
    config: { tabs: [{ id: 't', name: '', block: block('deep') }] },
  });
  // The null entry and the one without an id are not tabs and are skipped. The second tab counts
  // as a tab, but adds no block.
  const tabs = [
    { id: 't1', name: 'One', block: inner },
    { id: 't2', name: 'Two', block: null },
    null,
    { name: 'x' },
  ];
  const page = layout('a b');
  page.rows[0]?.columns[0]?.blocks.splice(1, 0, block('tabs', { kind: 'tabs', config: { tabs } }));
  // Blocks inside tabs come right after the block that holds them, at any depth, and before the
  // next block of the column.
  expect(allLayoutBlocks(page).map(({ id }) => id)).toEqual(['a', 'tabs', 'inner', 'deep', 'b']);
  expect(findLayoutBlock(page, 'deep')?.id).toBe('deep');
  expect(locateBlock(page, 'deep')).toBeUndefined();
  expect(tabsOfBlock(block('x', { config: { tabs: 'none' } }))).toEqual([]);
});

test('what is shown, folded and titled depends on the screen and the choices', () => {
  // Without a choice a row or block shows on both screens, whereas without a fold choice it is
  // collapsed on neither.
  expect([showsOn({}, 'phone'), showsOn({ show: 'phone' }, 'phone')]).toEqual([true, true]);
  expect(showsOn({ show: 'phone' }, 'desktop')).toBe(false);
  expect(isFoldedOn({}, 'desktop')).toBe(false);
  expect([isFoldedOn({ fold: 'desktop' }, 'desktop'), isFoldedOn({ fold: 'desktop' }, 'phone')]).toEqual([
    true,
    false,
  ]);
  expect([
    shownTitle({ title: ' Work ' }),
    shownTitle({ title: 'Work', showTitle: false }),
    shownTitle({}),
  ]).toEqual(['Work', undefined, undefined]);
});

test('a block names its board by kind and id', () => {
  // Only the first colon separates kind from id, so an id may contain colons itself.
  expect(blockBoardRef(block('x', { config: { board: 'list:l-1:2' } }))).toEqual({
    kind: 'list',
    id: 'l-1:2',
  });
  expect(blockBoardRef(block('x', { config: { board: 'l-1' } }))).toBeUndefined();
  expect(blockBoardRef(block('x'))).toBeUndefined();
});

test('layouts belong to a page by their key, own views to none', () => {
  // An empty id counts as no id, and an id is ignored for a page that does not show one item.
  expect([layoutKeyFor('goal', 'g-1'), layoutKeyFor('goal', ''), layoutKeyFor('today', 'x')]).toEqual([
    'goal:g-1',
    'goal',
    'today',
  ]);
  const view = (id: string, order: number, target?: string): Dashboard => ({
    id,
    name: id,
    order,
    rows: [],
    ...(target && { target }),
  });
  // Views b and c share the order 1 and keep the sequence in which they are stored, since sorting
  // is stable.
  const plan = makePlan({
    dashboards: [view('b', 1), view('t', 0, 'today'), view('c', 1), view('a', 0)],
  });
  expect(dashboardsFor(plan, 'dashboard').map(({ id }) => id)).toEqual(['a', 'b', 'c']);
  expect(dashboardsFor(plan, 'today').map(({ id }) => id)).toEqual(['t']);
  expect(dashboardsFor(plan, 'week')).toEqual([]);
  expect([onSide({}, 'do'), onSide({}, 'plan'), onSide({ side: 'both' }, 'plan')]).toEqual([
    true,
    false,
    true,
  ]);
});

test('a block is found again in another layout by its copies or its contents', () => {
  const page = layout('a b c');
  const [a, b, c] = allLayoutBlocks(page);
  Object.assign(a ?? {}, { twin: 'first' });
  Object.assign(b ?? {}, { title: 'Alone' });
  expect(findTwinBlock(page, block('x', { twin: 'first' }))).toBe(a);
  expect(findTwinBlock(page, block('first'))).toBe(a);
  expect(findTwinBlock(page, block('x', { title: 'Alone' }))).toBe(b);
  // Block a has the same contents as c but carries a twin, and c is the one found. Once b loses
  // its title, b and c match equally well, and an unclear match gives nothing.
  expect(findTwinBlock(page, block('x'))).toBe(c);
  Object.assign(b ?? {}, { title: '' });
  expect(findTwinBlock(page, block('x'))).toBeUndefined();
});
