import type { DayKey } from '#foundation/basic-types.ts';
import {
  addDays,
  addMonths,
  dayNumber,
  minutesNow,
  minutesOf,
  todayKey,
  weekdayOf,
} from '#foundation/dates.ts';
import type { HuddleSchedule } from '#plan/document/settings-types.ts';

/** A planning check-in that is offered now. */
export interface HuddleOffer {
  schedule: HuddleSchedule;
  /** The day on which it was due. */
  occurrence: DayKey;
  /** The last day on which it is offered. */
  expiresAfter: DayKey;
  /** Whether it is due today. */
  today: boolean;
}

const graceDays: Readonly<Record<HuddleSchedule['cadence'], number>> = { daily: 0, weekly: 1, monthly: 3 };

/** The latest day, up to today, on which a schedule was due. */
export function huddleOccurrence(
  schedule: Pick<HuddleSchedule, 'cadence'> & Partial<Pick<HuddleSchedule, 'on'>>,
  today: DayKey = todayKey(),
): DayKey {
  if (schedule.cadence === 'daily') return today;
  if (schedule.cadence === 'weekly')
    return addDays(today, -((weekdayOf(today) - (schedule.on ?? 0) + 7) % 7));
  // Every month has a 28th.
  const day = Math.min(28, Math.max(1, schedule.on ?? 1));
  return addMonths(today, dayNumber(today) >= day ? 0 : -1, day);
}

/**
 * The offer of a schedule; undefined while the schedule is switched off, already held, over or not yet due.
 */
function huddleOffer(
  schedule: HuddleSchedule,
  now: Date = new Date(),
  today: DayKey = todayKey(),
): HuddleOffer | undefined {
  if (!schedule.enabled) return undefined;
  const occurrence = huddleOccurrence(schedule, today);
  const expiresAfter = addDays(occurrence, graceDays[schedule.cadence]);
  const isToday = occurrence === today;
  const heldAlready = schedule.lastRunAt !== null && schedule.lastRunAt >= occurrence;
  const tooEarly = isToday && minutesNow(now) < minutesOf(schedule.at);
  if (heldAlready || tooEarly || today > expiresAfter) return undefined;
  return { schedule, occurrence, expiresAfter, today: isToday };
}

/** The schedules on offer now. */
export function huddlesDue(
  schedules: readonly HuddleSchedule[],
  now: Date = new Date(),
  today: DayKey = todayKey(),
): HuddleOffer[] {
  return schedules.flatMap((schedule) => huddleOffer(schedule, now, today) ?? []);
}

/** A schedule after the check-in that was due on a day has been held. */
export function withLastRun(schedule: HuddleSchedule, day: DayKey): HuddleSchedule {
  return { ...schedule, lastRunAt: day };
}
