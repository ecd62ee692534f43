import { describe, expect, test } from 'vitest';
import * as kit from '#kit/plans.ts';
import type { Goal, GoalMeasure, GoalMilestone } from '#plan/document/goal-types.ts';
import { withSpace } from '#plan/lists/current-space.ts';
import { activeGoals, goalCategory, goalKindLabel, sortedGoals } from './goal-categories.ts';
import {
  goalMeasureProgress,
  measureFraction,
  measureNumberText,
  measureReached,
  measureSummary,
} from './goal-measures.ts';
import { goalPace, timeLeftText } from './goal-pace.ts';
import { advancesGoal, goalOpenTasks } from './goal-queries.ts';
import { compareHorizons, horizonBandOf, horizonLabel, horizonMonths, parseHorizon } from './horizons.ts';
import {
  autoMilestones,
  copyMilestonesOf,
  goalDatesInRange,
  measureMilestones,
  milestonesOf,
  nextMilestone,
} from './milestones.ts';

function quantity(start: number, current: number, target: number, milestoneStep: number | null = null) {
  return { kind: 'quantity', unit: '', start, current, target, milestoneStep } as const;
}

function makeGoal(fields: Partial<Goal> = {}): Goal {
  return kit.makeGoal('Run far', {
    id: 'g',
    measure: quantity(0, 45, 100),
    createdAt: '2026-01-01',
    ...fields,
  });
}

function ownMilestone(id: string, fields: Partial<GoalMilestone> = {}): GoalMilestone {
  return { id, title: id, date: null, value: null, done: false, ...fields };
}

test('goals are sorted by category, then by their order, without archived and released ones', () => {
  const plan = kit.makePlan();
  plan.goals = [
    makeGoal({ id: 'reached', status: 'achieved' }),
    makeGoal({ id: 'some day', status: 'dormant' }),
    makeGoal({ id: 'second', status: 'maintaining', order: 2 }),
    makeGoal({ id: 'let go', status: 'released' }),
    makeGoal({ id: 'first', order: 1, spaceId: 'sp-work' }),
    makeGoal({ id: 'put away', archivedAt: '2026-02-01T00:00:00.000Z' }),
  ];
  expect(sortedGoals(plan).map(({ id }) => id)).toEqual(['first', 'second', 'some day', 'reached']);
  const active = withSpace('personal', () => activeGoals(plan));
  expect(active.map(({ id }) => id)).toEqual(['first', 'second']);
  const archived = makeGoal({ status: 'achieved', archivedAt: '2026-02-01T00:00:00.000Z' });
  expect([goalCategory(archived), goalKindLabel(archived)]).toEqual([null, 'Goal']);
});

describe('measures', () => {
  const criteria: GoalMeasure = {
    kind: 'criteria',
    question: '',
    criteria: [{ id: 'c', text: 'It is quiet', met: true }],
    feltMet: null,
    lastAskedAt: null,
  };

  test.each<[string, GoalMeasure, number, boolean]>([
    ['half way up', quantity(0, 50, 100), 0.5, false],
    ['half way down', quantity(232, 206, 180), 0.5, false],
    ['past a lower target', quantity(232, 175, 180), 1, true],
    ['moved the wrong way', quantity(232, 240, 180), 0, false],
    ['no way to go', quantity(10, 12, 10), 0, false],
    [
      'a sum of tenths',
      quantity(
        0,
        Array(10)
          .fill(0.1)
          .reduce((a, b) => a + b, 0),
        1,
      ),
      1,
      true,
    ],
    ['a rating', { kind: 'state', question: '', start: 1, current: 2, target: 5 }, 0.25, false],
    ['ticked but not asked', criteria, 0, false],
    ['ticked but not felt', { ...criteria, feltMet: false }, 0, false],
    ['felt', { ...criteria, feltMet: true }, 1, true],
    ['done', { kind: 'binary', done: true }, 1, true],
  ])('%s', (_, measure, fraction, reached) => {
    expect(measureFraction({ measure })).toBeCloseTo(fraction, 9);
    expect(measureReached(measure)).toBe(reached);
  });

  test('are told in words', () => {
    const miles: GoalMeasure = { ...quantity(0, 0.1 + 0.2, 5), unit: 'mi', mode: 'total' };
    const rating: GoalMeasure = { kind: 'state', question: '', start: 1, current: 2, target: 4 };
    expect(
      [miles, rating, criteria, { kind: 'binary', done: true } as const].map((measure) =>
        measureSummary({ measure }),
      ),
    ).toEqual(['0.3 → 5 mi (from 0)', 'Feels 2 of 5, want 4', '1 of 1 criteria met', '']);
    expect(goalMeasureProgress({ measure: miles })).toMatchObject({ unit: 'mi', total: true });
    expect(goalMeasureProgress({ measure: rating })).toMatchObject({ unit: '/ 5', total: false });
    expect(goalMeasureProgress({ measure: criteria })).toBeNull();
    expect([12.004, 12.25, 2.999, -3.005].map(measureNumberText)).toEqual(['12', '12.3', '3.0', '-3']);
  });
});

