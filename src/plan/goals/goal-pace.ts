import type { DayKey } from '#foundation/basic-types.ts';
import { dateKeyOf, daysBetween, todayKey } from '#foundation/dates.ts';
import { plural } from '#foundation/text.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import { measureFraction } from './goal-measures.ts';

/** Whether a goal is ahead of its schedule, on track or behind; "none" if it has no schedule. */
export type PaceState = 'ahead' | 'on' | 'behind' | 'none';

/** How much of a goal is done against how much of its time has passed, in whole percent. */
export interface GoalPace {
  done: number;
  /** Null without a target date that lies after the goal's creation. */
  time: number | null;
  state: PaceState;
}

/** What the paces are called; nothing is shown for "none". */
export const paceLabels: Readonly<Record<PaceState, string>> = {
  ahead: 'Ahead',
  on: 'On track',
  behind: 'Behind',
  none: '',
};

// A difference of about this many percentage points still counts as on track.
const paceBand = 10;

function wholePercent(fraction: number): number {
  return Number.isFinite(fraction) ? Math.min(100, Math.max(0, Math.round(fraction * 100))) : 0;
}

/** Compares the progress of a goal with the time that has passed. */
export function goalPace(
  goal: Pick<Goal, 'measure' | 'createdAt' | 'targetDate'>,
  today: DayKey = todayKey(),
): GoalPace {
  const done = wholePercent(measureFraction(goal));
  const created = goal.createdAt ? dateKeyOf(goal.createdAt) : '';
  if (!goal.targetDate || !created || goal.targetDate <= created) return { done, time: null, state: 'none' };
  const time = wholePercent(daysBetween(created, today) / daysBetween(created, goal.targetDate));
  const state = done >= time + paceBand ? 'ahead' : done >= time - paceBand ? 'on' : 'behind';
  return { done, time, state };
}

/** How long there is until a target date, in words; `days` counts from today to it. */
export function timeLeftText(days: number): string {
  if (days < 0) return `${-days} ${days === -1 ? 'day' : 'days'} past`;
  if (days === 0) return 'Due today';
  if (days <= 31) return `${plural(days, 'day')} left`;
  if (days <= 90) return `${Math.round(days / 7)} weeks left`;
  if (days <= 730) return `${Math.round(days / 30.4)} months left`;
  return `${Math.round(days / 365)} years left`;
}
