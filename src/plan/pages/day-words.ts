import type { DayKey } from '#foundation/basic-types.ts';
import { daysBetween, keyOfUtcDate, utcDateOfKey } from '#foundation/dates.ts';

// These blocks follow the day on the device, not the one in the plan's time zone: a countdown ends and a new quote
// comes at the person's own midnight.

const minuteMs = 60_000;

/** The day on the device, whatever the zone of the plan. */
export function deviceDay(now: Date = new Date()): DayKey {
  return keyOfUtcDate(new Date(Date.UTC(now.getFullYear(), now.getMonth(), now.getDate())));
}

/** The number of days from today to a stored date, negative for a past one. Undefined if the value is no date. */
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

/** The index of the quote to show. It changes every `everyMinutes` minutes, or every day if that is 0. */
export function quoteIndex(count: number, everyMinutes: number, now: Date = new Date()): number {
  const periods =
    everyMinutes > 0
      ? Math.floor(now.getTime() / (everyMinutes * minuteMs))
      : daysBetween('1970-01-01', deviceDay(now));
  return periods % count;
}

/** A date whose day is limited to the length of its month. */
export function dateOfParts(year: number, month: number, day: number): DayKey {
  const last = new Date(Date.UTC(year, month, 0)).getUTCDate();
  return keyOfUtcDate(new Date(Date.UTC(year, month - 1, Math.min(day, last))));
}
