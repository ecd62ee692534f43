import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, daysBetween, shortDayLabel, todayKey } from '#foundation/dates.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { habitDayState, habitRule } from './habit-rules.ts';

/** The last day of a pause that lasts until the person ends it. */
export const pauseForever: DayKey = '9999-12-31';

/** How long a paused habit rests: "Paused until Wed Apr 22", or "Paused" if the person has to end it. */
export function pauseText({ pausedUntil }: Pick<Habit, 'pausedUntil'>): string {
  return pausedUntil && pausedUntil !== pauseForever
    ? `Paused until ${shortDayLabel(pausedUntil)}`
    : 'Paused';
}

const pauseDays: Readonly<Record<string, number>> = { week: 7, twoweeks: 14 };

/** The last day of a pause that begins on a day. */
export function pauseUntil(choice: string, from: DayKey = todayKey()): DayKey {
  const days = pauseDays[choice];
  return days ? addDays(from, days - 1) : pauseForever;
}

/** The most days of a pause that are marked as skipped. */
const mostSkipped = 400;

/**
 * The days of an ended pause that would count as missed after the next one has begun, because a habit remembers only one
 * pause. So these days have to be marked as skipped.
 */
export function daysToSkip(plan: PlanDocument, habit: Habit, day: DayKey = todayKey()): DayKey[] {
  const { pausedFrom, pausedUntil } = habit;
  if (!pausedFrom || !pausedUntil || pausedUntil >= addDays(day, -1)) return [];
  if (habitRule(habit).kind !== 'fixed') return [];
  // However long ago the pause was, a row of done days can reach back to before it.
  const length = Math.min(daysBetween(pausedFrom, pausedUntil) + 1, mostSkipped);
  const alwaysOn = { ...habit, pausedFrom: null };
  return Array.from({ length: Math.max(0, length) }, (_, back) => addDays(pausedUntil, -back)).filter(
    (each) => habitDayState(plan, alwaysOn, each) === 'missed',
  );
}

/** A pause that begins on a day. One that ended the day before goes on. */
export function pauseFrom(
  { pausedFrom, pausedUntil }: Pick<Habit, 'pausedFrom' | 'pausedUntil'>,
  choice: string,
  day: DayKey = todayKey(),
): Pick<Habit, 'pausedFrom' | 'pausedUntil'> {
  const goesOn = pausedFrom && pausedUntil && pausedUntil >= addDays(day, -1);
  return { pausedFrom: goesOn ? pausedFrom : day, pausedUntil: pauseUntil(choice, day) };
}

/**
 * What ends a habit's pause on a day. The pause is remembered up to the day before, because without it the days on which
 * the habit rested would count as missed.
 */
export function endOfPause(
  { pausedFrom }: Pick<Habit, 'pausedFrom'>,
  day: DayKey = todayKey(),
): Pick<Habit, 'pausedFrom' | 'pausedUntil'> {
  if (!pausedFrom || pausedFrom >= day) return { pausedFrom: null, pausedUntil: null };
  return { pausedFrom, pausedUntil: addDays(day, -1) };
}
