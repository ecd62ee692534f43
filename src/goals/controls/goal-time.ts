import './goal-time.css';
import { daysBetween, monthDayOrYear, todayKey } from '#foundation/dates.ts';
import { makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import { goalCategory } from '#plan/goals/goal-categories.ts';
import { hasNumberMeasure } from '#plan/goals/goal-measures.ts';
import { goalPace, paceLabels, timeLeftText } from '#plan/goals/goal-pace.ts';

/** Whether a goal is on track. Undefined if that can't be told. */
export function paceLabel(goal: Goal): HTMLElement | undefined {
  const { state } = goalPace(goal);
  const isKnown = hasNumberMeasure(goal) && state !== 'none';
  return isKnown ? makeSpan(`goal-pace is-${state}`, paceLabels[state]) : undefined;
}

/** The target date of a goal and whether it is on track. Undefined if neither is known, or if the goal is achieved. */
export function renderGoalTime(goal: Goal): HTMLElement | undefined {
  const { targetDate } = goal;
  const label = paceLabel(goal);
  if (goalCategory(goal) === 'achieved' || !(targetDate || label)) return undefined;
  return makeDiv(
    'goal-time',
    targetDate && `${monthDayOrYear(targetDate)} · ${timeLeftText(daysBetween(todayKey(), targetDate))}`,
    label,
  );
}
