import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey, weekDates } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { planViewConfig } from '#plan/planning/planner-choices.ts';
import { isDayPlanned, weekToPlan } from '#plan/reminders/plan-reminders.ts';
import { longDayWord } from '#planning/day-words.ts';
import { markDayPlanned, markWeekPlanned } from '#planning/mark-planned.ts';
import {
  leaveFinishedPlan,
  plannedWeekStart,
  planningStepsFor,
  resetPlanningSteps,
  setWeekPlanState,
  weekPlanState,
} from '#planning/planner-state.ts';
import { onLeavePage } from '#shell/cells.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import type { PlannerTab } from '#shell/planner-tab.ts';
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
    finish() {
      markDayPlanned(store, day);
      return true;
    },
  });
}

/** The week whose days are planned one by one, as far as they are not over; one that lies behind gives way. */
function weekAhead(): { week: DayKey; days: DayKey[] } {
  const today = todayKey();
  const chosen = plannedWeekStart(weekPlanState());
  const week = addDays(chosen, 6) < today ? weekToPlan(today) : chosen;
  return { week, days: weekDates(week).filter((day) => day >= today) };
}

/** The day of a week to plan next: the one that was chosen, unless it is planned or lies elsewhere. */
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
  // The week goes along: by itself, a day at its end would stand for the next one.
  if (day !== chosen) setWeekPlanState({ day, week });
  if (isFirst || day !== chosen) {
    planningStepsFor.value = 'week';
    resetPlanningSteps(false);
  }
  const pickDay = (picked: DayKey) => {
    setWeekPlanState({ day: picked, week });
    resetPlanningSteps(isDayPlanned(store.data, picked));
  };
  /** Goes on with the next day, then with those that were passed over; the week is planned with the last of them. */
  const finish = () => {
    markDayPlanned(store, day);
    const left = days.filter((each) => !isDayPlanned(store.data, each));
    const next = left.find((each) => each > day) ?? left[0];
    if (!next) {
      markWeekPlanned(store, { day, week });
      return true;
    }
    hooks.toast(`${longDayWord(day)} is planned`);
    pickDay(next);
    return false;
  };
  return renderPlanningSteps(store, hooks, {
    day,
    config: planViewConfig(data, 'week'),
    finish,
    days,
    pickDay,
  });
}

/** Plans on a phone, step by step: today, tomorrow, or the days of a week. */
export function renderPhonePlanner(
  store: PlanStore,
  tab: Exclude<PlannerTab, 'month'>,
  hooks: ShellHooks,
): HTMLElement {
  if (tab === 'week') return renderWeekSteps(store, hooks);
  return renderDaySteps(store, addDays(todayKey(), tab === 'today' ? 0 : 1), hooks);
}
