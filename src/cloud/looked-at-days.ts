import type { DayKey } from '#foundation/basic-types.ts';
import { addDays } from '#foundation/dates.ts';
import { earlierDay, laterDay } from '#plan/calendar/event-form.ts';

/** Days in a row. */
export interface DaySpan {
  readonly from: DayKey;
  readonly to: DayKey;
}

let lookedAt: DaySpan | undefined;

/** Notes which days somebody looks at on the calendar, if any. Tells whether these are others than before. */
export function lookAtDays(days?: DaySpan): boolean {
  if (days?.from === lookedAt?.from && days?.to === lookedAt?.to) return false;
  lookedAt = days;
  return true;
}

/**
 * For which days a calendar elsewhere is read: those that always are, and what somebody looks at before or after them.
 * Nobody would know an empty month from one that was not read.
 */
export function daysToRead(always: DaySpan): DaySpan[] {
  if (!lookedAt) return [always];
  const { from, to } = lookedAt;
  const before = { from, to: earlierDay(to, addDays(always.from, -1)) };
  const after = { from: laterDay(from, addDays(always.to, 1)), to };
  return [before, always, after].filter((days) => days.from <= days.to);
}
