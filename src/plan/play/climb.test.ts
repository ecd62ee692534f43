import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeList, makePlan, makeTask } from '#kit/plans.ts';
import type { GoalMeasure } from '#plan/document/goal-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { activeGoalsByOrder, climbModel } from './climb.ts';

beforeEach(() => setClock('2026-09-01T09:00:00Z'));

const training = makeList('Training', { servesGoalId: 'g-run' });

function climbOf(measure: GoalMeasure, tasks: Task[] = []) {
  const goal = makeGoal('Run', { measure, targetDate: '2026-11-03' });
  const { camps, ...climb } = climbModel(makePlan({ goals: [goal], lists: [training], tasks }), goal);
  return { ...climb, camps: camps.map(({ s, label, reached }) => [Number(s.toFixed(3)), label, reached]) };
}

const km = { kind: 'quantity', unit: 'km', start: 0, current: 50, target: 100, milestoneStep: 25 } as const;
const rating = { kind: 'state', question: '', start: 2, current: 4, target: 5 } as const;

test('a number climbs from its start past its marks to its target, up or down', () => {
  expect(climbOf(km)).toEqual({
    s: 0.5,
    camps: [
      [0.25, '25 km', true],
      [0.5, '50 km', true],
      [0.75, '75 km', false],
    ],
    base: '0 km',
    summit: '100 km · by Nov 3',
    status: '50 km · 50%',
    done: false,
  });
  const lighter = climbOf({ ...km, unit: '', start: 90, current: 82.5, target: 80, milestoneStep: null });
  expect(lighter).toMatchObject({ s: 0.75, base: '90', status: '82.5 · 75%' });
  expect(lighter.camps).toEqual([
    [0.25, '87.5', true],
    [0.5, '85', true],
    [0.75, '82.5', true],
  ]);
  expect(climbOf({ ...km, current: 120 })).toMatchObject({ s: 1, done: true });
});

test('a rating has a camp at each whole step, or at the quarters of a single one', () => {
  expect(climbOf(rating).camps).toEqual([
    [0.333, '3 / 5', true],
    [0.667, '4 / 5', true],
  ]);
  expect(climbOf({ ...rating, start: 3, current: 3, target: 4 }).camps.map(([, label]) => label)).toEqual([
    '3.3 / 5',
    '3.5 / 5',
    '3.8 / 5',
  ]);
});

test('criteria and tasks lead up to the last stretch, which is climbed once the person calls the goal reached', () => {
  const criteria = ['Sleep', 'Eat', 'Walk'].map((text, at) => ({ id: text, text, met: at < 2 }));
  const felt = (feltMet: boolean | null) =>
    climbOf({ kind: 'criteria', question: 'Fit?', criteria, feltMet, lastAskedAt: null });
  expect(felt(null)).toMatchObject({ s: 0.5, summit: 'Fit? · by Nov 3', status: '2 of 3 milestones' });
  expect(felt(null).camps[1]).toEqual([0.5, 'Eat', true]);
  expect(felt(true)).toMatchObject({ s: 1, done: true });

  const tasks = [
    makeTask('a', { goalId: 'g-run', status: 'done' }),
    makeTask('b', { listId: training.id, status: 'done' }),
  ];
  const dropped = makeTask('c', { goalId: 'g-run', status: 'released' });
  expect(climbOf({ kind: 'binary', done: false }, [...tasks, dropped])).toMatchObject({
    s: 0.9,
    status: '2 of 2 tasks',
    done: false,
  });
  expect(climbOf({ kind: 'binary', done: true })).toMatchObject({ s: 1, status: 'No tasks yet', done: true });
  expect(climbOf({ kind: 'binary', done: false })).toMatchObject({ s: 0 });
});

test('only goals that are being worked on are offered, in their order', () => {
  const goals = [
    makeGoal('Second', { order: 2 }),
    makeGoal('Kept up', { status: 'maintaining' }),
    makeGoal('Put away', { archivedAt: '2026-01-01T00:00:00Z' }),
    makeGoal('First', { order: 1 }),
  ];
  expect(activeGoalsByOrder(makePlan({ goals })).map(({ title }) => title)).toEqual(['First', 'Second']);
});