describe('milestones', () => {
  test('are spread over the way and the time when the goal has none of its own', () => {
    const goal = makeGoal({ targetDate: '2026-06-01' });
    expect(milestonesOf(goal).map(({ id, title, date, reached }) => [id, title, date, reached])).toEqual([
      ['auto-1', '20', '2026-01-31', true],
      ['auto-2', '40', '2026-03-02', true],
      ['auto-3', '60', '2026-04-02', false],
      ['auto-4', '80', '2026-05-02', false],
    ]);
    expect(autoMilestones(makeGoal()).map(({ date }) => date)).toEqual([null, null, null, null]);
    expect(autoMilestones(makeGoal({ targetDate: '2025-12-01' }))[0]?.date).toBeNull();
  });

  test.each<[string, GoalMeasure, number[], number[]]>([
    ['an uneven step', quantity(0, 0, 100, 30), [30, 60, 90], [30, 60, 90]],
    ['a step that would pass the target', quantity(0, 0, 100, 40), [40, 80], [40, 80]],
    ['downwards', quantity(232, 175, 180), [221.6, 211.2, 200.8, 190.4, 180], [221.6, 211.2, 200.8, 190.4]],
    ['a target between two tenths', quantity(0, 0, 2.55), [0.5, 1, 1.5, 2, 2.6], [0.5, 1, 1.5, 2]],
    ['no way to go', quantity(5, 5, 5), [], []],
    ['a step of nothing', quantity(0, 0, 10, 0), [], []],
    ['a step without end', quantity(0, 0, 1e9, 0.001), [], []],
    ['a rating', { kind: 'state', question: '', start: 1, current: 2, target: 5 }, [], []],
  ])('are placed right for %s', (_, measure, marks, milestones) => {
    expect(measureMilestones({ measure }).map(({ value }) => value)).toEqual(marks);
    expect(autoMilestones(makeGoal({ measure })).map(({ value }) => value)).toEqual(milestones);
  });

  test('keep their ids and pins when they become the goal’s own', () => {
    const goal = makeGoal({ pinnedMilestones: ['auto-4'] });
    expect(nextMilestone(goal)).toMatchObject({ id: 'auto-4', auto: true });
    goal.milestones = copyMilestonesOf(goal);
    expect(nextMilestone(goal)).toMatchObject({ id: 'auto-4', auto: false });
    expect(copyMilestonesOf(goal)[0]).not.toBe(goal.milestones[0]);
  });

  test('come next by date, then by position', () => {
    const later = ownMilestone('later', { date: '2026-05-01' });
    const sooner = ownMilestone('sooner', { date: '2026-04-01' });
    const milestones = [ownMilestone('undated'), later, sooner, ownMilestone('over', { done: true })];
    const goal = makeGoal({ measure: { kind: 'binary', done: false }, milestones });
    expect(nextMilestone(goal)?.id).toBe('sooner');
    expect(nextMilestone({ ...goal, milestones: [ownMilestone('a'), ownMilestone('b')] })?.id).toBe('a');
    expect(nextMilestone({ ...goal, milestones: [] })).toBeNull();
  });

  test('come after pinned ones and target dates of the same day on the calendar', () => {
    const day = '2026-03-01';
    const goals = [
      makeGoal({
        title: 'Target',
        targetDate: day,
        milestones: [
          ownMilestone('plain', { date: day }),
          ownMilestone('pinned', { date: day }),
          ownMilestone('before', { date: '2026-02-28' }),
          ownMilestone('outside', { date: '2026-03-02' }),
        ],
        pinnedMilestones: ['pinned'],
      }),
      makeGoal({ targetDate: day, archivedAt: '2026-02-01T00:00:00.000Z' }),
    ];
    const titles = goalDatesInRange(goals, '2026-02-28', day).map(({ title }) => title);
    expect(titles).toEqual(['before', 'pinned', 'Target', 'plain']);
  });
});

