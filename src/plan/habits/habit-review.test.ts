/*
 * Checks the four-week review by building plans in memory and comparing the words, rates, order
 * and day states that come out. Both tests run against one fixed date, which is set as the clock
 * and also passed in as the day.
 */
import { beforeEach, expect, test } from 'vitest';
import { addDays } from '#foundation/dates.ts';
import { setClock } from '#kit/clock.ts';
import { makeHabit, makePlan } from '#kit/plans.ts';
import { longestStreak, reviewedHabits } from './habit-review.ts';

const today = '2026-03-28';

// The passed day alone is not enough, because livedDays and habitDayState also read todayKey().
beforeEach(() => setClock(`${today}T10:00:00Z`));

test('habits that are hard to keep come first, each with its word and its rate', () => {
  // Marks a habit as done on some of the last 28 days: on the latest ones, or on the earliest.
  const done = (habitId: string, count: number, isRecent = true) =>
    Array.from({ length: count }, (_, index) => ({
      habitId,
      date: addDays(today, isRecent ? -index : index - 27),
      state: 'done' as const,
    }));
  const plan = makePlan({
    habits: [
      makeHabit('Walk'),
      makeHabit('Paint', { createdAt: '2026-03-29' }),
      makeHabit('Read'),
      makeHabit('Rest', { pausedFrom: '2026-03-01', pausedUntil: '9999-12-31' }),
      makeHabit('Cook'),
      makeHabit('Write'),
      makeHabit('Old', { status: 'graduated' }),
    ],
    habitEntries: [
      ...done('hb-walk', 21),
      ...done('hb-read', 14),
      ...done('hb-cook', 4),
      ...done('hb-write', 25, false),
    ],
  });
  const reviewed = reviewedHabits(plan, today);
  // Groups follow the look, then the label, so Read precedes Write. Write has no mark today, so
  // its window shifts to February 28 through March 27: 25 of 28 days, with the 26th and 27th
  // missed.
  expect(reviewed.map(({ habit, word, rate }) => `${habit.label}: ${word} ${rate}`)).toEqual([
    'Cook: Behind 14% · 4/28 days',
    'Read: Slipping 50% · 14/28 days',
    'Write: Missed twice in a row 89% · 25/28 days',
    'Paint: New —',
    'Rest: Paused —',
    'Walk: On track 75% · 21/28 days',
  ]);
  expect(longestStreak(plan, today)).toMatchObject({ days: 25, habit: { label: 'Write' } });
  // Only a run above zero can be picked.
  expect(longestStreak(makePlan(), today)).toBeUndefined();
});

test('the days before a habit began are told apart from those on which it was not done', () => {
  const plan = makePlan({
    habits: [makeHabit('Sing', { createdAt: '2026-03-26' }), makeHabit('Swim', { createdAt: today })],
    habitEntries: [{ habitId: 'hb-sing', date: '2026-03-27', state: 'done' }],
  });
  // Sing is judged on the 26th and 27th only, which gives 1/2. Swim has no judged day left.
  const [sing, swim] = reviewedHabits(plan, today);
  // Today does not count as missed yet.
  expect([sing?.rate, swim?.word]).toEqual(['50% · 1/2 days', 'New']);
  expect(sing?.days).toHaveLength(28);
  expect(sing?.days.slice(-4)).toEqual(['before', 'missed', 'done', 'unknown']);
});
