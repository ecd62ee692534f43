import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { Goal, GoalMeasure, QuantityMeasure } from '#plan/document/goal-types.ts';

beforeEach(() => setClock('2026-03-04T10:00:00.000Z'));

const quantity = (start: number, target: number): QuantityMeasure => ({
  kind: 'quantity',
  unit: 'km',
  start,
  current: start,
  target,
  milestoneStep: null,
});

function runner(fields: Partial<Goal> = {}) {
  const store = makeStore({ goals: [makeGoal('Run', { measure: quantity(0, 10), ...fields })] });
  const logged = () => store.data.goals[0]?.measureLog?.map(({ value }) => value) ?? [];
  return { store, logged, status: () => store.data.goals[0]?.status };
}

test('the log of a goal begins where it stood and notes progress only', () => {
  const { store, logged } = runner();
  store.updateGoal('g-run', { measure: { ...quantity(2, 10), current: 3 } });
  expect(logged()).toEqual([]);
  store.setGoalCurrent('g-run', 4);
  store.setGoalCurrent('g-run', 4);
  expect(store.data.goals[0]?.measureLog).toEqual([
    { at: '2026-03-04T09:59:59.000Z', value: 3, kind: 'quantity', unit: 'km' },
    { at: '2026-03-04T10:00:00.000Z', value: 4, kind: 'quantity', unit: 'km' },
  ]);
  store.addToMeasure('g-run', 2);
  store.addToMeasure('g-run', Number.NaN);
  expect(logged()).toEqual([3, 4, 6]);
  // Years of them are kept.
  for (let value = 1; value <= 400; value++) store.setGoalCurrent('g-run', -value);
  expect([logged().length, logged()[0], logged().at(-1)]).toEqual([403, 3, -400]);
});

test('setting a goal to its starting value is not logged as progress', () => {
  const { store, logged } = runner({ measure: { ...quantity(3200, 15000), current: 0 } });
  for (const value of [3200, 6200]) store.setGoalCurrent('g-run', value);
  expect(logged()).toEqual([3200, 6200]);
});

test.each([
  ['before the first value', [{ start: 100 }, { current: 150 }]],
  ['after it', [{ current: 150 }, { start: 100 }]],
])('a start that is set %s is where the goal began', (_, changes) => {
  const { store, logged } = runner({ measure: quantity(0, 200) });
  for (const change of changes) {
    store.updateGoal('g-run', {
      measure: { ...(store.data.goals[0]?.measure as QuantityMeasure), ...change },
    });
  }
  expect(logged()).toEqual([100, 150]);
});

test('the right value reopens a goal that a slip had achieved, and its day is that of the last time it was achieved', () => {
  const { store, status } = runner();
  store.setGoalCurrent('g-run', 50);
  store.updateGoal('g-run', { achievedAt: '2026-03-04' });
  store.setGoalCurrent('g-run', 5);
  expect([status(), store.data.goals[0]?.achievedAt]).toEqual(['active', null]);
  store.moveGoal('g-run', 'achieved');
  store.setGoalCurrent('g-run', 6);
  expect([status(), store.data.goals[0]?.achievedAt]).toEqual(['achieved', '2026-03-04']);
  setClock('2026-04-01T10:00:00.000Z');
  store.moveGoal('g-run', 'dream');
  store.moveGoal('g-run', 'achieved');
  expect(store.data.goals[0]?.achievedAt).toBe('2026-04-01');
});

test.each<[string, GoalMeasure, value: number | boolean, expected: Partial<Goal>]>([
  [
    'stays achieved with a lower number',
    { ...quantity(0, 10), current: 10 },
    5,
    { status: 'achieved', achievedAt: '2026-02-10' },
  ],
  ['is active when “Done” is taken back', { kind: 'binary', done: true }, false, { status: 'active' }],
])('a goal that was achieved weeks ago %s', (_, measure, value, expected) => {
  const { store } = runner({ measure, status: 'achieved', achievedAt: '2026-02-10' });
  store.setGoalCurrent('g-run', value);
  expect(store.data.goals[0]).toMatchObject(expected);
});

const far = { id: 'c-far', text: 'Far', met: true };

test.each<[GoalMeasure, value: number | boolean, reopened: object]>([
  [{ kind: 'binary', done: false }, true, { done: false }],
  [
    { kind: 'criteria', question: '', criteria: [far], feltMet: null, lastAskedAt: null },
    true,
    { criteria: [far], feltMet: null },
  ],
  [quantity(0, 10), 10, { current: 10 }],
])('a goal that is pursued again isn’t said to be done any more: $kind', (measure, value, reopened) => {
  const { store, status } = runner({ measure });
  const reach = () => {
    // Each does nothing for the goals of the other.
    store.setGoalCurrent('g-run', value);
    store.setFeltMet('g-run', true);
    return status();
  };
  expect(reach()).toBe('achieved');
  store.updateGoal('g-run', { status: 'active' });
  expect(store.data.goals[0]?.measure).toMatchObject(reopened);
  expect(reach()).toBe('achieved');
});

test('a slip can be corrected wherever the goal is changed, and a goal achieved by hand stays achieved', () => {
  const { store, status } = runner();
  store.setGoalCurrent('g-run', 50);
  store.updateGoal('g-run', { measure: { ...quantity(0, 10), current: 5 } });
  expect(status()).toBe('active');
  store.moveGoal('g-run', 'achieved');
  store.updateGoal('g-run', { measure: { ...quantity(0, 20), current: 5 } });
  expect(status()).toBe('achieved');

  const felt = runner({
    measure: { kind: 'criteria', question: '', criteria: [], feltMet: null, lastAskedAt: null },
  });
  const stages = [true, false].map((answer) => {
    felt.store.setFeltMet('g-run', answer);
    return felt.status();
  });
  expect(stages).toEqual(['achieved', 'active']);
});

test.each<[string, Partial<Goal>, value: number | boolean, Goal['status']]>([
  ['a number that goes up', {}, 10, 'achieved'],
  ['a number that goes down', { measure: quantity(100, 80) }, 79, 'achieved'],
  ['a number on its way down', { measure: quantity(100, 80) }, 81, 'active'],
  ['a number without a way to go', { measure: quantity(5, 5) }, 9, 'active'],
  ['a goal kept up', { status: 'maintaining' }, 10, 'maintaining'],
  ['done or not', { measure: { kind: 'binary', done: false } }, true, 'achieved'],
])('%s: an active goal is achieved when its measure is', (_, fields, value, expected) => {
  const { store, status } = runner(fields);
  store.setGoalCurrent('g-run', value);
  expect(status()).toBe(expected);
});

test('an achieved goal that gets another measure is active until it reaches that one', () => {
  const { store, logged, status } = runner();
  store.addToMeasure('g-run', 10);
  expect(status()).toBe('achieved');
  store.setMeasureKind('g-run', 'quantity');
  expect(store.canUndo).toBe(false);
  store.setMeasureKind('g-run', 'criteria');
  expect([status(), logged()]).toEqual(['active', [0, 10]]);

  const criterion = { id: 'c-far', text: 'Far', met: false };
  store.updateGoal('g-run', {
    measure: { kind: 'criteria', question: '', criteria: [criterion], feltMet: null, lastAskedAt: null },
  });
  store.toggleCriterion('g-run', 'c-far');
  expect(status()).toBe('active');
  store.setFeltMet('g-run', true);
  expect(store.data.goals[0]).toMatchObject({
    status: 'achieved',
    measure: { criteria: [{ met: true }], feltMet: true, lastAskedAt: '2026-03-04' },
  });
});
