import { expect, test } from 'vitest';
import {
  makeGoal,
  makeHabit,
  makeList,
  makeNote,
  makePillar,
  makePlan,
  makeProject,
  makeTask,
} from '#kit/plans.ts';
import { groupLensTasks } from '#plan/boards/item-groups.ts';
import { sortLensTasks } from '#plan/boards/item-sorting.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import { pillarFields } from '#plan/links/record-links.ts';
import { describeFilter } from './filter-words.ts';
import {
  goalMatchesFilter,
  habitMatchesFilter,
  isEmptyFilter,
  mergeFilters,
  noteMatchesFilter,
  projectMatchesFilter,
  sizeOf,
  taskMatchesFilter,
} from './task-filter.ts';

// A Tuesday; weeks start on Monday.
const day = '2026-03-10';
const plan = makePlan({
  pillars: [makePillar('Health'), makePillar('Work')],
  goals: ['Run', 'Rest'].map((title) => makeGoal(title, { pillarId: 'p-health', targetDate: '2026-03-12' })),
  projects: [makeProject('Shed')],
  lists: [
    makeList('Inbox', { isInbox: true }),
    makeList('Errands'),
    makeList('Shed', { projectId: 'pr-shed' }),
  ],
});
const tasks = [
  makeTask('run', {
    goalId: 'g-run',
    links: [{ kind: 'goal', id: 'g-rest' }],
    scheduledFor: '2026-03-09',
    tags: ['home/garden', 'fun'],
  }),
  makeTask('shop', { listId: 'l-errands', scheduledFor: '2026-03-15', estimateMin: 15, starred: true }),
  makeTask('saw', { listId: 'l-shed', scheduledFor: '2026-03-16', tags: ['home'], note: 'Buy wood' }),
  makeTask('think', {
    pillarIds: ['p-work', 'p-health'],
    pillarId: 'p-work',
    repeat: { unit: 'day', n: 1, from: 'scheduled' },
  }),
  makeTask('done', { status: 'done', scheduledFor: day }),
];

test.each<[TaskLens, string, string]>([
  [{}, 'Everything open', 'run shop saw think'],
  [{ statuses: ['open', 'done'], due: 'today' }, 'on today, open or done', 'done'],
  [{ pillars: ['p-health'] }, 'in Health', 'run think'],
  [{ pillars: ['p-health'], except: ['pillars'] }, 'not in Health', 'shop saw'],
  [{ goals: ['g-rest'] }, 'for Rest', 'run'],
  [{ goals: ['g-run'], lists: ['l-errands'] }, 'for Run, in Errands', 'run shop'],
  [{ goals: ['g-run'], lists: ['l-errands'], except: ['lists'] }, 'for Run, not in Errands', 'run'],
  [{ projects: ['pr-shed', 'pr-gone'] }, 'in Shed or ?', 'saw'],
  [{ tags: ['home'] }, 'tagged home', 'run saw'],
  [{ tags: ['home', 'fun'] }, 'tagged home and fun', 'run'],
  [{ due: 'week' }, 'this week', 'run shop'],
  [{ due: 'next7' }, 'in the next 7 days', 'shop saw'],
  [{ due: 'overdue' }, 'before today', 'run'],
  [{ due: 'undated' }, 'with no date', 'think'],
  [{ due: 'undated', except: ['due'] }, 'not with no date', 'run shop saw'],
  [{ due: { from: '2026-03-16', to: null } }, 'between 2026-03-16 and any', 'saw'],
  [{ due: 'someday' }, 'someday', ''],
  [{ sizes: ['quick'] }, 'Under 15m', 'shop'],
  [{ repeating: false, shortlisted: false }, 'not on today, one-off', 'run shop saw'],
  [{ text: ' is:later WOOD ' }, 'matching "is:later WOOD"', 'saw'],
])('the lens %j', (lens, sentence, expected) => {
  expect(describeFilter(plan, lens)).toBe(sentence);
  const passed = tasks.filter((task) => taskMatchesFilter(plan, task, lens, day));
  expect(passed.map((task) => task.title).join(' ')).toBe(expected);
});

test('a size includes its largest estimate', () => {
  expect([15, 16, 60, 180, 181, undefined].map(sizeOf)).toEqual([
    'quick',
    'short',
    'short',
    'medium',
    'long',
    'long',
  ]);
});

