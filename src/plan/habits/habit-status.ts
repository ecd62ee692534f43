/*
 * Puts how a habit stands on a day into one short phrase, worded by the kind of its rule. Limits
 * and quotas show a count for their period, fixed days add a streak to the rule, and a rule that
 * counts from the last time shows only itself.
 */
import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { habitPeriodProgress, habitStreak } from './habit-progress.ts';
import {
  describeHabitRule,
  doneInPeriod,
  habitEntryCount,
  habitRule,
  thisPeriodWords,
} from './habit-rules.ts';

/** How a habit stands on a day, in a few words: "2 of 3 this week", "weekdays · 4-day streak". */
export function habitStatusText(plan: PlanDocument, habit: Habit, day: DayKey = todayKey()): string {
  const rule = habitRule(habit);
  switch (rule.kind) {
    case 'limit': {
      const { done, want } = habitPeriodProgress(plan, habit, day);
      if (want !== null) return `${done} of ${want} used ${thisPeriodWords(rule.per)}`;
      // Without a number to count against, as with a limit of none a day, one slip decides.
      return habitEntryCount(plan, habit, day) > 0 ? 'slipped today' : 'held today';
    }
    case 'quota':
      return `${doneInPeriod(plan, habit, day, rule.per)} of ${rule.times} ${thisPeriodWords(rule.per)}`;
    case 'fixed': {
      const streak = habitStreak(plan, habit, day);
      return describeHabitRule(rule) + (streak > 0 ? ` · ${streak}-day streak` : '');
    }
    case 'after':
      return describeHabitRule(rule);
  }
}
