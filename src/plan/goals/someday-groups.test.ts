/*
 * Checks how goals are grouped, sorted and laid out, with four shared goals as input. The grouping
 * tests go through groupsOf, which builds a new plan from the given settings and turns each group
 * into a line of text, so that names, order and members are compared at once. Sorting and layout
 * choices are tested without groups.
 */
import { expect, test } from 'vitest';
import { makeGoal, makePillar, makePlan } from '#kit/plans.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';
import { orderedGoalGroups, type SomedayGrouping, somedayLayout, sortSomeday } from './someday-groups.ts';

/**
 * Only apple has an impact; it also has no horizon and names a column that does not exist.
 */
const goals = [
  makeGoal('Éclair', { order: 0, horizon: { n: 10, unit: 'years' }, pillarId: 'p-work' }),
  makeGoal('apple', { order: 1, impact: 'high', somedayCol: 'sc-gone' }),
  makeGoal('Apple pie', { order: 2, horizon: { n: 1, unit: 'years' }, somedayCol: 'sc-b' }),
  makeGoal('date', { order: 3, horizon: { n: 6, unit: 'months' }, pillarId: 'p-home' }),
];

const columns = [
  { id: 'sc-a', name: 'First' },
  { id: 'sc-b', name: 'Second' },
  { id: 'sc-c', name: 'Third' },
];

function groupsOf(group: SomedayGrouping, settings: Partial<PlanSettings> = {}): string[] {
  const plan = makePlan({ goals, pillars: [makePillar('Home'), makePillar('Work')], settings });
  return orderedGoalGroups(plan, goals, group).map(
    ({ name, goals: held }) => `${name}: ${held.map(({ title }) => title).join(', ')}`,
  );
}

test('goals for someday are in one list until there are columns, then in their own column or the first one', () => {
  expect(groupsOf('columns')).toEqual([': Éclair, apple, Apple pie, date']);
  // An unset or unknown column falls back to the first one, so apple is in First. Third stays
  // although it is empty.
  expect(groupsOf('columns', { goalsSomeday: { columns } })).toEqual([
    'First: Éclair, apple, date',
    'Second: Apple pie',
    'Third: ',
  ]);
});

test('they are grouped by horizon, impact or pillar, in the saved order', () => {
  expect(groupsOf('horizon', { goalsSomeday: { seqs: { horizon: ['h-none', 'h-10'] } } })).toEqual([
    'No horizon: apple',
    '10+ years: Éclair',
    'Under 1 year: date',
    '1–3 years: Apple pie',
  ]);
  expect(groupsOf('impact')).toEqual(['High: apple', 'Low: Éclair, Apple pie, date']);
  // Without a saved order, pillar groups come in the order their goals are met: Éclair puts Work
  // before Home.
  expect(groupsOf('pillar')).toEqual(['Work: Éclair', 'No pillar: apple, Apple pie', 'Home: date']);
});

test.each([
  ['custom', 'Éclair, apple, Apple pie, date'],
  ['az', 'apple, Apple pie, date, Éclair'],
  ['impact', 'apple, Éclair, Apple pie, date'],
  ['horizon', 'date, Apple pie, Éclair, apple'],
] as const)('sorted by %s they read “%s”', (sort, titles) => {
  expect(
    sortSomeday(goals, sort)
      .map(({ title }) => title)
      .join(', '),
  ).toBe(titles);
});

test('unknown layout choices fall back to the defaults, and a split never repeats the grouping', () => {
  const layoutOf = (settings: Partial<PlanSettings>) => somedayLayout(makePlan({ settings }));
  expect(layoutOf({ goalsSomeday: { group: 'mood', split: 'mood' }, goalsSomedaySort: 'mood' })).toEqual({
    group: 'columns',
    show: 'columns',
    split: 'none',
    sort: 'custom',
  });
  expect(layoutOf({ goalsSomeday: { group: 'impact', split: 'impact' } })).toMatchObject({
    show: 'list',
    split: 'none',
  });
  // Any value set here except 'list' means columns, even for a grouping that would otherwise be a
  // list.
  expect(layoutOf({ goalsSomeday: { group: 'impact', show: 'swimlanes' } }).show).toBe('columns');
});
