import { beforeEach, expect, test } from 'vitest';
import type { Weekday } from '#foundation/basic-types.ts';
import { setClock } from '#kit/clock.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';
import { dayAndTimeText, everyDaysText, repeatSentence } from './proposal-words.ts';

beforeEach(() => setClock('2026-03-04T10:00:00Z'));

test.each<[Weekday[], string]>([
  [[1, 2, 3, 4, 5], 'Every weekday'],
  [[0, 6], 'Every weekend'],
  [[0, 1, 3], 'Every Mon, Wed, Sun'],
])('the days %j', (days, text) => {
  expect(everyDaysText(days)).toBe(text);
});

test.each<[Pick<RepeatRule, 'unit' | 'n' | 'days'>, string]>([
  [{ unit: 'week', n: 1, days: [1, 2, 3, 4, 5] }, 'Repeats every weekday'],
  [{ unit: 'week', n: 1, days: [0, 6] }, 'Repeats every weekend'],
  [{ unit: 'week', n: 2, days: [1, 2, 3, 4, 5] }, 'Repeats every 2 weeks on weekdays'],
  [{ unit: 'week', n: 2, days: [1, 3] }, 'Repeats every 2 weeks on Mon, Wed'],
  [{ unit: 'week', n: 1 }, 'Repeats every week'],
  [{ unit: 'month', n: 3 }, 'Repeats every 3 months'],
])('the rule %j', (rule, text) => {
  expect(repeatSentence(rule)).toBe(text);
});

test.each<[string, string | undefined, string | undefined, string]>([
  ['2026-03-04', undefined, undefined, 'Today, all day'],
  ['2026-03-05', '09:00', '10:30', 'Tomorrow 9 AM–10:30 AM'],
  ['2026-03-09', '14:00', undefined, 'Monday Mar 9th 2 PM'],
])('%s from %s to %s', (day, start, end, text) => {
  expect(dayAndTimeText(day, start, end)).toBe(text);
});
