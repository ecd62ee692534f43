import type { ClockTime, DayKey, Weekday } from '#foundation/basic-types.ts';
import { clockText, todayKey, weekdayOf } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { habitEntryState, isHabitSkipped } from './habit-marks.ts';
import {
  doneInPeriod,
  habitRule,
  isBeforeStart,
  isHabitDue,
  isHabitTracking,
  sortedWeekdays,
  weekdayNames,
} from './habit-rules.ts';
import { habitsOnPages } from './habits-on-pages.ts';

/** How many minutes a habit takes in the plan of a day. */
export const habitMinutes = 30;

/** The weekdays on which a habit is planned, or null when it may be planned on any. */
export function habitPlanDays(habit: Habit): Weekday[] | null {
  const rule = habitRule(habit);
  if (rule.kind === 'fixed') return sortedWeekdays(rule.days);
  const days = sortedWeekdays(habit.planDays ?? []);
  return days.length ? days : null;
}

/** The time of day of a habit, or null. */
export function habitTime(habit: Pick<Habit, 'at'>): ClockTime | null {
  return habit.at && /^\d\d:\d\d$/.test(habit.at) ? habit.at : null;
}

/**
 * Whether a habit belongs on a day's plan. Paused habits are not left out here, so callers that list a day have to do
 * that.
 */
export function isHabitPlannable(plan: PlanDocument, habit: Habit, day: DayKey): boolean {
  const rule = habitRule(habit);
  if (!isHabitTracking(habit) || rule.kind === 'limit' || isBeforeStart(habit, day)) return false;
  if (habit.planExtra?.includes(day)) return true;
  if (habitPlanDays(habit)?.includes(weekdayOf(day)) === false) return false;
  if (rule.kind === 'fixed' || habitEntryState(plan, habit.id, day) === 'done') return true;
  if (rule.kind === 'after') return isHabitDue(plan, habit, day);
  return doneInPeriod(plan, habit, day, rule.per) < rule.times;
}

/**
 * When a habit is planned on a day: at the time set for that day, else at its usual one. Null when it was skipped or
 * taken off the day.
 */
export function habitTimeOnDay(plan: PlanDocument, habit: Habit, day: DayKey): ClockTime | null {
  if (isHabitSkipped(plan, habit.id, day)) return null;
  const own = habit.planTimes?.[day];
  if (own !== undefined) return habitTime({ at: own });
  return isHabitPlannable(plan, habit, day) ? habitTime(habit) : null;
}

/** The habits of a day's plan: timed ones by their time, then the others in order. */
export function habitsOfDay(plan: PlanDocument, day: DayKey = todayKey()): Habit[] {
  // Sorts after every time of day.
  const untimed = '~';
  const time = (habit: Habit) => habitTime(habit) ?? untimed;
  return habitsOnPages(plan)
    .filter((habit) => isHabitPlannable(plan, habit, day))
    .sort((a, b) => compareKeys(time(a), time(b)) || a.order - b.order);
}

/**
 * When a habit is planned, in words: "Mon, Wed at 7 AM". The weekdays are left out if the habit's rule names them
 * anyway.
 */
export function habitPlanText(habit: Habit): string {
  const rule = habitRule(habit);
  if (rule.kind === 'limit') return '';
  const days = rule.kind === 'fixed' ? '' : weekdayNames(habitPlanDays(habit) ?? []);
  const time = habitTime(habit);
  return [days, time && `at ${clockText(time)}`].filter(Boolean).join(' ');
}
