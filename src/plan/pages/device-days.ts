import type { DayKey } from '#foundation/basic-types.ts';
import { daysBetween, keyOfUtcDate, utcDateOfKey } from '#foundation/dates.ts';

// Some blocks follow the day on the device, not the one in the plan's time zone: a countdown ends and a new quote comes
// at the person's own midnight.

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

/** A date whose day is limited to the length of its month. */
export function dateOfParts(year: number, month: number, day: number): DayKey {
  const last = new Date(Date.UTC(year, month, 0)).getUTCDate();
  return keyOfUtcDate(new Date(Date.UTC(year, month - 1, Math.min(day, last))));
}
