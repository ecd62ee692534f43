/*
 * Checks which habits a day gets as its own and which are merely offered. One plan holds a habit
 * for each reason to be offered or left out, so that a single call shows the choice, the wording
 * and the order.
 */
import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeHabit, makePlan } from '#kit/plans.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import { dayHabitPlan } from './suggested-habits.ts';

// A Wednesday.
const today = '2026-03-04';
beforeEach(() => setClock(`${today}T12:00:00Z`));

/**
 * Such long turns aren't overdue here, so habitNudge stays silent and the two quiet weeks alone
 * decide.
 */
const every = (everyDays: number): Partial<Habit> => ({ recurrence: { kind: 'after', everyDays } });

test('besides its own habits, a day is offered those that were not done for two weeks, the longest first', () => {
  const done = (habitId: string, date: string) => ({ habitId, date, state: 'done' as const, markedAt: date });
  const plan = makePlan({
    habits: [
      makeHabit('Daily'),
      makeHabit('Resting', every(30)),
      makeHabit('Done lately', every(30)),
      makeHabit('Paused', { pausedFrom: '2026-03-01', pausedUntil: '2026-03-10' }),
      makeHabit('Let go', { ...every(30), status: 'released' }),
      makeHabit('On Sundays', { ...every(30), planDays: [0] }),
      makeHabit('Longer ago', every(60)),
    ],
    habitEntries: [
      done('hb-resting', '2026-02-12'),
      done('hb-done-lately', '2026-02-20'),
      done('hb-let-go', '2026-02-12'),
      done('hb-on-sundays', '2026-02-12'),
      done('hb-longer-ago', '2026-02-01'),
    ],
  });
  // "Done lately" is 12 days back, short of 14, and "On Sundays" doesn't fit a Wednesday.
  const { day, suggested } = dayHabitPlan(plan, today);
  expect(day.map(({ label }) => label)).toEqual(['Daily']);
  expect(suggested.map(({ habit, why }) => [habit.label, why])).toEqual([
    ['Longer ago', 'Not done in 31 days'],
    ['Resting', 'Not done in 20 days'],
  ]);
});
