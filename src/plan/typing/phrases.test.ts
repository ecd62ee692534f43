import { afterEach, describe, expect, test } from 'vitest';
import { setClockPrefs } from '#foundation/dates.ts';
import { makePlan } from '#kit/plans.ts';
import { reminderPrefix } from './phrase-words.ts';
import {
  lastWorkDayOfWeek,
  monthDayDate,
  nextDayOfMonth,
  nthWeekdayOfMonth,
  readClockTime,
  readDayWord,
  readEndOfPhrase,
  readRelativePhrase,
  readRepeatPhrase,
  readThisNextPhrase,
} from './phrases.ts';

// Thursday
const today = '2026-03-05';
const words = (line: string) => line.split(' ');

afterEach(() => setClockPrefs());

test.each([
  ['water plants daily', 1, { unit: 'day', n: 1 }, 'every day'],
  ['report fortnightly', 1, { unit: 'week', n: 2 }, 'every 2 weeks'],
  ['stand up every weekday', 2, { unit: 'week', n: 1, days: [1, 2, 3, 4, 5] }, 'every weekday'],
  ['long run every weekend', 2, { unit: 'week', n: 1, days: [0, 6] }, 'every weekend'],
  ['bins every tue', 2, { unit: 'week', n: 1, days: [2] }, 'every tue'],
  ['pay every other month', 3, { unit: 'month', n: 2 }, 'every other month'],
  ['pay every 3 months', 3, { unit: 'month', n: 3 }, 'every 3 months'],
  ['pay every 0 days', 3, { unit: 'day', n: 1 }, 'every 0 days'],
  ['swim mon wed and fri', 4, { unit: 'week', n: 1, days: [1, 3, 5] }, 'every Mon, Wed, Fri'],
  ['swim on wed & mon', 4, { unit: 'week', n: 1, days: [1, 3] }, 'every Mon, Wed'],
])('"%s" ends in a repeat of %i words', (line, n, repeat, label) => {
  expect(readRepeatPhrase(words(line), today)).toEqual({ repeat, n, label });
});

test.each([
  'swim every weekdays',
  'swim friday',
  'swim mon and mon',
  'swim constructor',
  'pay every 99999999999 days',
])('"%s" ends in no repeat', (line) => {
  expect(readRepeatPhrase(words(line), today)).toBeNull();
});

test.each([
  ['call in 2h', { n: 2, minutes: 120 }],
  ['call in 1.5 hours', { n: 3, minutes: 90 }],
  ['call in an hour', { n: 3, minutes: 60 }],
  ['call in 2 weeks', { n: 3, days: 14 }],
  ['call in one year', { n: 3, months: 12 }],
  ['call in 1.5 days', null],
  ['call in 2hours', null],
  ['call in some days', null],
  ['call within 2 days', null],
])('"%s" ends in the distance %o', (line, phrase) => {
  const read = readRelativePhrase(words(line));
  expect(read).toEqual(phrase && { ...phrase, label: line.slice(5) });
});

describe('clock times', () => {
  const read = (word: string, loose = false) => {
    const clock = readClockTime(word, loose);
    return clock && `${clock.hh}:${clock.mm}${clock.ambiguous ? '?' : ''}`;
  };

  test.each([
    ['5pm', '17:0'],
    ['5.30p', '17:30'],
    ['530pm', '17:30'],
    ['5P.M.', '17:0'],
    ['9a.m', '9:0'],
    ['12am', '0:0'],
    ['12pm', '12:0'],
    ['17:00', '17:0'],
    ['5:30', '5:30?'],
    ['05:30', '5:30'],
    ['13pm', null],
    ['0am', null],
    ['24:00', null],
    ['9:60', null],
    ['5', null],
    ['5.30', null],
    ['1730', null],
  ])('%s is %s', (word, clock) => {
    expect(read(word)).toBe(clock);
  });

  test('after "at" a bare number is enough', () => {
    expect(['5', '5.30', '1730', '12', '555'].map((word) => read(word, true))).toEqual([
      '5:0?',
      '5:30?',
      '17:30',
      '12:0?',
      '5:55?',
    ]);
  });
});

