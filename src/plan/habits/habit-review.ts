import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import { compareNames } from '#foundation/ordering.ts';
import { derived } from '#plan/document/derived.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { bestStreak, habitMissedTwice, habitSuccessRatio, successText } from './habit-progress.ts';
import {
  type HabitDayState,
  habitDayResult,
  habitDayState,
  habitRule,
  isBeforeStart,
  isHabitPaused,
  isHabitTracking,
} from './habit-rules.ts';
import { habitsInSpace } from './habits-on-pages.ts';

const reviewedDays = 28;

/** How well a habit is kept. The states that need attention come first. */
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

/** The last day that counts. A day that is still open does not count yet. */
function lastJudgedDay(plan: PlanDocument, habit: Habit, day: DayKey): DayKey {
  const isOpen = habitRule(habit).kind === 'fixed' && habitDayResult(plan, habit, day) === 'open';
  return isOpen ? addDays(day, -1) : day;
}

/** The state of a habit over the four weeks that end with a day. */
export function habitReviewState(
  plan: PlanDocument,
  habit: Habit,
  day: DayKey = todayKey(),
): HabitReviewState {
  const noRate = { rate: '—' };
  if (isHabitPaused(habit, day)) return { look: 'new', word: 'Paused', ...noRate };
  const isMissedTwice = habitMissedTwice(plan, habit, day) !== null;
  const success = habitSuccessRatio(plan, habit, reviewedDays, lastJudgedDay(plan, habit, day));
  if (!success) return { ...(isMissedTwice ? missedTwice : { look: 'new', word: 'New' }), ...noRate };

  const rate = `${Math.round(success.ratio * 100)}% · ${successText(success)}`;
  if (isMissedTwice) return { ...missedTwice, rate };
  if (success.ratio >= 0.7) return { look: 'ok', word: 'On track', rate };
  if (success.ratio >= 0.4) return { look: 'slip', word: 'Slipping', rate };
  return { look: 'behind', word: 'Behind', rate };
}

/** How a day went, or that the habit had not begun. */
export type ReviewedDay = HabitDayState | 'before';

/** A habit with its state. */
export interface ReviewedHabit extends HabitReviewState {
  readonly habit: Habit;
  /** The days of the four weeks, the oldest first. */
  readonly days: readonly ReviewedDay[];
}

/** The four weeks that end with a day, the oldest first. */
export function reviewedWeeks(day: DayKey): DayKey[] {
  return Array.from({ length: reviewedDays }, (_, index) => addDays(day, index + 1 - reviewedDays));
}

/** All tracked habits of the current space that pages show. Those that need attention come first. */
export const reviewedHabits = derived((plan, day: DayKey): readonly ReviewedHabit[] => {
  const weeks = reviewedWeeks(day);
  return habitsInSpace(plan)
    .filter(isHabitTracking)
    .map((habit) => ({
      habit,
      ...habitReviewState(plan, habit, day),
      days: weeks.map((each) => (isBeforeStart(habit, each) ? 'before' : habitDayState(plan, habit, each))),
    }))
    .sort(
      (a, b) => looks.indexOf(a.look) - looks.indexOf(b.look) || compareNames(a.habit.label, b.habit.label),
    );
});

/** The longest run of done days in the last three months among the tracked habits, with the first that had it. */
export const longestStreak = derived((plan, day: DayKey): { days: number; habit: Habit } | undefined => {
  let longest: { days: number; habit: Habit } | undefined;
  for (const { habit } of reviewedHabits(plan, day)) {
    const days = bestStreak(plan, habit, 90, day);
    if (days > (longest?.days ?? 0)) longest = { days, habit };
  }
  return longest;
});
