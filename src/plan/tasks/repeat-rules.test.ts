import fc from 'fast-check';
import { describe, expect, test } from 'vitest';
import { addDays, weekdayOf } from '#foundation/dates.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';
import {
  anchorRepeatToDate,
  firstRepeatDayFrom,
  isRepeatDay,
  monthRepeatDay,
  nextAfterDone,
  nextRepeatDate,
  normalizeRepeatRule,
  type RepeatRuleDraft,
  repeatPinsDays,
} from './repeat-rules.ts';

const monthly = (rule: Partial<RepeatRule> = {}): RepeatRuleDraft => ({ unit: 'month', n: 1, ...rule });

describe('the days of a rule', () => {
  test.each<[string, RepeatRuleDraft, string, string[]]>([
    ['every third day', { unit: 'day', n: 3 }, '2026-02-27', ['2026-03-02', '2026-03-05']],
    ['a week without weekdays', { unit: 'week', n: 2 }, '2026-01-05', ['2026-01-19', '2026-02-02']],
    [
      'listed weekdays follow each other; the interval counts between weeks',
      { unit: 'week', n: 2, days: [3, 1] },
      '2026-01-05',
      ['2026-01-07', '2026-01-19', '2026-01-21'],
    ],
    [
      'the 31st comes back after a short month',
      monthly({ dayOfMonth: 31, weekOfMonth: 5 }),
      '2026-01-31',
      ['2026-02-28', '2026-03-31', '2026-04-30'],
    ],
    [
      'the fourth Monday',
      monthly({ monthMode: 'weekday' }),
      '2026-01-26',
      ['2026-02-23', '2026-03-23', '2026-04-27'],
    ],
    [
      'the last Friday, also where it is the fourth',
      monthly({ monthMode: 'weekday', weekOfMonth: 5 }),
      '2026-01-30',
      ['2026-02-27', '2026-03-27', '2026-04-24', '2026-05-29'],
    ],
    [
      'a fixed 15th: the one ahead in the same month first, then every second month',
      monthly({ n: 2, fixed: true, monthMode: 'date', dayOfMonth: 15 }),
      '2026-01-10',
      ['2026-01-15', '2026-03-15'],
    ],
    [
      'a fixed second Tuesday',
      monthly({ fixed: true, monthMode: 'weekday', weekday: 2, weekOfMonth: 2 }),
      '2026-01-20',
      ['2026-02-10', '2026-03-10'],
    ],
    [
      'the last day',
      monthly({ fixed: true, monthMode: 'lastDay' }),
      '2028-01-31',
      ['2028-02-29', '2028-03-31'],
    ],
    [
      'February 29',
      { unit: 'year', n: 1, dayOfMonth: 29 },
      '2028-02-29',
      ['2029-02-28', '2030-02-28', '2031-02-28', '2032-02-29'],
    ],
  ])('%s', (_, rule, start, dates) => {
    expect(dates.map((_date, index) => nextRepeatDate(rule, dates[index - 1] ?? start))).toEqual(dates);
  });

  test('whatever numbers a rule contains, its next day is a valid later day, or there is none', () => {
    const rules = fc.record(
      {
        unit: fc.constantFrom<RepeatRule['unit']>('day', 'week', 'month', 'year'),
        n: fc.oneof(fc.integer({ min: -3, max: 40 }), fc.constantFrom(1e5, 1e11, 1e300, Number.NaN)),
        days: fc.array(fc.integer({ min: -1, max: 8 }), { maxLength: 4 }),
        monthMode: fc.constantFrom('date' as const, 'weekday' as const, 'lastDay' as const),
        dayOfMonth: fc.integer({ min: 0, max: 33 }),
        weekOfMonth: fc.integer({ min: 0, max: 6 }),
        weekday: fc.integer({ min: 0, max: 6 }),
        fixed: fc.constant(true as const),
      },
      { requiredKeys: ['unit'] },
    );
    const days = fc
      .oneof(fc.integer({ min: 0, max: 60_000 }), fc.integer({ min: 2_913_000, max: 2_921_939 }))
      .map((n) => addDays('2000-01-01', n));
    fc.assert(
      fc.property(rules, days, (rule, day) => {
        const next = nextRepeatDate(rule, day);
        if (next === null) return;
        expect(next).toMatch(/^\d{4}-\d{2}-\d{2}$/);
        expect(addDays(next, 0)).toBe(next);
        expect(next > day).toBe(true);
        if (repeatPinsDays(normalizeRepeatRule(rule))) {
          expect(isRepeatDay(rule, next)).toBe(true);
          expect(firstRepeatDayFrom(rule, next)).toBe(next);
        }
      }),
      { numRuns: 2000 },
    );
  });

  test('there is no next day after the year 9999', () => {
    for (const unit of ['day', 'week', 'month', 'year'] as const) {
      expect(nextRepeatDate({ unit, n: 99_999_999_999 }, '2026-01-01')).toBeNull();
    }
    expect(nextAfterDone({ unit: 'year', n: 9000 }, '2026-01-01', '2026-01-01')).toBeNull();
  });
});

test('a month index outside the year means a month of another year', () => {
  const last = normalizeRepeatRule(monthly({ fixed: true, monthMode: 'lastDay' }));
  expect(monthRepeatDay(last, 2025, 13)).toBe('2026-02-28');
  expect(monthRepeatDay(last, 2025, -1)).toBe('2024-12-31');
});

