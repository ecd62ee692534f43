import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, monthEnd, todayKey, weekDates, weekStart } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { PlanViewConfig } from '#plan/document/settings-types.ts';

/** The seven days of the week that holds a day. */
export function weekDaysOf(day: DayKey = todayKey()): DayKey[] {
  return weekDates(weekStart(day));
}

/** The day that a quick choice stands for. Null means no day, and undefined that the choice is not about a date. */
export function decisionDate(choice: string, today: DayKey = todayKey()): DayKey | null | undefined {
  switch (choice) {
    case 'today':
      return today;
    case 'tomorrow':
      return addDays(today, 1);
    case 'nextWeek':
      return addDays(weekStart(today), 7);
    case 'nextMonth':
      return addDays(monthEnd(today), 1);
    case 'noDate':
      return null;
    default:
      return undefined;
  }
}

/** The settings by which a planner chooses its tasks, with defaults for those that the person has not set. */
export function planViewConfig(plan: PlanDocument, view: string): PlanViewConfig {
  return {
    on: false,
    span: view === 'week' ? 'week' : 'day',
    overdue: true,
    noDate: true,
    suggested: true,
    someday: false,
    boards: 'all',
    todayShows: 'all',
    ...plan.settings.planViews?.[view],
  };
}

/** The first and last day of a month written YYYY-MM. */
export function monthRange(month: string): { from: DayKey; to: DayKey } {
  const from = `${month}-01`;
  return { from, to: monthEnd(from) };
}
