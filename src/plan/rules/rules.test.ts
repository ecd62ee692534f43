import fc from 'fast-check';
import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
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
import type { RuleCondition, RuleGroup } from '#plan/document/rule-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { type FeedItem, taskItem } from '#plan/feeds/feed-item.ts';
import { withViewScope } from '#plan/pages/page-dates.ts';
import { ruleFields, ruleFieldsFor } from './rule-fields.ts';
import type { RuleNode } from './rule-nodes.ts';
import { evaluateRule, isEmptyRule, laneFilterTakes, newRuleCondition } from './rules.ts';

// A Tuesday; weeks start on Monday.
const day = '2026-03-10';
const plan = makePlan({
  pillars: [makePillar('Health'), makePillar('Work')],
  goals: [makeGoal('Run', { pillarId: 'p-health' }), makeGoal('Sail', { pillarId: 'p-work' })],
  projects: [makeProject('Shed')],
  lists: [
    makeList('Inbox', { isInbox: true, isDefault: true }),
    makeList('Errands', { servesGoalId: 'g-run' }),
    makeList('Shed', { projectId: 'pr-shed', isDefault: true }),
  ],
});

type Rule = [field: string, op: string, value?: string | string[] | number];
const condition = ([field, op, value]: Rule): RuleCondition => ({ id: 'c', field, op, value: value ?? null });
const group = (match: 'all' | 'any', ...rules: RuleNode[]): RuleGroup => ({ id: 'g', match, rules });
const passes = (item: FeedItem, ...rule: Rule) => evaluateRule(plan, item, condition(rule), day);
const noteItem = (fields = {}): FeedItem => ({ kind: 'note', id: 'n', note: makeNote('Plan', fields) });
const habitItem = (fields = {}): FeedItem => ({ kind: 'habit', id: 'h', habit: makeHabit('Walk', fields) });

// Each rule, with a function that says in plain code what the rule means.
const meanings: [Rule, (task: Task) => boolean][] = [
  [
    ['day', 'within', 'thisWeek'],
    (task) => !!task.scheduledFor && task.scheduledFor >= '2026-03-09' && task.scheduledFor <= '2026-03-15',
  ],
  [['day', 'within', 'past'], (task) => !!task.scheduledFor && task.scheduledFor < day],
  [['day', 'before', 'tomorrow'], (task) => !!task.scheduledFor && task.scheduledFor <= day],
  [['day', 'after', 'next7'], (task) => !!task.scheduledFor && task.scheduledFor > '2026-03-16'],
  [['day', 'undated'], (task) => !task.scheduledFor],
  [['deadline', 'within', '2026-03-12'], (task) => task.deadline === '2026-03-12'],
  [['priority', 'is', ['none', 'high']], (task) => task.impact !== 'medium'],
  [['tag', 'isNot', ['home']], (task) => !task.tags?.some((tag) => tag === 'home' || tag === 'home/garden')],
  [['title', 'has', ' MILK '], (task) => task.title === 'Buy milk'],
  [['estimate', 'lt', 30], (task) => task.estimateMin < 30],
  [['pinned', 'no'], (task) => !task.starred],
  [
    ['board', 'is', ['l-errands', 'g-sail']],
    (task) => task.listId === 'l-errands' || task.goalId === 'g-sail',
  ],
  [
    ['pillar', 'is', ['p-health']],
    (task) => task.goalId === 'g-run' || (task.goalId === null && task.listId === 'l-errands'),
  ],
  [['gone', 'is', ['x']], () => false],
];

const anyTask = fc.record({
  title: fc.constantFrom('Buy milk', 'Rest'),
  scheduledFor: fc.constantFrom(
    null,
    '2026-03-08',
    '2026-03-09',
    day,
    '2026-03-15',
    '2026-03-16',
    '2026-03-17',
  ),
  deadline: fc.constantFrom(null, '2026-03-12', '2026-03-13'),
  impact: fc.constantFrom('high' as const, 'medium' as const, 'low' as const),
  tags: fc.subarray(['home', 'home/garden', 'homework']),
  estimateMin: fc.constantFrom(15, 30),
  starred: fc.boolean(),
  listId: fc.constantFrom('l-inbox', 'l-errands', 'l-shed'),
  goalId: fc.constantFrom(null, 'g-run', 'g-sail'),
});

// Rules that are not filled in yet must be ignored, wherever they are in the tree.
const unfilled: RuleNode[] = [
  condition(['pillar', 'is', []]),
  condition(['title', 'has', ' ']),
  group('any'),
];

interface Tree {
  match: 'all' | 'any';
  not: boolean;
  leaves: number[];
  groups: Tree[];
}
const { tree } = fc.letrec<{ tree: Tree }>((tie) => ({
  tree: fc.record({
    match: fc.constantFrom('all', 'any'),
    not: fc.boolean(),
    leaves: fc.array(fc.nat(meanings.length - 1), { minLength: 1, maxLength: 3 }),
    groups: fc.oneof(
      { depthSize: 'small' },
      fc.constant<Tree[]>([]),
      fc.array(tie('tree'), { maxLength: 2 }),
    ),
  }),
}));