test('a rule is anchored to the day of its task unless it names its own', () => {
  const rule = normalizeRepeatRule(monthly());
  expect(anchorRepeatToDate(rule, '2026-01-31')).toMatchObject({ dayOfMonth: 31, weekOfMonth: 5 });
  expect(anchorRepeatToDate({ ...rule, dayOfMonth: 31 }, '2026-02-28').dayOfMonth).toBe(31);
  expect(anchorRepeatToDate({ ...rule, dayOfMonth: 31 }, '2026-02-27').dayOfMonth).toBe(27);
  const yearly = anchorRepeatToDate({ ...rule, unit: 'year' }, '2026-05-09');
  expect(yearly).toEqual({ ...rule, unit: 'year', dayOfMonth: 9 });
  const fixed: RepeatRule = { ...rule, fixed: true };
  expect(anchorRepeatToDate(fixed, '2026-01-31')).toBe(fixed);
  expect(anchorRepeatToDate(rule, null)).toBe(rule);
});

test('only the fields that the unit uses are stored, with valid numbers', () => {
  const everything: RepeatRuleDraft = {
    unit: 'day',
    n: 0.4,
    days: [5, 1, 9, 1],
    monthMode: 'weekday',
    dayOfMonth: 15,
    weekOfMonth: 2,
    fixed: true,
    weekday: 3,
    count: 0,
  };
  const ending = { from: 'scheduled', until: null, count: 1 };
  expect(normalizeRepeatRule(everything)).toEqual({ unit: 'day', n: 1, days: [1, 5], ...ending });
  expect(normalizeRepeatRule({ ...everything, unit: 'year', days: [] })).toEqual({
    unit: 'year',
    n: 1,
    dayOfMonth: 15,
    ...ending,
  });
  expect(normalizeRepeatRule({ ...everything, unit: 'month', fixed: null })).not.toHaveProperty('weekday');
});

describe('after a task was done', () => {
  const [monday, wednesday] = ['2026-01-05', '2026-01-07'];
  const daily: RepeatRuleDraft = { unit: 'day', n: 1 };

  test('it comes back on the first day of its rule that is not past', () => {
    expect(nextAfterDone(daily, monday, wednesday, 4)).toEqual({ date: wednesday, doneCount: 5 });
    expect(nextAfterDone({ ...daily, from: 'completed' }, monday, wednesday)?.date).toBe('2026-01-08');
    expect(nextAfterDone(daily, null, wednesday)?.date).toBe('2026-01-08');
    expect(nextAfterDone(daily, '2016-01-04', wednesday)?.date).toBe(wednesday);
  });

  test('a monthly task that counts from when it was done does not return to its old day of the month', () => {
    const rule = monthly({ from: 'completed', dayOfMonth: 31 });
    expect(nextAfterDone(rule, '2026-01-31', '2026-02-28')?.date).toBe('2026-03-28');
    const fixed = monthly({ from: 'completed', dayOfMonth: 31, fixed: true });
    expect(nextAfterDone(fixed, '2026-01-31', '2026-02-28')?.date).toBe('2026-03-31');
  });

  const counted = (rule: RepeatRuleDraft): RepeatRuleDraft => ({ ...rule, from: 'completed' });
  const fridays = counted({ unit: 'week', n: 2, days: [5] });
  const mondaysAndThursdays = counted({ unit: 'week', n: 1, days: [1, 4] });
  const first = counted(monthly({ fixed: true, dayOfMonth: 1 }));
  test.each<[string, RepeatRuleDraft, day: string, doneOn: string, next: string]>([
    ['a day early', fridays, '2027-01-08', '2027-01-07', '2027-01-22'],
    ['some days late', fridays, '2027-01-08', '2027-01-12', '2027-01-29'],
    ['weeks early', fridays, '2027-02-05', '2027-01-07', '2027-02-12'],
    [
      'late, for the 31st',
      counted(monthly({ n: 2, fixed: true, dayOfMonth: 31 })),
      '2027-01-31',
      '2027-02-08',
      '2027-03-31',
    ],
    [
      'early, for the second Tuesday',
      counted(monthly({ fixed: true, monthMode: 'weekday', weekday: 2, weekOfMonth: 2 })),
      '2027-01-12',
      '2027-01-04',
      '2027-02-09',
    ],
    ['as long before one day as after another', first, '2027-01-01', '2027-01-15', '2027-03-01'],
    ['between two weekdays', mondaysAndThursdays, '2027-01-04', '2027-01-05', '2027-01-07'],
    ['before the second of two weekdays', mondaysAndThursdays, '2027-01-07', '2027-01-05', '2027-01-11'],
  ])('counted from then, a whole interval goes by when it was done %s', (_, rule, day, doneOn, next) => {
    expect(nextAfterDone(rule, day, doneOn)?.date).toBe(next);
  });

  test('the series ends with its count and with its last day', () => {
    expect(nextAfterDone({ ...daily, count: 1 }, monday, monday)).toBeNull();
    expect(nextAfterDone({ ...daily, count: 3 }, monday, monday, 1)?.doneCount).toBe(2);
    expect(nextAfterDone({ ...daily, count: 3 }, monday, monday, 2)).toBeNull();
    expect(nextAfterDone({ ...daily, until: '2026-01-06' }, monday, monday)?.date).toBe('2026-01-06');
    expect(nextAfterDone({ ...daily, until: monday }, monday, monday)).toBeNull();
  });
});

test('a rule with days of its own keeps them when a task is moved', () => {
  const weekly = normalizeRepeatRule({ unit: 'week', n: 1, days: [weekdayOf('2026-01-05')] });
  expect(repeatPinsDays(weekly)).toBe(true);
  expect(repeatPinsDays({ ...weekly, from: 'completed' })).toBe(false);
  expect(repeatPinsDays(normalizeRepeatRule({ unit: 'week' }))).toBe(false);
  expect(repeatPinsDays(normalizeRepeatRule(monthly({ dayOfMonth: 4 })))).toBe(false);
  expect(repeatPinsDays(normalizeRepeatRule(monthly({ fixed: true, dayOfMonth: 4 })))).toBe(true);
});
