import type { DayKey, MinuteStamp } from '#foundation/basic-types.ts';
import {
  addDays,
  addMonths,
  localDateKey,
  monthStart,
  nowStamp,
  stampOf,
  thisHour,
  weekdayOf,
} from '#foundation/dates.ts';
import type { Recap } from '#plan/document/review-types.ts';

/** The last day, today included, on which a recap of a month or a quarter came due. */
function lastMonthlyDay(today: DayKey, anchor: number | null, months: number): DayKey {
  const day = Math.min(28, Math.max(1, anchor ?? 1));
  const monthsIn = (Number(today.slice(5, 7)) - 1) % months;
  const due = addMonths(monthStart(today), -monthsIn, day);
  return due <= today ? due : addMonths(due, -months);
}

/** The last moment, at or before now, at which a recap of a cadence came due, on the plan's clock. */
export function recapAnchor(
  cadence: Recap['cadence'],
  anchor: number | null,
  now: Date = new Date(),
  hour = 0,
): MinuteStamp {
  const today = localDateKey(now);
  const at = hour * 60;
  switch (cadence) {
    case 'daily': {
      const due = stampOf(today, at);
      return due <= nowStamp(now) ? due : stampOf(addDays(today, -1), at);
    }
    case 'weekly':
      return stampOf(addDays(today, -((weekdayOf(today) - (anchor ?? 1) + 7) % 7)), at);
    case 'monthly':
      return stampOf(lastMonthlyDay(today, anchor, 1), at);
    case 'quarterly':
      return stampOf(lastMonthlyDay(today, anchor, 3), 0);
  }
}

// Recaps that aren't daily become due when their day begins. They may still have an hour from when they were daily,
// which doesn't count.
const dueHour = ({ cadence, hourOfDay }: Recap): number => (cadence === 'daily' && hourOfDay) || 0;

/** The last moment, at or before now, at which a recap came due, on the plan's clock. */
export const lastDueAt = (recap: Recap, now?: Date): MinuteStamp =>
  recapAnchor(recap.cadence, recap.anchor, now, dueHour(recap));

/** Whether a recap is due now. */
export function isRecapDue(recap: Recap, now: Date = thisHour()): boolean {
  if (!recap.enabled) return false;
  if (!recap.lastRunAt) {
    // A daily recap that has never run waits for its hour; others are due at once.
    return recap.cadence !== 'daily' || nowStamp(now) >= stampOf(localDateKey(now), dueHour(recap) * 60);
  }
  return nowStamp(new Date(recap.lastRunAt)) < lastDueAt(recap, now);
}
