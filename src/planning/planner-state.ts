import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import { Signal } from '#foundation/signals.ts';
import { moveToHash } from '#foundation/ui/overlay-history.ts';
import { isDayPlanned, weekToPlan } from '#plan/planning/planned-periods.ts';
import type { DayPlanTab } from '#plan/planning/planner-prefs.ts';
import { planViewConfig } from '#plan/planning/planner-prefs.ts';
import { setPlannerTab } from '#shell/planner-tab.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { stopPlannedCountdown } from './planned-countdown.ts';

// What the planner remembers until the application is reloaded. The planner's pages, the steps on a phone, and the code
// that opens them share this file, so that they needn't import each other.

/** The week that is being planned. */
export interface WeekPlanState {
  /** The day on which planning began, or on a phone the chosen day. */
  readonly day: DayKey;
  /** The first day of the week, if the person has chosen one. */
  readonly week?: DayKey;
}

const weekPlan = new Signal<(WeekPlanState & { readonly begunOn: DayKey }) | undefined>(undefined);

/** The first day of the planned week. Unless one was chosen, it is the current week, or the next one at a weekend. */
export function plannedWeekStart(state: WeekPlanState): DayKey {
  return state.week ?? weekToPlan(state.day);
}

/** The week that is being planned. If it has ended while the page stood open, it is replaced. */
export function weekPlanState(): WeekPlanState {
  const today = todayKey();
  const state = weekPlan.value;
  const isOver =
    state !== undefined && state.begunOn !== today && plannedWeekStart(state) < weekToPlan(today);
  return state === undefined || isOver ? { day: today } : state;
}

export function setWeekPlanState({ day, week }: WeekPlanState): void {
  weekPlan.value = { day, ...(week && { week }), begunOn: todayKey() };
}

/** The first day that the month planner shows. Undefined stands for the start of the current week. */
export const monthWindowStart = new Signal<DayKey | undefined>(undefined);

export type PlanningStep = 'calendar' | 'tasks' | 'schedule' | 'done';

/** The state of the steps in which a phone plans a day. */
export interface PlanningSteps {
  readonly step: PlanningStep;
  readonly tab: DayPlanTab | undefined;
  /** The ids of tasks that were put aside. They aren't offered again. */
  readonly notNow: ReadonlySet<string>;
  /** The id of the task whose menu with other days is open. */
  readonly whenFor: string | undefined;
  /** The picked item that waits for a time: the id of a task, or "h:" and the id of a habit. */
  readonly pick: string | undefined;
}

const firstSteps: PlanningSteps = {
  step: 'calendar',
  tab: undefined,
  notNow: new Set(),
  whenFor: undefined,
  pick: undefined,
};

export const planningSteps = new Signal<PlanningSteps>(firstSteps);

export function changePlanningSteps(changes: Partial<PlanningSteps>): void {
  planningSteps.value = { ...planningSteps.value, ...changes };
}

/** The subject of the current steps: "day:<day>", or "week". */
export const planningStepsFor = new Signal<string | undefined>(undefined);

/** Starts the steps again. A plan that is already finished opens at its tasks. */
export function resetPlanningSteps(isPlanned: boolean): void {
  planningSteps.value = { ...firstSteps, step: isPlanned ? 'tasks' : 'calendar' };
  stopPlannedCountdown();
}

/** Resets a finished plan when the planner is left, so that it opens at its tasks next time. */
export function leaveFinishedPlan(): void {
  if (planningSteps.value.step === 'done') resetPlanningSteps(true);
}

/**
 * Opens the planner for a day. It opens the week instead if `key` is "week" or a plan view that covers a week. On a
 * phone, the steps start again.
 */
export function openPlanning(store: PlanStore, key: string, day: DayKey = todayKey()): void {
  const isWeek = key === 'week' || planViewConfig(store.data, key).span === 'week';
  const isTomorrow = day === addDays(todayKey(), 1);
  resetPlanningSteps(isDayPlanned(store.data, day));
  planningStepsFor.value = isWeek ? 'week' : `day:${day}`;
  setPlannerTab(isWeek ? 'week' : isTomorrow ? 'tomorrow' : 'today');
  moveToHash('planner');
}
