import type { DayKey } from '#foundation/basic-types.ts';
import {
  addDays,
  dayNumber,
  daysBetween,
  daysInMonth,
  todayKey,
  weekdayOf,
  weekStart,
} from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { PlanReminderPrefs } from '#plan/document/settings-types.ts';

/** What a person can be reminded to plan. */
export type PlanReminderKind = keyof PlanReminderPrefs;

/** When the person wants to be reminded to plan, with defaults for everything that they have not set. */
export function planReminderSettings(plan: PlanDocument): PlanReminderPrefs {
  const stored = plan.settings.reminders?.plan;
  return {
    day: { on: false, at: 8 * 60, days: [1, 2, 3, 4, 5], ...stored?.day },
    tomorrow: { on: false, at: 19 * 60, days: [0, 1, 2, 3, 4, 5, 6], ...stored?.tomorrow },
    week: { on: false, at: 18 * 60, weekday: 0, every: 1, ...stored?.week },
    month: { on: false, at: 18 * 60, when: 'last', dom: 1, ...stored?.month },
  };
}

/** The start of the week that is to be planned on a given day. On the weekend, that is the next week. */
export function weekToPlan(day: DayKey): DayKey {
  const start = weekStart(day);
  const atItsEnd = weekdayOf(day) === 6 || (weekdayOf(day) === 0 && day !== start);
  return atItsEnd ? addDays(start, 7) : start;
}

// Every other week is counted from this one, so that all devices agree on which weeks these are.
const firstWeekOfTurn = '2024-01-01';

/** Whether a reminder comes in the week of a day, if it comes every week or every other week. */
export function isWeekOfTurn(day: DayKey, every: number): boolean {
  return every === 1 || Math.floor(daysBetween(firstWeekOfTurn, weekStart(day)) / 7) % 2 === 0;
}

/** Whether a day is the one on which the person plans the month. */
export function monthDayMatches(
  day: DayKey,
  month: Pick<PlanReminderPrefs['month'], 'when' | 'dom'>,
): boolean {
  const last = daysInMonth(day);
  const wanted = { first: 1, last, pick: Math.min(last, Math.max(1, month.dom)) }[month.when];
  return dayNumber(day) === wanted;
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

/**
 * A day of the month that is to be planned on a given day. From the 28th on, or in the last three days, that is the
 * next month.
 */
export function monthToPlan(day: DayKey): DayKey {
  const [number, last] = [dayNumber(day), daysInMonth(day)];
  return number > Math.min(27, last - 3) ? addDays(day, last - number + 1) : day;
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

/**
 * Whether the person is reminded on a day to plan something: it must be the day for it, and it must not be planned yet.
 */
export function isPlanReminderOn(plan: PlanDocument, which: PlanReminderKind, day: DayKey): boolean {
  const prefs = planReminderSettings(plan);
  if (!prefs[which].on) return false;
  const weekday = weekdayOf(day);
  switch (which) {
    case 'day':
      return prefs.day.days.includes(weekday) && !isDayPlanned(plan, day);
    case 'tomorrow':
      return prefs.tomorrow.days.includes(weekday) && !isDayPlanned(plan, addDays(day, 1));
    case 'week':
      return (
        prefs.week.weekday === weekday &&
        isWeekOfTurn(day, prefs.week.every) &&
        !isWeekPlanned(plan, weekToPlan(day))
      );
    case 'month':
      return monthDayMatches(day, prefs.month) && !isMonthPlanned(plan, monthToPlan(day));
  }
}
