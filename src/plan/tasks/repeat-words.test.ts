import { describe, expect, test } from 'vitest';
import type { RepeatRule } from '#plan/document/task-types.ts';
import type { RepeatRuleDraft } from './repeat-rules.ts';
import { describeRepeatRule, parseRepeatRule, repeatBadge } from './repeat-words.ts';

const fixed = { unit: 'month', n: 1, fixed: true } as const;
const lastDay = { ...fixed, monthMode: 'lastDay' } as const;

test.each<[string, Partial<RepeatRule>]>([
  ['Daily', { unit: 'day', n: 1 }],
  ['each day.', { unit: 'day', n: 1 }],
  ['weekends', { unit: 'week', n: 1, days: [0, 6] }],
  ['every other year', { unit: 'year', n: 2 }],
  ['every 0 days', { unit: 'day', n: 1 }],
  ['every 2 weeks', { unit: 'week', n: 2 }],
  ['every week on mon, wed', { unit: 'week', n: 1, days: [1, 3] }],
  ['every other week on thu & mon', { unit: 'week', n: 2, days: [1, 4] }],
  ['tuesdays and thursdays', { unit: 'week', n: 1, days: [2, 4] }],
  ['end of the month', lastDay],
  ['every end of the month', lastDay],
  ['last day of the month', lastDay],
  ['every month on the last day', lastDay],
  ['every 3 months on the last day', { ...lastDay, n: 3 }],
  ['first monday of each month', { ...fixed, monthMode: 'weekday', weekOfMonth: 1, weekday: 1 }],
  ['every last friday', { ...fixed, monthMode: 'weekday', weekOfMonth: 5, weekday: 5 }],
  ['the 15th of every month', { ...fixed, monthMode: 'date', dayOfMonth: 15 }],
  ['every 2 months on the 1st', { ...fixed, n: 2, monthMode: 'date', dayOfMonth: 1 }],
])('"%s" is read as a rule', (typed, rule) => {
  expect(parseRepeatRule(typed)).toEqual({ ...rule, from: 'scheduled' });
});

test.each([
  '',
  ' . ',
  'sometimes',
  'weekly on monday',
  'every 32nd',
  '5th monday',
  'every 2 days on monday',
  'every 2 weeks on the 1st',
  'every and',
  'constructor',
  'every 99999999999 days',
])('"%s" is not a rule', (typed) => {
  expect(parseRepeatRule(typed)).toBeNull();
});

describe('a rule in words', () => {
  test.each<[string, RepeatRuleDraft, string | null]>([
    ['Every day', { unit: 'day' }, null],
    ['Every 3 days, counted from when it is done', { unit: 'day', n: 3, from: 'completed' }, null],
    ['Every weekday', { unit: 'week', days: [1, 2, 3, 4, 5] }, null],
    ['Every Monday and Thursday', { unit: 'week', days: [1, 4] }, null],
    ['Every 2 weeks on Mon, Wed, Fri', { unit: 'week', n: 2, days: [1, 3, 5] }, null],
    ['Every week, 12 times', { unit: 'week', count: 12 }, null],
    ['Every week, until 2026-05-01', { unit: 'week', count: 12, until: '2026-05-01' }, null],
    ['Every month', { unit: 'month' }, null],
    ['Every 2 months on the last day', { ...lastDay, n: 2 }, null],
    ['Every month on the last Friday', { ...fixed, monthMode: 'weekday', weekOfMonth: 5, weekday: 5 }, null],
    ['Every month on the 2nd', { ...fixed, monthMode: 'date', dayOfMonth: 2 }, '2026-03-05'],
    ['Every month on the first Thursday', { unit: 'month', monthMode: 'weekday' }, '2026-03-05'],
    ['Every 3 months on the 31st', { unit: 'month', n: 3, dayOfMonth: 31 }, '2026-02-28'],
    ['Every year', { unit: 'year' }, '2026-03-05'],
  ])('%s', (text, rule, day) => {
    expect(describeRepeatRule(rule, day)).toBe(text);
  });

  test('the short form for chips', () => {
    expect(repeatBadge({ unit: 'day', n: 1 })).toBe('↻ d');
    expect(repeatBadge({ unit: 'month', n: 3 })).toBe('↻ 3mo');
  });
});
