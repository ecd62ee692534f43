import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dayNumber, daysBetween, daysInMonth, weekdayOf, weekStart } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { PlanReminderPrefs } from '#plan/document/settings-types.ts';
import {
  isDayPlanned,
  isMonthPlanned,
  isWeekPlanned,
  monthToPlan,
  weekToPlan,
} from '#plan/planning/planned-periods.ts';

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
