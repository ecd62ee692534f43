import type { DayKey } from '#foundation/basic-types.ts';

/**
 * A computed day, or null when it is outside the years 1 to 9999.
 *
 * People can type numbers of any size, but a day that can't be written as a key must never reach the plan.
 */
export function possibleDay(day: DayKey): DayKey | null {
  return /^\d{4}-\d{2}-\d{2}$/.test(day) && day >= '0001-01-01' ? day : null;
}