test('a goal is on track within ten points of its time', () => {
  const paceAt = (current: number) =>
    goalPace(makeGoal({ measure: quantity(0, current, 100), targetDate: '2026-07-20' }), '2026-04-11');
  expect([60, 59, 40, 39].map((done) => paceAt(done).state)).toEqual(['ahead', 'on', 'on', 'behind']);
  expect(paceAt(60).time).toBe(50);
  expect(goalPace(makeGoal({ targetDate: '2026-01-01' }), '2026-04-11')).toEqual({
    done: 45,
    time: null,
    state: 'none',
  });
});

test('the time left is told in the unit that fits', () => {
  expect([-2, -1, 0, 1, 31, 32, 90, 91, 730, 731].map(timeLeftText)).toEqual([
    '2 days past',
    '1 day past',
    'Due today',
    '1 day left',
    '31 days left',
    '5 weeks left',
    '13 weeks left',
    '3 months left',
    '24 months left',
    '2 years left',
  ]);
});

test('horizons are read, worded, banded and sorted', () => {
  expect([0, -2, '', ' ', 'soon', 'Infinity'].map((typed) => parseHorizon(typed, 'years'))).toEqual(
    Array(6).fill(null),
  );
  expect(parseHorizon(' 2500 ', 'years')).toEqual({ n: 1000, unit: 'years' });

  const bandOf = (n: number, unit: 'months' | 'years') => horizonBandOf(horizonMonths({ n, unit })).name;
  expect([bandOf(11, 'months'), bandOf(12, 'months'), bandOf(1.5, 'years'), bandOf(1000, 'years')]).toEqual([
    'Under 1 year',
    '1–3 years',
    '1–3 years',
    '10+ years',
  ]);
  expect(horizonBandOf(horizonMonths(null)).id).toBe('h-none');
  expect([1.5, 1, 1.004].map((n) => horizonLabel({ n, unit: 'years' }))).toEqual([
    '1.5 years',
    '1 year',
    '1 year',
  ]);

  const goals = [null, { n: 2, unit: 'years' }, { n: 3, unit: 'months' }] as const;
  expect(
    goals
      .map((horizon) => ({ horizon }))
      .sort(compareHorizons)
      .map(({ horizon }) => horizon?.n),
  ).toEqual([3, 2, undefined]);
});

test('a goal has the open tasks linked to it and those on the lists tied to it', () => {
  const plan = kit.makePlan({
    lists: [
      kit.makeList('Own', { goalId: 'g' }),
      kit.makeList('Serving', { servesGoalId: 'g', archivedAt: '2026-02-01T00:00:00.000Z' }),
      kit.makeList('Other'),
    ],
    tasks: [
      kit.makeTask('On its list', { listId: 'l-own', goalId: 'g' }),
      kit.makeTask('On a serving list', { listId: 'l-serving' }),
      kit.makeTask('Linked', { listId: 'l-other', goalId: 'x', links: [{ kind: 'goal', id: 'g' }] }),
      kit.makeTask('Elsewhere', { listId: 'l-other', goalId: 'x' }),
      kit.makeTask('Done', { listId: 'l-own', goalId: 'g', status: 'done' }),
    ],
  });
  expect(goalOpenTasks(plan, { id: 'g' }).map(({ title }) => title)).toEqual([
    'On its list',
    'On a serving list',
    'Linked',
  ]);
});

test('only active goals are advanced', () => {
  const statuses = ['active', 'maintaining', 'dormant'] as const;
  const plan = kit.makePlan({
    goals: [
      ...statuses.map((status) => kit.makeGoal(status, { status })),
      kit.makeGoal('Old', { archivedAt: '2026-01-01T00:00:00.000Z' }),
    ],
  });
  const advancing = ['g-active', 'g-maintaining', 'g-dormant', 'g-old', 'g-gone'].filter((goalId) =>
    advancesGoal(plan, kit.makeTask('Walk', { goalId })),
  );
  expect(advancing).toEqual(['g-active']);
});
