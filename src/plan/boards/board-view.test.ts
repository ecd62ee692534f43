import { describe, expect, test } from 'vitest';
import { makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import type { Lane } from '#plan/document/board-types.ts';
import {
  type BoardColumn,
  groupIntoColumns,
  orderColumns,
  sortColumnsByLabel,
  splitColumn,
} from './board-columns.ts';
import { ownOrderAfterDrop, sortBoardTasks } from './board-order.ts';
import { isDefaultBoardView, normalizeBoardView, splitOf, swimlaneGroupOf } from './board-view.ts';
import { groupings } from './column-groupings.ts';
import { moveInSequence } from './saved-order.ts';

const day = '2026-03-10';
const plan = makePlan({
  pillars: [makePillar('Work'), makePillar('Health')],
  lists: [makeList('Inbox'), makeList('Errands')],
});
const lane = (id: string, fields: Partial<Lane> = {}): Lane => ({ id, name: id, order: 0, ...fields });
const titles = (tasks: readonly { title: string }[]) => tasks.map((task) => task.title).join(' ');
const said = (columns: BoardColumn[]) =>
  columns.map(({ label, tasks }) => `${label}: ${titles(tasks)}`.trim());

const tasks = [
  makeTask('late', { order: 3, scheduledFor: '2026-03-01', estimateMin: 60, pillarId: 'p-work' }),
  makeTask('week', { order: 2, scheduledFor: '2026-03-17', scheduledStart: '12:00', impact: 'high' }),
  makeTask('far', { order: 1, scheduledFor: '2026-03-18', scheduledStart: '16:59', tags: ['home'] }),
  makeTask('free', {
    order: 4,
    pillarIds: ['p-work', 'p-health'],
    pillarId: 'p-work',
    tags: ['home', 'fun'],
  }),
  makeTask('pinned', { order: 9, scheduledFor: day, scheduledStart: '17:00', starred: true }),
  makeTask('done', {
    order: 0,
    status: 'done',
    doneAt: '2026-03-09T10:00:00Z',
    starred: true,
    listId: 'l-errands',
  }),
  makeTask('redone', { order: 0, status: 'done', doneAt: '2026-03-09T11:00:00Z', scheduledFor: day }),
];

describe('a stored view', () => {
  test('with values that are not known falls back to the defaults', () => {
    const view = normalizeBoardView({
      group: 'mood',
      columns: 3,
      sort: null,
      dir: 'up',
      split: 'none',
      groupSeqs: { column: [] },
    });
    expect(view).toEqual({ group: 'column', columns: 'custom', sort: 'manual', dir: 'asc' });
    expect(isDefaultBoardView(view)).toBe(true);
    expect(normalizeBoardView(undefined)).toEqual(view);
  });

  test('keeps the column order of its grouping, and never splits or makes rows by what its columns show already', () => {
    const raw = {
      group: 'due',
      pinnedFirst: false,
      split: 'due',
      laneGroup: 'pillar',
      groupSeqs: { due: ['week', 7], time: ['any'] },
    };
    expect(normalizeBoardView(raw)).toMatchObject({ seq: ['week'], pinnedFirst: false });
    expect([splitOf(raw, 'due'), splitOf(raw, 'time')]).toEqual(['none', 'due']);
    expect([swimlaneGroupOf(raw, 'due'), swimlaneGroupOf(raw, 'pillar'), swimlaneGroupOf({}, 'due')]).toEqual(
      ['pillar', 'custom', 'custom'],
    );
  });
});

test.each([
  ['manual', 'asc', true, 'pinned far week late free redone done'],
  ['manual', 'desc', true, 'pinned far week late free redone done'],
  ['unheard of', 'desc', true, 'pinned far week late free redone done'],
  ['manual', 'asc', false, 'far week late free pinned redone done'],
  ['title', 'desc', false, 'week pinned late free far redone done'],
  ['due', 'asc', false, 'late pinned week far free redone done'],
  ['due', 'desc', false, 'free far week pinned late redone done'],
  ['estimate', 'asc', false, 'late far week free pinned redone done'],
  ['impact', 'asc', false, 'week far late free pinned redone done'],
  ['tag', 'asc', false, 'free far week late pinned redone done'],
] as const)('tasks by %s, %s, pins first %s', (sort, dir, pinsFirst, expected) => {
  expect(titles(sortBoardTasks(tasks, sort, dir, pinsFirst))).toBe(expected);
});

test.each([
  ['manual', 'c b a', 'nothing else decides'],
  ['title', '', 'only the titles decide'],
  ['impact', 'b c a', 'among those of equal impact, here before "a", which is high like "c"'],
])('a drop in a column sorted by %s makes the own order %s', (sort, expected, why) => {
  const own = [
    makeTask('b', { order: 1, impact: 'low' }),
    makeTask('a', { order: 2, impact: 'high' }),
    makeTask('c', { order: 3, impact: 'high' }),
  ];
  const shown = sortBoardTasks(own, sort).filter(({ title }) => title !== 'c');
  const order = ownOrderAfterDrop([...own.slice(2), ...shown], 't-c', { sort }, { plan, today: day });
  expect(order.map((id) => id.slice(2)).join(' '), why).toBe(expected);
});

test.each([
  [
    { group: 'due' },
    ['Overdue: late', 'Today: pinned redone', 'This week: week', 'Later: far', 'No date: free done'],
  ],
  [
    { group: 'due', groupSeqs: { due: ['later', 'gone', 'none'] } },
    ['Later: far', 'No date: free done', 'Overdue: late', 'Today: pinned redone', 'This week: week'],
  ],
  [
    { group: 'due', columns: 'label' },
    ['Later: far', 'Overdue: late', 'This week: week', 'Today: pinned redone', 'No date: free done'],
  ],
  [
    { group: 'time' },
    ['Morning:', 'Afternoon: far week', 'Evening: pinned', 'Unscheduled: late free redone done'],
  ],
  [{ group: 'impact', columns: 'count' }, ['Low: pinned far late free redone done', 'High: week', 'Medium:']],
  [{ group: 'pillar' }, ['Health: free', 'Work: late free', 'No pillar: pinned far week redone done']],
  [
    { group: 'pillar', groupSeqs: { pillar: ['~none', 'p-work'] } },
    ['No pillar: pinned far week redone done', 'Work: late free', 'Health: free'],
  ],
  // The column for tasks without a pillar had another id for a time.
  [
    { group: 'pillar', groupSeqs: { pillar: ['~', 'p-work'] } },
    ['No pillar: pinned far week redone done', 'Work: late free', 'Health: free'],
  ],
  [
    { group: 'pillar', columns: 'label', dir: 'desc' },
    ['Work: late free', 'Health: free', 'No pillar: pinned far week redone done'],
  ],
])('the columns of %j', (raw, expected) => {
  expect(said(groupIntoColumns(plan, tasks, normalizeBoardView(raw), [], day))).toEqual(expected);
});

test.each(Object.keys(groupings))('grouped by %s, every task is in a column', (group) => {
  const view = { ...normalizeBoardView({}), group };
  const shown = groupIntoColumns(plan, tasks, view, [], day).flatMap((column) => column.tasks);
  expect(new Set(shown)).toEqual(new Set(tasks));
});

test('a board that is grouped by something unheard of has a column for each tag', () => {
  const tagged = [makeTask('a', { tags: ['home'] }), makeTask('b')];
  const view = { ...normalizeBoardView({}), group: 'unheard of' };
  expect(said(groupIntoColumns(plan, tagged, view, [], day))).toEqual(['#home: a', 'Untagged: b']);
});

test('a board’s own columns come after the one of tasks in no column', () => {
  const placed = [makeTask('a', { laneId: 'one' }), makeTask('b'), makeTask('c', { laneId: 'gone' })];
  const lanes = [lane('one'), lane('two'), lane('head', { slot: 'band' })];
  const view = normalizeBoardView({});
  const columns = groupIntoColumns(plan, placed, view, lanes, day);
  expect(said(columns)).toEqual(['No column: b c', 'one: a', 'two:', 'head:']);
  expect(columns[0]?.unassigned).toBe(true);
  expect(said(groupIntoColumns(plan, placed, view, lanes, day, ['head']))).toEqual(['head:']);
  expect(said(groupIntoColumns(plan, placed, view, [lane('one')], day))).toEqual(['one: a b c']);
});

test('columns beside the groups take their tasks first', () => {
  const lanes = [
    lane('plain'),
    lane('kept', { beside: true }),
    lane('Pins', { beside: true, rule: 'pinned' }),
  ];
  const placed = [
    makeTask('a', { laneId: 'kept', scheduledFor: day }),
    makeTask('b', { laneId: 'plain', starred: true }),
    makeTask('c', { laneId: 'plain' }),
  ];
  const columns = groupIntoColumns(plan, placed, normalizeBoardView({ group: 'impact' }), lanes, day);
  expect(said(columns)).toEqual(['High:', 'Medium:', 'Low: c', 'kept: a', 'Pins: b']);
  expect(columns.map((column) => !!column.lane)).toEqual([false, false, false, true, true]);
});

test.each([
  ['starred', ['Priority Pin: pinned', 'Everything else: far week late free redone done']],
  ['list', ['A list that has gone: late', 'Errands: done']],
  ['impact', ['High:', 'Medium:', 'Low: late done']],
])('a column split by %s', (split, expected) => {
  const held = split === 'starred' ? tasks : [makeTask('late', { listId: 'l-gone' }), ...tasks.slice(5, 6)];
  const view = normalizeBoardView({ columns: 'count', groupSeqs: { column: ['low'] } });
  expect(said(splitColumn(plan, held, split, view, day))).toEqual(expected);
  expect(splitColumn(plan, [makeTask('a')], 'starred', view, day)).toHaveLength(1);
});

test('columns keep the order of a view, and the one for tasks without a value comes last', () => {
  const column = (label: string, count: number, fields: Partial<BoardColumn> = {}): BoardColumn => ({
    id: label,
    label,
    tasks: tasks.slice(0, count),
    ...fields,
  });
  const columns = [column('none', 3, { empty: true }), column('b', 1), column('c', 2), column('a', 0)];
  const ordered = (raw: object) => {
    const view = normalizeBoardView({ group: 'pillar', ...raw });
    return orderColumns(columns, view).map(({ id }) => id);
  };
  expect(sortColumnsByLabel(columns).map(({ id }) => id)).toEqual(['a', 'b', 'c', 'none']);
  expect(ordered({})).toEqual(['b', 'c', 'a', 'none']);
  expect(ordered({ columns: 'count' })).toEqual(['c', 'b', 'a', 'none']);
  expect(ordered({ columns: 'label', dir: 'desc' })).toEqual(['c', 'b', 'a', 'none']);
  expect(ordered({ groupSeqs: { pillar: ['none', 'a'] } })).toEqual(['none', 'a', 'b', 'c']);
});

test('a key moves before another, or to the end', () => {
  expect(moveInSequence(['a', 'b', 'c'], 'c', 'a')).toEqual(['c', 'a', 'b']);
  expect(moveInSequence(['a', 'b', 'c'], 'a', null)).toEqual(['b', 'c', 'a']);
  expect(moveInSequence(['a', 'b'], 'new', 'gone')).toEqual(['a', 'b', 'new']);
});
