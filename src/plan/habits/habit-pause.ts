import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import type { Habit } from '#plan/document/habit-types.ts';

/** The last day of a pause that lasts until the person ends it. */
export const pauseForever: DayKey = '9999-12-31';

const pauseDays: Readonly<Record<string, number>> = { week: 7, twoweeks: 14 };

/** The last day of a pause that begins on a day. */
export function pauseUntil(choice: string, from: DayKey = todayKey()): DayKey {
  const days = pauseDays[choice];
  return days ? addDays(from, days - 1) : pauseForever;
}

/** A pause that begins on a day. One that ended the day before goes on, because a habit remembers only one. */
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