test('days by this and next, from a Thursday', () => {
  const read = (phrase: string, day = today) => readThisNextPhrase(phrase, day)?.date;
  expect(read('this thu')).toBe(today);
  expect(read('this wed')).toBe('2026-03-11');
  expect(read('next thu')).toBe('2026-03-12');
  expect(read('next fri')).toBe('2026-03-13');
  expect(read('next weekend')).toBe('2026-03-14');
  expect(read('this weekend')).toBe('2026-03-07');
  expect(read('next week')).toBe('2026-03-09');
  expect(read('next month')).toBe('2026-04-01');
  expect(read('last fri')).toBeUndefined();
  const sunday = '2026-03-08';
  expect(read('next mon', sunday)).toBe('2026-03-09');
  setClockPrefs(null, null, 0);
  expect(read('next mon', sunday)).toBe('2026-03-16');
});

test.each([
  ['report eom', { unit: 'month', n: 1 }],
  ['report by end of month', { unit: 'month', n: 3 }],
  ['report by the end of the week', { unit: 'week', n: 5 }],
  ['call friend of month', null],
  ['end the month', null],
])('"%s" ends in the end of %o', (line, phrase) => {
  expect(readEndOfPhrase(words(line))).toEqual(phrase);
});

test('the end of the week is the last day of work still ahead', () => {
  const lastDay = (day: string, workDays: number[] = []) =>
    lastWorkDayOfWeek(makePlan({ settings: { workDays } }), day);
  expect(lastDay('2026-03-06')).toBe('2026-03-06');
  expect(lastDay('2026-03-07')).toBe('2026-03-13');
  expect(lastDay(today, [0, 3])).toBe('2026-03-08');
  setClockPrefs(null, null, 0);
  expect(lastDay(today, [0, 3])).toBe('2026-03-11');
});

test('a day of the month skips the months that do not have it', () => {
  expect(nextDayOfMonth(5, today)).toBe(today);
  expect(nextDayOfMonth(4, today)).toBe('2026-04-04');
  expect(nextDayOfMonth(31, '2026-04-01')).toBe('2026-05-31');
  expect(nextDayOfMonth(30, '2026-01-31')).toBe('2026-03-30');
  expect(nextDayOfMonth(32, today)).toBeNull();
});

test('an nth weekday that has passed is taken from the next month', () => {
  expect(nthWeekdayOfMonth(today, 4, 1)).toBe(today);
  expect(nthWeekdayOfMonth(today, 3, 1)).toBe('2026-04-01');
  expect(nthWeekdayOfMonth('2026-01-31', 6, 5)).toBe('2026-01-31');
  expect(nthWeekdayOfMonth('2026-01-31', 5, 5)).toBe('2026-02-27');
});

test('a month and a number mean the next such day, unless a year is given', () => {
  expect(monthDayDate(3, 5, today)).toBe(today);
  expect(monthDayDate(3, 4, today)).toBe('2027-03-04');
  expect(monthDayDate(12, 5, today, 2024)).toBe('2024-12-05');
  expect(monthDayDate(2, 30, today)).toBeNull();
  expect(monthDayDate(13, 1, today)).toBeNull();
  expect(monthDayDate(2, 29, '2028-03-01')).toBe('2032-02-29');
  expect(monthDayDate(1, 1, today, 0)).toBeNull();
});

test('a weekday word is never today', () => {
  expect(readDayWord('thurs', today)?.date).toBe('2026-03-12');
  expect(readDayWord('tmr', today)).toEqual({ date: '2026-03-06', label: 'tomorrow' });
  expect(readDayWord('constructor', today)).toBeNull();
});

test.each([
  ['rm call', 'call'],
  ['RM: call', 'call'],
  ['remind me to call', 'call'],
  ['Remind me, call', 'call'],
  ['remind me tomorrow', 'tomorrow'],
  ['remind mentors', 'remind mentors'],
  ['rmdir', 'rmdir'],
])('"%s" without the words that ask for a reminder is "%s"', (line, rest) => {
  expect(line.replace(reminderPrefix, '')).toBe(rest);
});
