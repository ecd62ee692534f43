import type { DayKey } from '#foundation/basic-types.ts';

/**
 * A worked-out day, or none when it lies outside the years 1 to 9999.
 *
 * Numbers that a person types know no bound; a day that cannot be written as a key must never reach the plan.
 */
export function possibleDay(day: DayKey): DayKey | null {
  return /^\d{4}-\d{2}-\d{2}$/.test(day) && day >= '0001-01-01' ? day : null;
}
