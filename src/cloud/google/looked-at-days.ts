import type { DayKey } from '#foundation/basic-types.ts';
import { addDays } from '#foundation/dates.ts';
import { earlierDay, laterDay } from '#plan/calendar/event-form.ts';

/** A period of days, including both ends. */
export interface DaySpan {
  readonly from: DayKey;
  readonly to: DayKey;
}

let lookedAt: DaySpan | undefined;

/** Sets the days that somebody is looking at on the calendar. Returns whether they have changed. */
export function lookAtDays(days?: DaySpan): boolean {
  if (days?.from === lookedAt?.from && days?.to === lookedAt?.to) return false;
  lookedAt = days;
  return true;
}

/**
 * The periods for which outside calendars are read: the one that always is, and any further days that somebody is
 * looking at. Otherwise a month that wasn't read would look like an empty one.
 */
export function daysToRead(always: DaySpan): DaySpan[] {
  if (!lookedAt) return [always];
  const { from, to } = lookedAt;
  const before = { from, to: earlierDay(to, addDays(always.from, -1)) };
  const after = { from: laterDay(from, addDays(always.to, 1)), to };
  return [before, always, after].filter((days) => days.from <= days.to);
}
