import { daysBetween, todayKey } from '#foundation/dates.ts';
import { makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { bestStreak, type HabitSuccess, habitSuccessRatio } from '#plan/habits/habit-progress.ts';
import { habitRule, rulePeriod } from '#plan/habits/habit-rules.ts';
import { habitCalendarStart } from './habit-calendar.ts';

const unitWords: Readonly<Record<HabitSuccess['unit'], string>> = {
  day: 'days done',
  week: 'weeks hit',
  month: 'months hit',
  turn: 'times done',
};

const fourMonths = 120;

const stat = (number: string | number, words: string) =>
  makeDiv('hab-stat', makeSpan('hab-stat-number', number), makeSpan('hab-stat-words', words));

/** Statistics of a habit. Empty if there is nothing to count yet. */
export function habitStats(plan: PlanDocument, habit: Habit): HTMLElement[] {
  const isMonthly = rulePeriod(habitRule(habit)) === 'month';
  const days = isMonthly ? fourMonths : daysBetween(habitCalendarStart(), todayKey()) + 1;
  const success = habitSuccessRatio(plan, habit, days);
  const best = bestStreak(plan, habit);
  const span = `last 4 ${isMonthly ? 'months' : 'weeks'}`;
  return [
    ...(success ? [stat(`${success.hit}/${success.of}`, `${unitWords[success.unit]}, ${span}`)] : []),
    ...(best > 1 ? [stat(best, 'best run')] : []),
  ];
}
