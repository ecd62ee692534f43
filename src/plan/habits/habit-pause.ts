import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, daysBetween, shortDayLabel, todayKey } from '#foundation/dates.ts';
import type { Habit } from '#plan/document/habit-types.ts';

/** What a habit remembers about its pauses. */
export type HabitPauses = Pick<Habit, 'pausedFrom' | 'pausedUntil' | 'earlierPauses'>;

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

/** On how many days between two days, both included, a habit rested because the person paused it. */
export function pausedDaysBetween(habit: HabitPauses, first: DayKey, last: DayKey): number {
  const { pausedFrom, pausedUntil, earlierPauses } = habit;
  const daysOf = (from: DayKey, until: DayKey) => {
    if (from > last || until < first || from > until) return 0;
    return daysBetween(from > first ? from : first, until < last ? until : last) + 1;
  };
  let days = pausedFrom && pausedUntil ? daysOf(pausedFrom, pausedUntil) : 0;
  for (const from in earlierPauses) days += daysOf(from, earlierPauses[from] ?? '');
  return days;
}

/** A pause that begins on a day. One that ended the day before goes on, and an older one is remembered. */
export function pauseFrom(
  { pausedFrom, pausedUntil, earlierPauses }: HabitPauses,
  choice: string,
  day: DayKey = todayKey(),
): HabitPauses {
  const next = { pausedFrom: day, pausedUntil: pauseUntil(choice, day) };
  if (!pausedFrom || !pausedUntil) return next;
  if (pausedUntil >= addDays(day, -1)) return { ...next, pausedFrom };
  return { ...next, earlierPauses: { ...earlierPauses, [pausedFrom]: pausedUntil } };
}

/**
 * What ends a habit's pause on a day. The pause is remembered up to the day before, because without it the days on
 * which the habit rested would count as missed.
 */
export function endOfPause(
  { pausedFrom }: Pick<Habit, 'pausedFrom'>,
  day: DayKey = todayKey(),
): Pick<Habit, 'pausedFrom' | 'pausedUntil'> {
  if (!pausedFrom || pausedFrom >= day) return { pausedFrom: null, pausedUntil: null };
  return { pausedFrom, pausedUntil: addDays(day, -1) };
}

/** What a habit that is tracked again remembers of the days since it was left: it rested, as in a pause. */
export function restSince(habit: HabitPauses, left: DayKey, day: DayKey = todayKey()): HabitPauses {
  if (left >= day || pausedDaysBetween(habit, day, day) > 0) return {};
  const rest = pauseFrom(habit, 'resume', left);
  return { ...rest, ...endOfPause(rest, day) };
}
