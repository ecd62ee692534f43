import { afterEach, expect, test } from 'vitest';
import { makeTask } from '#kit/plans.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { RuleGroup } from '#plan/document/rule-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import {
  columnDropPatch,
  columnRules,
  firstMatchingColumn,
  habitFitsColumnRule,
  otherMatchingColumns,
  ruleColumnsOf,
  setFilterLaneTest,
  taskFitsColumnRule,
} from './column-rules.ts';
import { laneOfHabit, laneOfTask, unassignedLaneLabel } from './lane-placement.ts';

const day = '2026-03-10';
const past = { scheduledFor: '2026-03-09' };
const today = { scheduledFor: day };
const ahead = { scheduledFor: '2026-03-15' };

/** A board written as "id" for a plain lane, "id:rule" for any other. */
function board(...columns: string[]): Lane[] {
  return columns.map((column, order) => {
    const [id = '', rule] = column.split(':');
    const lane = { id, name: id, order };
    if (rule === 'done') return { ...lane, done: true };
    return rule ? { ...lane, rule } : lane;
  });
}

afterEach(() => setFilterLaneTest(() => false));

test.each<[string, Lane[], Partial<Task>, string]>([
  ['stays in a plain lane', board('a', 'b'), { laneId: 'b' }, 'b'],
  ['without a lane shows apart', board('a', 'b'), {}, '~unassigned'],
  ['whose lane has gone shows in the only column', board('a'), { laneId: 'gone' }, 'a'],
  [
    'leaves a rule column that it no longer fits',
    board('t:today', 'o:overdue'),
    { laneId: 't', ...past },
    'o',
  ],
  ['put into a plain lane is not pulled out', board('a', 't:today'), { laneId: 'a', ...today }, 'a'],
  ['that fits no rule goes to the default column', board('a', 'o:overdue', 'd:default'), today, 'd'],
  ['that fits no rule goes to the first plain column', board('o:overdue', 'a', 'b'), today, 'a'],
  ['that nothing takes shows apart', board('o:overdue', 'l:later'), today, '~unassigned'],
  ['done goes to the done column', board('a', 'x:done'), { laneId: 'a', status: 'done' }, 'x'],
  [
    'done goes to the done column of another strip',
    [...board('a', 'b'), { id: 'x', name: 'x', order: 2, slot: 'notes', done: true }],
    { laneId: 'a', status: 'done' },
    'x',
  ],
  ['done is still pulled without a done column', board('a', 's:scheduled'), { status: 'done', ...past }, 's'],
  [
    'reopened goes back to where it came from',
    board('a', 'b', 'x:done'),
    { laneId: 'x', doneFromLaneId: 'b' },
    'b',
  ],
  ['reopened without a former lane has none', board('a', 'b', 'x:done'), { laneId: 'x' }, '~unassigned'],
  ['stays put when only done tasks are pulled', board('a', 'b', 'x:done'), { laneId: 'b', ...past }, 'b'],
])('a task %s', (_what, lanes, fields, lane) => {
  expect(laneOfTask(makeTask('t', fields), lanes, day)).toBe(lane);
});

test('the column of tasks in no column says why it is there', () => {
  expect(unassignedLaneLabel(board('a', 'b', 'x:done'))).toBe('No column');
  expect(unassignedLaneLabel(board('a', 'o:overdue'))).toBe("Doesn't fit");
});

test('a filter column takes what the registered test lets through, and nothing without a filter', () => {
  const filter: RuleGroup = { id: 'root', match: 'all', rules: [] };
  const [plain, empty, filtered] = board('a', 'e:filter', 'f:filter') as [Lane, Lane, Lane];
  const lanes = [plain, empty, { ...filtered, filter }];
  expect(laneOfTask(makeTask('yes'), lanes, day)).toBe('a');
  setFilterLaneTest((asked, task) => asked === filter && task.title === 'yes');
  expect(laneOfTask(makeTask('yes'), lanes, day)).toBe('f');
  expect(laneOfTask(makeTask('no'), lanes, day)).toBe('a');
});

test('a dropped task fits its new column unless the column refuses it', () => {
  const tasks = [
    makeTask('none'),
    makeTask('past', past),
    makeTask('today', today),
    makeTask('ahead', ahead),
  ];
  const refusing = ['overdue', 'due', 'repeating', 'habits', 'filter', 'unknown'];
  for (const { id } of [...columnRules, { id: 'filter' }, { id: 'unknown' }]) {
    for (const task of tasks) {
      const patch = columnDropPatch(id, task, day);
      expect(patch === null, id).toBe(refusing.includes(id));
      if (!patch || id === 'default') continue;
      const { done, ...fields } = patch;
      const moved = { ...task, ...fields, ...(done ? { status: 'done' as const } : {}) };
      expect(taskFitsColumnRule(id, moved, day), id).toBe(true);
    }
  }
  expect(columnDropPatch('later', ahead, day)).toEqual({});
  expect(columnDropPatch('later', today, day)).toEqual({ scheduledFor: '2026-03-11' });
  expect(columnDropPatch('scheduled', past, day)).toEqual({});
});

test('the columns that a task fits besides its own', () => {
  const columns = ruleColumnsOf(board('s:scheduled', 't:today', 'p:pinned', 'x:done'));
  const task = makeTask('t', { ...today, starred: true });
  const first = firstMatchingColumn(columns, task, day);
  expect(first?.lane.id).toBe('s');
  expect(otherMatchingColumns(columns, task, first, day).map((column) => column.lane.id)).toEqual(['t', 'p']);
  expect(otherMatchingColumns(columns, { ...task, status: 'done' }, first, day)).toEqual([]);
});

test('habits find a column by when they are due', () => {
  const lanes = board('a', 't:today', 's:scheduled', 'x:done');
  const due = { dueToday: true, at: null, pinned: false };
  const timed = { dueToday: false, at: '07:00', pinned: false };
  expect(laneOfHabit({}, due, lanes)).toBe('t');
  expect(laneOfHabit({}, timed, lanes)).toBe('s');
  expect(laneOfHabit({}, { dueToday: false }, lanes)).toBe('a');
  expect(laneOfHabit({ laneId: 'a' }, due, lanes)).toBe('a');
  expect(laneOfHabit({ laneId: 'x' }, due, board('a', 'x:done'))).toBe('~unassigned');
  expect(habitFitsColumnRule('habits', { dueToday: false })).toBe(true);
});
