import type { DayKey } from '#foundation/basic-types.ts';
import { daysBetween, keyOfUtcDate, utcDateOfKey } from '#foundation/dates.ts';

// What blocks say of the device's own day: a countdown ends, and a new quote comes, when the night of the person is over.

const minuteMs = 60_000;

/** The day on the device, whatever the zone of the plan. */
export function deviceDay(now: Date = new Date()): DayKey {
  return keyOfUtcDate(new Date(Date.UTC(now.getFullYear(), now.getMonth(), now.getDate())));
}

/** How many days there are from today to a stored date, fewer than none for a past one; nothing when it is no date. */
export function daysUntil(date: unknown, now: Date = new Date()): number | undefined {
  if (typeof date !== 'string' || !/^\d{4}-\d{2}-\d{2}$/.test(date)) return undefined;
  const day = utcDateOfKey(date);
  if (Number.isNaN(day.getTime()) || keyOfUtcDate(day) !== date) return undefined;
  return daysBetween(deviceDay(now), date);
}

/** The quotes of a quotes block: one in each line that is not blank. */
export function quoteLines(lines: unknown): string[] {
  return typeof lines === 'string' ? lines.split('\n').flatMap((line) => line.trim() || []) : [];
}

/** Which of so many quotes is shown: another after so many minutes, or after each night when there are none. */
export function quoteIndex(count: number, everyMinutes: number, now: Date = new Date()): number {
  const periods =
    everyMinutes > 0
      ? Math.floor(now.getTime() / (everyMinutes * minuteMs))
      : daysBetween('1970-01-01', deviceDay(now));
  return periods % count;
}

/** A date with its day kept within its month. */
export function dateOfParts(year: number, month: number, day: number): DayKey {
  const last = new Date(Date.UTC(year, month, 0)).getUTCDate();
  return keyOfUtcDate(new Date(Date.UTC(year, month - 1, Math.min(day, last))));
}