test('other records are narrowed by the facets they have', () => {
  const health = { pillars: ['p-health'], sizes: ['quick'] };
  expect(plan.goals.every((goal) => goalMatchesFilter(plan, goal, { ...health, due: 'week' }, day))).toBe(
    true,
  );
  const project = makeProject('Shed', { pillarId: 'p-health' });
  expect(projectMatchesFilter(plan, project, health, day)).toBe(true);
  expect(projectMatchesFilter(plan, project, { goals: ['g-run'] }, day)).toBe(false);
  expect(projectMatchesFilter(plan, project, { goals: ['g-run'], except: ['goals'] }, day)).toBe(true);
  expect(habitMatchesFilter(plan, makeHabit('Walk'), { text: 'WAL' })).toBe(true);
  expect(habitMatchesFilter(plan, makeHabit('Walk'), health)).toBe(false);
  expect(habitMatchesFilter(plan, makeHabit('Walk', pillarFields(['p-work', 'p-health'])), health)).toBe(
    true,
  );
  const note = makeNote('Plan', { attachedToType: 'goal', attachedToId: 'g-run', body: 'Shoes' });
  expect(noteMatchesFilter(plan, note, { ...health, goals: ['g-run'], text: 'shoes' })).toBe(true);
  expect(noteMatchesFilter(plan, makeNote('Plan'), { goals: ['g-run'] })).toBe(false);
});

test.each<[string, TaskLens | undefined, TaskLens | undefined, TaskLens]>([
  ['nothing with something', { except: ['due'] }, { text: 'any' }, { text: 'any' }],
  ['something with nothing', { due: 'today' }, { due: 'any' }, { due: 'today' }],
  [
    'lists to what both have',
    { lists: ['a', 'b', 'c'] },
    { lists: ['c', 'b', 'd'], tags: ['x'] },
    { lists: ['b', 'c'], tags: ['x'] },
  ],
  ['lists that share nothing', { pillars: ['p'] }, { pillars: ['q'] }, { pillars: [] }],
  [
    'single values to the second',
    { due: 'today', repeating: true },
    { due: 'week', repeating: false },
    { due: 'week', repeating: false },
  ],
  [
    'words and exceptions',
    { text: ' a ', except: ['due'] },
    { text: 'b', except: ['due', 'tags'] },
    { text: 'a b', except: ['due', 'tags'] },
  ],
])('merging lenses: %s', (_what, first, second, merged) => {
  expect(mergeFilters(first, second)).toEqual(merged);
});

test('a lens that only says "except" is empty, one that says "open" is not', () => {
  expect(isEmptyFilter({ except: ['due'], lists: [], text: ' ' })).toBe(true);
  expect(isEmptyFilter({ statuses: ['open'] })).toBe(false);
  expect(isEmptyFilter({ repeating: false })).toBe(false);
});

test.each([
  ['due', false, 'run done shop saw think'],
  ['due', true, 'saw shop done run think'],
  ['title', true, 'think shop saw run done'],
  ['size', false, 'shop run saw think done'],
  ['quadrant', false, 'run done shop saw think'],
  ['manual', true, 'run shop saw think done'],
])('tasks by %s, descending %s', (sort, descending, expected) => {
  expect(
    sortLensTasks(plan, tasks, sort, descending, day)
      .map((task) => task.title)
      .join(' '),
  ).toBe(expected);
});

test.each([
  ['none', ': run shop saw think done'],
  ['day', '2026-03-09: run | 2026-03-10: done | 2026-03-15: shop | 2026-03-16: saw | No date: think'],
  ['pillar', 'Health: run think | Work: think | No pillar: shop saw done'],
  ['tag', 'fun: run | home: saw | home/garden: run | Untagged: shop think done'],
  ['unknown', ''],
])('tasks grouped by %s', (grouping, expected) => {
  const groups = groupLensTasks(plan, tasks, grouping, day);
  const said = groups.map((group) => `${group.label}: ${group.tasks.map((task) => task.title).join(' ')}`);
  expect(said.join(' | ')).toBe(expected);
});

test('workflow groups follow the order of the statuses', () => {
  const staged = ['stage-done', 'gone', 'stage-inbox'].map((stageId) => makeTask(stageId, { stageId }));
  expect(groupLensTasks(plan, staged, 'status', day).map((group) => group.label)).toEqual([
    'Inbox',
    'Done',
    'No status',
  ]);
});
