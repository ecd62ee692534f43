import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import { Remembered } from '#foundation/reads.ts';
import { moveToHash } from '#foundation/ui/overlay-history.ts';
import { planViewConfig } from '#plan/planning/planner-choices.ts';
import type { DayPlanTab } from '#plan/planning/planner-prefs.ts';
import { isDayPlanned, weekToPlan } from '#plan/reminders/plan-reminders.ts';
import { setPlannerTab } from '#shell/planner-tab.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { stopPlannedCountdown } from './planned-countdown.ts';

// What the planner remembers for as long as the application runs: its pages, the phone's steps and whoever opens them
// go by this file and need not know each other.

/** The week that is being planned. */
export interface WeekPlanState {
  /** The day on which it was begun, or the one that is chosen on a phone. */
  readonly day: DayKey;
  /** The start of the week, once one was chosen. */
  readonly week?: DayKey;
}

const weekPlan = new Remembered<(WeekPlanState & { readonly begunOn: DayKey }) | undefined>(undefined);

/** The week that a state stands for: the one to come at a week's end, unless one was chosen. */
export function plannedWeekStart(state: WeekPlanState): DayKey {
  return state.week ?? weekToPlan(state.day);
}

/** The week that is being planned. One that went by while the page stood open is let go. */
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

/** The first day that the month planner shows, once the person has leafed on; none for this week's start. */
export const monthWindowStart = new Remembered<DayKey | undefined>(undefined);

export type PlanningStep = 'calendar' | 'tasks' | 'schedule' | 'done';

/** How far the steps are by which a phone plans a day. */
export interface PlanningSteps {
  readonly step: PlanningStep;
  readonly tab: DayPlanTab | undefined;
  /** Tasks that were put aside and are not offered again. */
  readonly notNow: ReadonlySet<string>;
  /** The task for which another day is being chosen. */
  readonly whenFor: string | undefined;
  /** What waits for a time: the id of a task, or "h:" and that of a habit. */
  readonly pick: string | undefined;
}

const firstSteps: PlanningSteps = {
  step: 'calendar',
  tab: undefined,
  notNow: new Set(),
  whenFor: undefined,
  pick: undefined,
};

export const planningSteps = new Remembered<PlanningSteps>(firstSteps);

export function changePlanningSteps(changes: Partial<PlanningSteps>): void {
  planningSteps.value = { ...planningSteps.value, ...changes };
}

/** What the steps were taken for last: "day:" and a day, or "week". */
export const planningStepsFor = new Remembered<string | undefined>(undefined);

/** Begins the steps anew. What is planned already goes on at its tasks. */
export function resetPlanningSteps(isPlanned: boolean): void {
  planningSteps.value = { ...firstSteps, step: isPlanned ? 'tasks' : 'calendar' };
  stopPlannedCountdown();
}

/** A finished plan has been seen: whoever comes back to it goes on at its tasks. */
export function leaveFinishedPlan(): void {
  if (planningSteps.value.step === 'done') resetPlanningSteps(true);
}

/**
 * Opens the planner for a day, or for its week when that is what the plan view plans. The steps of a phone begin with
 * it.
 */
export function openPlanning(store: PlanStore, key: string, day: DayKey = todayKey()): void {
  const isWeek = key === 'week' || planViewConfig(store.data, key).span === 'week';
  const isTomorrow = day === addDays(todayKey(), 1);
  resetPlanningSteps(isDayPlanned(store.data, day));
  planningStepsFor.value = isWeek ? 'week' : `day:${day}`;
  setPlannerTab(isWeek ? 'week' : isTomorrow ? 'tomorrow' : 'today');
  moveToHash('planner');
}
