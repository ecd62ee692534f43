import type { DayKey } from '#foundation/basic-types.ts';
import { isToday } from '#foundation/dates.ts';
import {
  isMonthPlanned,
  plannedDaysWith,
  plannedMonthsWith,
  plannedWeeksWith,
} from '#plan/planning/planned-periods.ts';
import { overdueCount } from '#plan/tasks/task-queries.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { plannedWeekStart, type WeekPlanState } from './planner-state.ts';

// Marks days, weeks and months as planned. These marks aren't undo steps, because the same button removes them.

/** Marks a day as planned. For today, it also stores how many tasks were overdue at that moment. */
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

/** Marks the week of a planner state as planned. */
export function markWeekPlanned(store: PlanStore, state: WeekPlanState): void {
  store.updateSettings({ plannedWeeks: plannedWeeksWith(store.data, plannedWeekStart(state)) });
}

export function unmarkWeekPlanned(store: PlanStore, state: WeekPlanState): void {
  const { plannedWeeks = [] } = store.data.settings;
  const start = plannedWeekStart(state);
  store.updateSettings({ plannedWeeks: plannedWeeks.filter((planned) => planned !== start) });
}

/** Marks the month of a day as planned, if it isn't yet. */
export function markMonthPlanned(store: PlanStore, day: DayKey): void {
  if (isMonthPlanned(store.data, day)) return;
  store.updateSettings({ plannedMonths: plannedMonthsWith(store.data, day) });
}
