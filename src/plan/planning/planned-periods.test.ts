import { expect, onTestFinished, test } from 'vitest';
import { setClockPrefs } from '#foundation/dates.ts';
import { makePlan } from '#kit/plans.ts';
import { plannedDaysWith, plannedMonthsWith, plannedWeeksWith, weekToPlan } from './planned-periods.ts';

test('at the weekend the next week is the one to plan, whichever day it starts on', () => {
  expect(['2024-01-03', '2024-01-06', '2024-01-07'].map(weekToPlan)).toEqual([
    '2024-01-01',
    '2024-01-08',
    '2024-01-08',
  ]);
  setClockPrefs(null, undefined, 0);
  onTestFinished(() => setClockPrefs());
  expect(['2024-01-06', '2024-01-07'].map(weekToPlan)).toEqual(['2024-01-07', '2024-01-07']);
});

test('adding a mark removes those that are too old to matter', () => {
  const today = '2024-05-20';
  const plan = makePlan({
    settings: {
      plannedDays: ['2024-05-05', '2024-05-20', '2024-05-06'],
      plannedWeeks: ['2024-03-20', '2024-03-21'],
      plannedMonths: ['2023-04', '2023-05'],
    },
  });
  expect(plannedDaysWith(plan, '2024-05-19', today)).toEqual(['2024-05-06', '2024-05-19', '2024-05-20']);
  expect(plannedWeeksWith(plan, '2024-05-20', today)).toEqual(['2024-03-21', '2024-05-20']);
  expect(plannedMonthsWith(plan, today, today)).toEqual(['2023-05', '2024-05']);
});
