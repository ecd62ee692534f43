import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dayNumber, daysInMonth, todayKey, weekdayOf, weekStart } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

const eveningStart = 17 * 60;

/** Whether a minute of the day is in the evening, when planning is about the next day. */
export function isEvening(minute: number): boolean {
  return minute >= eveningStart;
}

/** The start of the week that is to be planned on a given day. On the weekend, that is the next week. */
export function weekToPlan(day: DayKey): DayKey {
  const start = weekStart(day);
  const atItsEnd = weekdayOf(day) === 6 || (weekdayOf(day) === 0 && day !== start);
  return atItsEnd ? addDays(start, 7) : start;
}

/**
 * A day of the month that is to be planned on a given day. From the 28th on, or in the last three days, that is the
 * next month.
 */
export function monthToPlan(day: DayKey): DayKey {
  const [number, last] = [dayNumber(day), daysInMonth(day)];
  return number > Math.min(27, last - 3) ? addDays(day, last - number + 1) : day;
}

/** Whether the person has finished the plan of a day. */
export function isDayPlanned(plan: PlanDocument, day: DayKey): boolean {
  const { dailyPlanDay, plannedDays } = plan.settings;
  return dailyPlanDay === day || (plannedDays?.includes(day) ?? false);
}

/** Whether the person has finished the plan of the week that starts on a day. */
export function isWeekPlanned(plan: PlanDocument, weekStart: DayKey): boolean {
  return plan.settings.plannedWeeks?.includes(weekStart) ?? false;
}

const monthOf = (day: DayKey) => day.slice(0, 7);

/** Whether the person has planned the month of a day. */
export function isMonthPlanned(plan: PlanDocument, day: DayKey): boolean {
  return plan.settings.plannedMonths?.includes(monthOf(day)) ?? false;
}

function marksWith(stored: readonly string[] | undefined, mark: string, oldest: string): string[] {
  return [...new Set([...(stored ?? []), mark])].filter((kept) => kept >= oldest).sort();
}

/** The stored planned days, with one added and those older than two weeks removed. */
export function plannedDaysWith(plan: PlanDocument, day: DayKey, today: DayKey = todayKey()): DayKey[] {
  return marksWith(plan.settings.plannedDays, day, addDays(today, -14));
}

/** The stored planned weeks, with one added and those older than 60 days removed. */
export function plannedWeeksWith(
  plan: PlanDocument,
  weekStart: DayKey,
  today: DayKey = todayKey(),
): DayKey[] {
  return marksWith(plan.settings.plannedWeeks, weekStart, addDays(today, -60));
}

/** The stored planned months, with the month of a day added and those older than a year removed. */
export function plannedMonthsWith(plan: PlanDocument, day: DayKey, today: DayKey = todayKey()): string[] {
  return marksWith(plan.settings.plannedMonths, monthOf(day), monthOf(addDays(today, -366)));
}
