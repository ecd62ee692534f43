import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey, weekDates } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isDayPlanned, weekToPlan } from '#plan/planning/planned-periods.ts';
import { planViewConfig } from '#plan/planning/planner-prefs.ts';
import { markDayPlanned, markWeekPlanned } from '#planning/mark-planned.ts';
import {
  leaveFinishedPlan,
  plannedWeekStart,
  planningStepsFor,
  resetPlanningSteps,
  setWeekPlanState,
  weekPlanState,
} from '#planning/planner-state.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PlannerTab } from '#shell/planner-tab.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderPlanningSteps } from './planning-steps.ts';

onLeavePage(leaveFinishedPlan, (from, to) => from.page === 'planner' && to.page !== 'planner');

function renderDaySteps(store: PlanStore, day: DayKey, hooks: ShellHooks): HTMLElement {
  const stepsFor = `day:${day}`;
  if (planningStepsFor.value !== stepsFor) {
    planningStepsFor.value = stepsFor;
    resetPlanningSteps(isDayPlanned(store.data, day));
  }
  return renderPlanningSteps(store, hooks, {
    day,
    config: planViewConfig(store.data, 'today'),
    finish: () => markDayPlanned(store, day),
  });
}

/**
 * The week that is planned day by day, with its remaining days. If the chosen week is over, it is the current or next
 * one.
 */
function weekAhead(): { week: DayKey; days: DayKey[] } {
  const today = todayKey();
  const chosen = plannedWeekStart(weekPlanState());
  const week = addDays(chosen, 6) < today ? weekToPlan(today) : chosen;
  return { week, days: weekDates(week).filter((day) => day >= today) };
}

/**
 * The day to plan next. This is the chosen day if it is in the week. At the start of planning, a day that is already
 * planned is skipped.
 */
function dayToPlan(plan: PlanDocument, days: readonly DayKey[], chosen: DayKey, isFirst: boolean): DayKey {
  const isGood = days.includes(chosen) && !(isFirst && isDayPlanned(plan, chosen));
  if (isGood) return chosen;
  const next = days.find((day) => !isDayPlanned(plan, day));
  return next ?? (days.includes(chosen) ? chosen : (days[0] ?? chosen));
}

function renderWeekSteps(store: PlanStore, hooks: ShellHooks): HTMLElement {
  const { data } = store;
  const { week, days } = weekAhead();
  const isFirst = planningStepsFor.value !== 'week';
  const chosen = weekPlanState().day;
  const day = dayToPlan(data, days, chosen, isFirst);
  // The week is stored too. Otherwise, a day at the weekend would select the following week.
  if (day !== chosen) setWeekPlanState({ day, week });
  if (isFirst || day !== chosen) {
    planningStepsFor.value = 'week';
    resetPlanningSteps(false);
  }
  const pickDay = (picked: DayKey) => {
    setWeekPlanState({ day: picked, week });
    resetPlanningSteps(isDayPlanned(data, picked));
  };
  return renderPlanningSteps(store, hooks, {
    day,
    config: planViewConfig(data, 'week'),
    finish: () => markWeekPlanned(store, { day, week }),
    days,
    pickDay,
  });
}

/** The planner on a phone. It plans today, tomorrow, or the days of a week step by step. */
export function renderPhonePlanner(
  store: PlanStore,
  tab: Exclude<PlannerTab, 'month'>,
  hooks: ShellHooks,
): HTMLElement {
  if (tab === 'week') return renderWeekSteps(store, hooks);
  return renderDaySteps(store, addDays(todayKey(), tab === 'today' ? 0 : 1), hooks);
}
