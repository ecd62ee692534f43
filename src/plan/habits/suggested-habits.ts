import type { DayKey } from '#foundation/basic-types.ts';
import { daysBetween, todayKey, weekdayOf } from '#foundation/dates.ts';
import { derived } from '#plan/document/derived.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { habitInSpace } from '#plan/lists/spaces.ts';
import { habitPlanDays, habitsOfDay } from './habit-day-plan.ts';
import { lastDoneDate } from './habit-marks.ts';
import { habitNudge } from './habit-nudge.ts';
import { habitRule, habitStart, isHabitPaused, isHabitTracking } from './habit-rules.ts';
import { habitsOnPages } from './habits-on-pages.ts';

/** After this many days without being done, a habit counts as neglected. */
export const habitQuietDays = 14;

/** A habit that could be put on a day, and why. */
export interface SuggestedHabit {
  readonly habit: Habit;
  readonly why: string;
  /** How many days have passed since it was last done, or since it began. */
  readonly quiet: number;
}

/** The habits of a day, and those that could be put on it. */
export interface DayHabitPlan {
  readonly day: readonly Habit[];
  readonly suggested: readonly SuggestedHabit[];
}

function whyNow(plan: PlanDocument, habit: Habit, today: DayKey): SuggestedHabit | undefined {
  const lastDone = lastDoneDate(plan, habit.id, today);
  const since = lastDone ?? habitStart(habit);
  const quiet = since ? daysBetween(since, today) : 0;
  const neglected = lastDone ? `Not done in ${quiet} days` : 'Not done yet';
  const why = habitNudge(plan, habit, today) ?? (quiet >= habitQuietDays ? neglected : undefined);
  return why === undefined ? undefined : { habit, why, quiet };
}

const habitPlan = derived((plan, day: DayKey): DayHabitPlan => {
  const today = todayKey();
  const isThere = (habit: Habit) => !isHabitPaused(habit, day) && habitInSpace(plan, habit);
  const ofDay = habitsOfDay(plan, day).filter(isThere);
  const taken = new Set(ofDay);
  const suggested = habitsOnPages(plan)
    .filter(
      (habit) =>
        !taken.has(habit) &&
        isThere(habit) &&
        isHabitTracking(habit) &&
        habitRule(habit).kind !== 'limit' &&
        habitPlanDays(habit)?.includes(weekdayOf(day)) !== false,
    )
    .flatMap((habit) => whyNow(plan, habit, today) ?? [])
    .sort((a, b) => b.quiet - a.quiet || a.habit.order - b.habit.order);
  return { day: ofDay, suggested };
});

/**
 * The habits that belong on a day, and others that are suggested for it because they are hard to keep or have not been
 * done for long, the longest first.
 */
export function dayHabitPlan(plan: PlanDocument, day: DayKey): DayHabitPlan {
  return habitPlan(plan, day);
}
