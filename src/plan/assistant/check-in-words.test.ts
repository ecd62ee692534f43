/*
 * Checks how the days and times of check-ins and routines are put in words, including where the
 * two differ for the same days.
 */
import { expect, test } from 'vitest';
import type { Weekday } from '#foundation/basic-types.ts';
import type { AssistantRoutine } from '#plan/document/settings-types.ts';
import { checkInDaysText, checkInSlotText, routineScheduleText } from './check-in-words.ts';

test.each<[days: Weekday[] | undefined, checkIn: string, routine: string]>([
  [undefined, 'every day', 'Every day'],
  [[], 'every day', 'Every day'],
  [[0, 1, 2, 3, 4, 5, 6], 'every day', 'Every day'],
  [[5, 4, 3, 2, 1], 'weekdays', 'Weekdays'],
  [[6, 0], 'weekends', 'Sun, Sat'],
  [[4, 2], 'Tue, Thu', 'Tue, Thu'],
])('the days %j read “%s” and “%s”', (days, checkIn, routine) => {
  // The first row leaves the key out, as in a check-in without stored days.
  expect(checkInDaysText({ slot: 'own', ...(days && { days }) })).toBe(checkIn);
  const daily = { every: 'day', days: days ?? [], day: 5 } as unknown as AssistantRoutine;
  expect(routineScheduleText(daily)).toBe(routine);
  // A weekly routine goes by `day`, here 5 for Friday, and ignores the list.
  expect(routineScheduleText({ ...daily, every: 'week' })).toBe('Every Fri');
  expect(checkInDaysText({ slot: 'weekly', ...(days && { days }) })).toBe('');
});

test('a check-in with a message of its own tells its time', () => {
  // Without a time of its own, it falls back to 18:00.
  expect(checkInSlotText({ slot: 'own', at: null })).toBe('on its own at 18:00');
  expect(checkInSlotText({ slot: 'own', at: '07:15' })).toBe('on its own at 07:15');
  expect(checkInSlotText({ slot: 'midday', at: null })).toBe('midday');
});
