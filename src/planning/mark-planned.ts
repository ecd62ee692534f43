import type { DayKey } from '#foundation/basic-types.ts';
import { isToday } from '#foundation/dates.ts';
import {
  isMonthPlanned,
  plannedDaysWith,
  plannedMonthsWith,
  plannedWeeksWith,
} from '#plan/reminders/plan-reminders.ts';
import { overdueCount } from '#plan/tasks/task-queries.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { plannedWeekStart, type WeekPlanState } from './planner-state.ts';

// What the person has finished planning. A mark is no step to take back: the button that set it takes it off.

/** Notes that a day is planned; of today's plan also how many tasks were overdue when it was finished. */
export function markDayPlanned(store: PlanStore, day: DayKey): void {
  const { data } = store;
  store.updateSettings({
    plannedDays: plannedDaysWith(data, day),
    ...(isToday(day) && { dailyPlanDay: day, planOverdueSeen: overdueCount(data, day) }),
  });
}

export function unmarkDayPlanned(store: PlanStore, day: DayKey): void {
  const { plannedDays = [], dailyPlanDay } = store.data.settings;
  store.updateSettings({
    plannedDays: plannedDays.filter((planned) => planned !== day),
    ...(dailyPlanDay === day && { dailyPlanDay: undefined }),
  });
}

/** Notes that the week which a state stands for is planned. */
export function markWeekPlanned(store: PlanStore, state: WeekPlanState): void {
  store.updateSettings({ plannedWeeks: plannedWeeksWith(store.data, plannedWeekStart(state)) });
}

export function unmarkWeekPlanned(store: PlanStore, state: WeekPlanState): void {
  const { plannedWeeks = [] } = store.data.settings;
  const start = plannedWeekStart(state);
  store.updateSettings({ plannedWeeks: plannedWeeks.filter((planned) => planned !== start) });
}

/** Notes that the month of a day is planned, unless that is known. */
export function markMonthPlanned(store: PlanStore, day: DayKey): void {
  if (isMonthPlanned(store.data, day)) return;
  store.updateSettings({ plannedMonths: plannedMonthsWith(store.data, day) });
}
