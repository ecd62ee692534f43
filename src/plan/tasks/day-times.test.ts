/*
 * Checks how stored times of day and quick times are read, with defaults in place of unusable
 * values, and how clock times are shortened. Most functions get their settings as an argument, but
 * `dayTimeOf` reads what `applyDayTimes` last left in the module.
 */
import { afterEach, expect, test } from 'vitest';
import {
  applyDayTimes,
  dayTimeOf,
  dayTimesOf,
  quickTimeClocks,
  quickTimeIds,
  shortClock,
  storedQuickTimeOrder,
  toggleQuickTime,
} from './day-times.ts';

// Without this reset, the 14:30 set in the first test would carry over into later ones.
afterEach(() => applyDayTimes({}));

test('a stored time of day that is not a valid clock time is replaced by its default', () => {
  // The morning lacks its leading zero and the evening is past 23:59, so only the afternoon is
  // kept.
  const settings = { dayTimes: { morning: '9:00', afternoon: '14:30', evening: '24:00' } };
  expect(dayTimesOf(settings)).toEqual({ morning: '09:00', afternoon: '14:30', evening: '18:00' });
  applyDayTimes(settings);
  expect(dayTimeOf('afternoon')).toBe('14:30');
});

test('two quick times are always chosen, and a third pick drops the older one', () => {
  const settings = { quickTimes: ['evening', 'morning'] };
  expect(quickTimeIds(settings)).toEqual(['morning', 'evening']);
  expect(quickTimeClocks(settings)).toEqual(['09:00', '18:00']);
  expect(storedQuickTimeOrder(settings)).toEqual(['evening', 'morning']);
  expect(toggleQuickTime(storedQuickTimeOrder(settings), 'afternoon')).toEqual(['morning', 'afternoon']);
  // Picking a chosen one again only makes it the newest, so there are still two.
  expect(toggleQuickTime(['evening', 'morning'], 'evening')).toEqual(['morning', 'evening']);
  // Each of these leaves one or three known times instead of exactly two, so the default pair is
  // used.
  for (const quickTimes of [['evening'], ['morning', 'noon'], ['evening', 'morning', 'afternoon']]) {
    expect(quickTimeIds({ quickTimes })).toEqual(['morning', 'afternoon']);
  }
  expect(storedQuickTimeOrder({ quickTimes: ['evening'] })).toEqual(['morning', 'afternoon']);
});

test('a clock time is written as briefly as possible', () => {
  const clocks = ['09:00', '00:05', '12:00', '21:30', 'noon', ''];
  expect(clocks.map((clock) => shortClock(clock, true))).toEqual([
    '9am',
    '12:05am',
    '12pm',
    '9:30pm',
    'noon',
    '',
  ]);
  expect(shortClock('9:30', false)).toBe('09:30');
});
