import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, shortDayLabel, todayKey } from '#foundation/dates.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { habitEntryState, lastDoneDate } from './habit-marks.ts';
import { pauseText } from './habit-pause.ts';
import { habitStreak } from './habit-progress.ts';
import {
  describeHabitRule,
  doneInPeriod,
  habitRule,
  isHabitPaused,
  limitCountInPeriod,
  thisPeriodWords,
} from './habit-rules.ts';

/** Why a habit isn't asked for on a day on which it otherwise would be, in words. Empty if it is. */
function restText(plan: PlanDocument, habit: Habit, day: DayKey): string {
  if (isHabitPaused(habit, day)) return pauseText(habit).replace(/^P/, 'p');
  return habitEntryState(plan, habit.id, day) === 'skipped' ? 'skipped' : '';
}

/** How a habit stands on a day, in a few words: "2 of 3 this week", "weekdays · 4-day streak", "every day · skipped". */
export function habitStatusText(plan: PlanDocument, habit: Habit, day: DayKey = todayKey()): string {
  return [progressText(plan, habit, day), restText(plan, habit, day)].filter(Boolean).join(' · ');
}

function progressText(plan: PlanDocument, habit: Habit, day: DayKey): string {
  const rule = habitRule(habit);
  switch (rule.kind) {
    case 'limit': {
      const used = limitCountInPeriod(plan, habit, day);
      if (rule.per === 'day' && !rule.atMost) return used > 0 ? 'slipped today' : 'held today';
      return `${used} of ${rule.atMost} used ${thisPeriodWords(rule.per)}`;
    }
    case 'quota':
      return `${doneInPeriod(plan, habit, day, rule.per)} of ${rule.times} ${thisPeriodWords(rule.per)}`;
    case 'fixed': {
      const streak = habitStreak(plan, habit, day);
      return describeHabitRule(rule) + (streak > 0 ? ` · ${streak}-day streak` : '');
    }
    case 'after': {
      const last = lastDoneDate(plan, habit.id, day);
      const next = last ? addDays(last, rule.everyDays) : day;
      return describeHabitRule(rule) + (next > day ? ` · next ${shortDayLabel(next)}` : '');
    }
  }
}
