import { afterAll, beforeAll, expect, test } from 'vitest';
import { setClockPrefs } from '#foundation/dates.ts';
import { dateOfParts, daysUntil } from './device-days.ts';
import { quoteIndex, quoteLines } from './quotes.ts';

// Shortly before midnight on the device, wherever that is.
const lateEvening = new Date(2026, 2, 4, 23, 30);
const earlyMorning = new Date(2026, 2, 5, 0, 30);

// The plan is in another time zone.
beforeAll(() => setClockPrefs('Pacific/Kiritimati'));
afterAll(() => setClockPrefs());

test('a countdown counts midnights on the device, and accepts only dates', () => {
  const until = (date: unknown) => daysUntil(date, lateEvening);
  expect([until('2026-03-04'), until('2026-03-05'), until('2026-03-03')]).toEqual([0, 1, -1]);
  expect(daysUntil('2026-03-05', earlyMorning)).toBe(0);
  expect(['', '2026-02-30', '2026-3-5', null, '2026-13-01'].map(until)).toEqual(Array(5).fill(undefined));
});

test('a quote is followed by the next one after its minutes, or after the night', () => {
  const step = (every: number) =>
    (quoteIndex(5, every, earlyMorning) - quoteIndex(5, every, lateEvening) + 5) % 5;
  expect([step(0), step(20), step(60)]).toEqual([1, 3, 1]);
  expect(quoteLines(' One \n\n  \nTwo')).toEqual(['One', 'Two']);
  expect(quoteLines(undefined)).toEqual([]);
});

test('a day that the month does not have becomes the last day of the month', () => {
  expect([dateOfParts(2026, 2, 31), dateOfParts(2028, 2, 31), dateOfParts(2026, 12, 31)]).toEqual([
    '2026-02-28',
    '2028-02-29',
    '2026-12-31',
  ]);
});
