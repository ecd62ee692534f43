import { describe, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';
import {
  buildRepeatLines,
  defaultRepeatForm,
  endRuleBefore,
  parseRepeatForm,
  type RepeatForm,
  repeatRuleToRrule,
  rruleSummary,
} from './repeat-lines.ts';

// Monday, the second and the last Tuesday, and a Friday in the last week, all of March 2026.
const monday = '2026-03-02';
const secondTuesday = '2026-03-10';
const lastFriday = '2026-03-27';

const rebuild = (lines: string[], day: string, allDay = false) =>
  buildRepeatLines({ ...parseRepeatForm(lines, day), startDate: day, allDay });

describe('rules that the form can show', () => {
  test.each<[string, string, Partial<RepeatForm>, string?]>([
    ['FREQ=DAILY', monday, { freq: 'DAILY', unit: 'DAILY' }],
    ['FREQ=WEEKLY', monday, { freq: 'WEEKLY', byDay: ['MO'] }, 'FREQ=WEEKLY;BYDAY=MO'],
    ['FREQ=WEEKLY;BYDAY=TU', monday, { freq: 'CUSTOM', byDay: ['TU'] }],
    ['FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR', monday, { freq: 'WEEKDAYS' }],
    ['FREQ=WEEKLY;INTERVAL=2;BYDAY=MO,TU,WE,TH,FR', monday, { freq: 'CUSTOM', interval: 2 }],
    ['FREQ=WEEKLY;BYDAY=SU,MO;WKST=MO', monday, { freq: 'CUSTOM', weekStart: 'MO' }],
    ['FREQ=MONTHLY;BYMONTHDAY=2', monday, { freq: 'MONTHLY', monthMode: 'day' }],
    ['FREQ=MONTHLY;BYDAY=2TU', secondTuesday, { freq: 'MONTHLY_NTH', monthMode: 'nth' }],
    ['FREQ=MONTHLY;BYDAY=-1FR', lastFriday, { freq: 'MONTHLY_LAST', monthMode: 'last' }],
    ['FREQ=YEARLY;INTERVAL=3', monday, { freq: 'CUSTOM', unit: 'YEARLY', interval: 3 }],
    ['FREQ=DAILY;UNTIL=20260331T235959Z', monday, { endsKind: 'on', until: '2026-03-31' }],
    ['FREQ=DAILY;COUNT=5', monday, { endsKind: 'after', count: 5 }],
    ['FREQ=DAILY;COUNT=0', monday, { endsKind: 'after', count: 13 }, 'FREQ=DAILY;COUNT=13'],
    [
      'FREQ=DAILY;COUNT=5;UNTIL=20260331T235959Z',
      monday,
      { endsKind: 'on' },
      'FREQ=DAILY;UNTIL=20260331T235959Z',
    ],
  ])('%s', (rule, day, fields, written = rule) => {
    const lines = [`RRULE:${rule}`, 'EXDATE:20260309T090000Z'];
    expect(parseRepeatForm(lines, day)).toMatchObject(fields);
    expect(rebuild(lines, day)).toEqual([`RRULE:${written}`, lines[1]]);
  });

  test('an all-day series ends on a day without a time', () => {
    expect(rebuild(['RRULE:FREQ=DAILY;UNTIL=20260331T235959Z'], monday, true)).toEqual([
      'RRULE:FREQ=DAILY;UNTIL=20260331',
    ]);
  });

  test('the last weekday of a month is counted from its start once the event leaves the last week', () => {
    const form: RepeatForm = {
      ...defaultRepeatForm(monday),
      freq: 'CUSTOM',
      unit: 'MONTHLY',
      monthMode: 'last',
    };
    expect(buildRepeatLines({ ...form, startDate: secondTuesday, allDay: false })).toEqual([
      'RRULE:FREQ=MONTHLY;BYDAY=2TU',
    ]);
  });

  test('an event without a rule does not repeat', () => {
    expect(parseRepeatForm(undefined, monday)).toEqual(defaultRepeatForm(monday));
    expect(parseRepeatForm(['EXDATE:20260309'], monday)).toEqual(defaultRepeatForm(monday));
    expect(rebuild([], monday)).toBeUndefined();
  });
});

test.each([
  ['FREQ=HOURLY', monday],
  ['FREQ=MONTHLY;BYMONTH=3', monday],
  ['FREQ=DAILY;BYDAY=MO', monday],
  ['FREQ=YEARLY;BYMONTHDAY=2', monday],
  ['FREQ=WEEKLY;BYDAY=1MO', monday],
  ['FREQ=MONTHLY;BYMONTHDAY=2,16', monday],
  ['FREQ=MONTHLY;BYMONTHDAY=-1', monday],
  ['FREQ=MONTHLY;BYDAY=MO', monday],
  ['FREQ=MONTHLY;BYDAY=1MO,3MO', monday],
  ['FREQ=MONTHLY;BYDAY=1MO;BYMONTHDAY=2', monday],
  ['FREQ=MONTHLY;BYDAY=3MO', monday],
  ['FREQ=MONTHLY;BYDAY=-1FR', '2026-03-20'],
  ['FREQ=MONTHLY;BYDAY=-3MO', '2026-03-16'],
])('a rule that the form cannot show is kept as it is: %s', (rule, day) => {
  const lines = ['EXDATE:20260309', `RRULE:${rule}`];
  expect(parseRepeatForm(lines, day).freq).toBe('KEEP');
  expect(rebuild(lines, day)).toEqual(lines);
});

test('two rules are kept as they are', () => {
  const lines = ['RRULE:FREQ=DAILY', 'RRULE:FREQ=WEEKLY', 'EXDATE:20260309'];
  expect(rebuild(lines, monday)).toEqual(lines);
});

test.each([
  ['FREQ=DAILY', monday, 'Daily'],
  ['FREQ=WEEKLY', monday, 'Weekly on Monday'],
  ['FREQ=WEEKLY;BYDAY=MO,TU,WE,TH,FR', monday, 'Every weekday (Monday to Friday)'],
  [
    'FREQ=WEEKLY;INTERVAL=2;BYDAY=MO,TH;UNTIL=20260306T235959Z',
    monday,
    'Every 2 weeks on Monday, Thursday, until Friday Mar 6th',
  ],
  ['FREQ=MONTHLY', secondTuesday, 'Monthly on day 10'],
  ['FREQ=MONTHLY;BYMONTHDAY=-1', '2026-03-31', 'Monthly on the last day'],
  ['FREQ=MONTHLY;INTERVAL=3;BYDAY=2TU', monday, 'Every 3 months on the second Tuesday'],
  ['FREQ=MONTHLY;BYDAY=-1FR', monday, 'Monthly on the last Friday'],
  ['FREQ=MONTHLY;BYDAY=-2FR', monday, 'Monthly on the second to last Friday'],
  ['FREQ=MONTHLY;BYDAY=TU', secondTuesday, 'Monthly on the second Tuesday'],
  ['FREQ=YEARLY;COUNT=5', '2026-03-21', 'Annually on Mar 21st, 5 times'],
  ['FREQ=HOURLY;COUNT=5', monday, 'Repeats'],
])('%s reads as a sentence', (rule, day, sentence) => {
  setClock('2026-03-01T09:00:00Z');
  expect(rruleSummary(['EXDATE:20260309', `RRULE:${rule}`], day)).toBe(sentence);
});

test('a series is ended before a day, whatever ended it until then', () => {
  const lines = ['RRULE:FREQ=DAILY;COUNT=10;INTERVAL=2', 'EXDATE:20260309'];
  expect(endRuleBefore(lines, '2026-04-01', false)).toEqual([
    'RRULE:FREQ=DAILY;INTERVAL=2;UNTIL=20260331T235959Z',
    'EXDATE:20260309',
  ]);
  expect(endRuleBefore(['RRULE:FREQ=DAILY;UNTIL=20261231'], '2026-04-01', true)).toEqual([
    'RRULE:FREQ=DAILY;UNTIL=20260331',
  ]);
});

test.each<[string, Partial<RepeatRule>]>([
  ['FREQ=WEEKLY;INTERVAL=2;BYDAY=MO,SU', { unit: 'week', n: 2, days: [1, 0] }],
  ['FREQ=MONTHLY', { unit: 'month', monthMode: 'weekday', weekOfMonth: 2 }],
  ['FREQ=MONTHLY;BYMONTHDAY=-1', { unit: 'month', fixed: true, monthMode: 'lastDay' }],
  ['FREQ=MONTHLY;BYMONTHDAY=15', { unit: 'month', fixed: true, monthMode: 'date', dayOfMonth: 15 }],
  [
    'FREQ=MONTHLY;BYDAY=1TH',
    { unit: 'month', fixed: true, monthMode: 'weekday', weekOfMonth: 1, weekday: 4 },
  ],
  [
    'FREQ=MONTHLY;BYDAY=-1FR',
    { unit: 'month', fixed: true, monthMode: 'weekday', weekOfMonth: 5, weekday: 5 },
  ],
  ['FREQ=DAILY;COUNT=10', { unit: 'day', count: 10 }],
  ['FREQ=WEEKLY;UNTIL=20261212T235959Z', { unit: 'week', until: '2026-12-12' }],
])('a repeating task can become an event with the rule %s', (line, rule) => {
  expect(repeatRuleToRrule({ unit: 'day', n: 1, from: 'scheduled', ...rule })).toEqual([`RRULE:${line}`]);
});

test('the rule of an event on whole days ends without a time', () => {
  const rule = { unit: 'day', n: 1, from: 'scheduled', until: '2026-12-12' } as const;
  expect(repeatRuleToRrule(rule, true)).toEqual(['RRULE:FREQ=DAILY;UNTIL=20261212']);
});
