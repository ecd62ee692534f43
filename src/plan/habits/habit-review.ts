import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { compareNames } from '#foundation/ordering.ts';
import { derived } from '#plan/document/derived.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { bestStreak, habitMissedTwice, habitSuccessRatio, successText } from './habit-progress.ts';
import { isHabitPaused, isHabitTracking } from './habit-rules.ts';

/** How it stands with a habit, from the one to look at first to the one to leave alone. */
export type HabitLook = 'behind' | 'slip' | 'new' | 'ok';

const looks: readonly HabitLook[] = ['behind', 'slip', 'new', 'ok'];

/** How a habit went over the last four weeks. */
export interface HabitReviewState {
  readonly look: HabitLook;
  readonly word: string;
  /** 75% · 15/20 days, or a dash while there is nothing to count. */
  readonly rate: string;
}

const missedTwice = { look: 'slip', word: 'Missed twice in a row' } as const;

/** How a habit stands after the four weeks that end with a day. */
export function habitReviewState(
  plan: PlanDocument,
  habit: Habit,
  day: DayKey = todayKey(),
): HabitReviewState {
  const noRate = { rate: '—' };
  if (isHabitPaused(habit, day)) return { look: 'new', word: 'Paused', ...noRate };
  const isMissedTwice = habitMissedTwice(plan, habit, day) !== null;
  const success = habitSuccessRatio(plan, habit, 28, day);
  if (!success) return { ...(isMissedTwice ? missedTwice : { look: 'new', word: 'New' }), ...noRate };

  const rate = `${Math.round(success.ratio * 100)}% · ${successText(success)}`;
  if (isMissedTwice) return { ...missedTwice, rate };
  if (success.ratio >= 0.7) return { look: 'ok', word: 'On track', rate };
  if (success.ratio >= 0.4) return { look: 'slip', word: 'Slipping', rate };
  return { look: 'behind', word: 'Behind', rate };
}

/** A habit with how it stands. */
export interface ReviewedHabit extends HabitReviewState {
  readonly habit: Habit;
}

/** All habits that are tracked, those to look at first in front. */
export const reviewedHabits = derived((plan, day: DayKey): readonly ReviewedHabit[] =>
  plan.habits
    .filter(isHabitTracking)
    .map((habit) => ({ habit, ...habitReviewState(plan, habit, day) }))
    .sort(
      (a, b) => looks.indexOf(a.look) - looks.indexOf(b.look) || compareNames(a.habit.label, b.habit.label),
    ),
);

/** The longest run of done days among some habits in the last three months, with the first that had it. */
export function longestStreak(
  plan: PlanDocument,
  habits: readonly Habit[],
  day: DayKey = todayKey(),
): { days: number; habit: Habit } | undefined {
  let longest: { days: number; habit: Habit } | undefined;
  for (const habit of habits) {
    const days = bestStreak(plan, habit, 90, day);
    if (days > (longest?.days ?? 0)) longest = { days, habit };
  }
  return longest;
}
