import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { habitMissedTwice, habitSuccessRatio } from './habit-progress.ts';
import { isHabitPaused, isHabitTracking } from './habit-rules.ts';

const fewestCounted = 4;

/** Why a habit seems hard to keep at the moment, in words, or null if it does not. */
export function habitNudge(plan: PlanDocument, habit: Habit, day: DayKey = todayKey()): string | null {
  if (!isHabitTracking(habit) || isHabitPaused(habit, day)) return null;
  const missed = habitMissedTwice(plan, habit, day);
  if (missed) return missed.said;
  const month = habitSuccessRatio(plan, habit, 28, day);
  if (!month || month.of < fewestCounted || month.ratio >= 0.5) return null;
  return `Done ${month.hit} of ${month.of} times in the last four weeks`;
}