function written({ match, not, leaves, groups }: Tree): RuleGroup {
  const rules = leaves.flatMap((at) => meanings.slice(at, at + 1).map(([rule]) => condition(rule)));
  return { ...group(match, ...unfilled, ...rules, ...groups.map(written)), not };
}
function meant({ match, not, leaves, groups }: Tree, task: Task): boolean {
  const held = [...leaves.map((at) => !!meanings[at]?.[1](task)), ...groups.map((each) => meant(each, task))];
  return (match === 'all' ? !held.includes(false) : held.includes(true)) !== not;
}

test('a rule tree accepts exactly the tasks that it describes', () => {
  fc.assert(
    fc.property(tree, anyTask, (asked, fields) => {
      const task = makeTask('t', fields);
      expect(evaluateRule(plan, taskItem(task), written(asked), day)).toBe(meant(asked, task));
    }),
    { numRuns: 500 },
  );
});

test('a tree in which nothing is filled in lets everything through', () => {
  for (const node of [null, group('all'), { ...group('any', ...unfilled), not: true }]) {
    expect(isEmptyRule(node)).toBe(true);
    expect(evaluateRule(plan, noteItem(), node, day)).toBe(true);
  }
  // What the editor shows as chosen from the start counts as filled in.
  for (const { id, kind } of ruleFields) {
    expect(isEmptyRule(newRuleCondition(id)), id).toBe(kind !== 'bool' && kind !== 'date');
  }
  expect(isEmptyRule(condition(['gone', 'is']))).toBe(false);
});

test('fields that do not apply to an item reject it, whatever is asked', () => {
  const task = taskItem(makeTask('t'));
  expect(passes(task, 'noteType', 'isNot', ['idea'])).toBe(false);
  expect(passes(noteItem(), 'board', 'isNot', ['l-errands'])).toBe(false);
  expect(passes(noteItem(), 'board', 'is', [])).toBe(true);
  expect(passes(task, 'stage', 'isNot', ['stage-inbox'])).toBe(true);
  expect(ruleFieldsFor(['task', 'note']).map((field) => field.id)).toEqual([
    'board',
    'pillar',
    'tag',
    'title',
    'pinned',
    'age',
  ]);
});

test.each<[string, FeedItem, string[]]>([
  ['on the Inbox', taskItem(makeTask('t')), ['l-inbox']],
  [
    'of a goal, on an ordinary list',
    taskItem(makeTask('t', { goalId: 'g-run', listId: 'l-errands' })),
    ['g-run', 'l-errands'],
  ],
  ['on the hidden list of a project', taskItem(makeTask('t', { listId: 'l-shed' })), ['pr-shed']],
  ['that is a habit of a project', habitItem({ projectId: 'pr-shed' }), ['pr-shed']],
  [
    'that is a note on a hidden list',
    noteItem({ attachedToType: 'list', attachedToId: 'l-shed' }),
    ['pr-shed'],
  ],
  ['that is a loose note', noteItem(), []],
])('an item %s counts as being on its boards', (_what, item, boards) => {
  const ids = ['l-inbox', 'l-errands', 'l-shed', 'pr-shed', 'g-run'];
  expect(ids.filter((id) => passes(item, 'board', 'is', [id])).sort()).toEqual([...boards].sort());
  expect(passes(item, 'board', 'is', ['*any-board'])).toBe(boards.length > 0);
});

test('the day of a habit is any day on which it is due', () => {
  const sundays = habitItem({ recurrence: { kind: 'fixed', days: [0] } });
  expect(passes(sundays, 'day', 'within', 'today')).toBe(false);
  expect(passes(sundays, 'day', 'within', 'thisWeek')).toBe(true);
  expect(passes(sundays, 'day', 'dated')).toBe(false);
  expect(passes(sundays, 'day', 'before', 'nextWeek')).toBe(false);
  expect(passes(sundays, 'day', 'within', 'past')).toBe(false);
  expect(passes(habitItem({ status: 'graduated' }), 'day', 'within', 'today')).toBe(false);
});

test('the dates of a view are those of the page being drawn, and any date elsewhere', () => {
  const undated = taskItem(makeTask('t'));
  const later = taskItem(makeTask('t', { scheduledFor: '2026-03-20' }));
  expect(passes(undated, 'day', 'within', 'view')).toBe(true);
  expect(passes(undated, 'day', 'dated', 'view')).toBe(false);
  expect(withViewScope('thisWeek', () => passes(later, 'day', 'within', 'view'))).toBe(false);
  expect(withViewScope('nextWeek', () => passes(later, 'day', 'within', 'view'))).toBe(true);
});

test('age counts calendar days', () => {
  setClock('2026-03-10T12:00:00Z', 'America/New_York');
  // Still the evening of the 9th in New York.
  const item = taskItem(makeTask('t', { createdAt: '2026-03-10T02:00:00.000Z' }));
  expect([-1, 0, 1].map((age) => passes(item, 'age', 'gt', age))).toEqual([true, true, false]);
});

test('the filter of a column takes nothing while it is empty', () => {
  const task = makeTask('t', { starred: true });
  expect(laneFilterTakes(plan, group('all', ...unfilled), task)).toBe(false);
  expect(laneFilterTakes(plan, group('all', condition(['pinned', 'yes'])), task)).toBe(true);
  expect(laneFilterTakes(plan, group('all', condition(['pinned', 'no'])), task)).toBe(false);
});
