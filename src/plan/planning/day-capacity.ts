import type { DayKey } from '#foundation/basic-types.ts';
import { minutesOf, weekDates, weekdayOf } from '#foundation/dates.ts';
import { calendarEventId, eventsOnDate, isBusyTimed } from '#plan/calendar/calendar-events.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { PlanSettings } from '#plan/document/settings-types.ts';

type HourSettings = Pick<PlanSettings, 'workDays' | 'weekdayHours' | 'weekendHours'>;

/** How many hours a day offers for tasks. */
export interface DayCapacity {
  date: DayKey;
  /** The hours that the person sets aside on such a day. */
  nominalHours: number;
  /** Hours taken by events. */
  committedHours: number;
  /** Hours that are left. */
  realHours: number;
  /** Whether the events take more hours than the day has. */
  overrun: boolean;
}

/** The hours that the person sets aside on a day, which depend on whether it is a work day. */
export function dayNominalHours(day: DayKey, settings: HourSettings): number {
  return settings.workDays.includes(weekdayOf(day)) ? settings.weekdayHours : settings.weekendHours;
}

/** The hours that the person sets aside in the week that starts on a day. */
export function weekNominalHours(weekStart: DayKey, settings: HourSettings): number {
  return weekDates(weekStart).reduce((sum, day) => sum + dayNominalHours(day, settings), 0);
}

/**
 * The busy parts of a day, in minutes from start to end and in order; parts that touch are joined. Some events can be
 * left out, by the id that all their days share.
 */
export function busyIntervals(
  plan: PlanDocument,
  day: DayKey,
  leftOut?: ReadonlySet<string>,
): [start: number, end: number][] {
  const merged: [number, number][] = [];
  const intervals = eventsOnDate(plan, day)
    .filter((event) => isBusyTimed(plan, event) && !leftOut?.has(calendarEventId(event)))
    .map((event): [number, number] => [minutesOf(event.start ?? ''), minutesOf(event.end ?? '')])
    .filter(([start, end]) => end > start)
    .sort(([a], [b]) => a - b);
  for (const [start, end] of intervals) {
    const last = merged.at(-1);
    if (last && start <= last[1]) last[1] = Math.max(last[1], end);
    else merged.push([start, end]);
  }
  return merged;
}

/** The busy hours of a day. */
export function busyHours(plan: PlanDocument, day: DayKey, leftOut?: ReadonlySet<string>): number {
  return busyIntervals(plan, day, leftOut).reduce((sum, [start, end]) => sum + end - start, 0) / 60;
}

/** How many hours a day offers for tasks. */
export function dayCapacity(
  plan: PlanDocument,
  day: DayKey,
  settings: HourSettings = plan.settings,
  leftOut?: ReadonlySet<string>,
): DayCapacity {
  const nominalHours = dayNominalHours(day, settings);
  const committedHours = busyHours(plan, day, leftOut);
  return {
    date: day,
    nominalHours,
    committedHours,
    realHours: Math.max(0, nominalHours - committedHours),
    overrun: committedHours > nominalHours,
  };
}

/** The capacity of each day in the week that starts on the given day. */
export function weekCapacityDays(
  plan: PlanDocument,
  weekStart: DayKey,
  leftOut?: ReadonlySet<string>,
): DayCapacity[] {
  return weekDates(weekStart).map((day) => dayCapacity(plan, day, plan.settings, leftOut));
}

/** The hours that are left in the week that starts on the given day. */
export function weekRealHours(plan: PlanDocument, weekStart: DayKey, leftOut?: ReadonlySet<string>): number {
  return weekCapacityDays(plan, weekStart, leftOut).reduce((sum, day) => sum + day.realHours, 0);
}
