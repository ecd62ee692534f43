import type { DayKey } from '#foundation/basic-types.ts';
import { dateKeyOf, daysBetween, todayKey } from '#foundation/dates.ts';
import { derivedGroups } from '#plan/document/derived.ts';
import type { HabitEntry, HabitMark } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

/** The marks of one habit. */
interface HabitMarks {
  byDay: Map<DayKey, HabitEntry>;
  /** The days marked done, in order. */
  doneDays: DayKey[];
  skippedDays: DayKey[];
}

const entriesByHabit = derivedGroups('habitEntries', () => ({ habitId }) => [habitId]);

// The entries of a habit are in a new array whenever one of them has changed, so the array can serve as the key.
const marksOfEntries = new WeakMap<readonly HabitEntry[], HabitMarks>();

function marksOf(plan: PlanDocument, habitId: string): HabitMarks | undefined {
  const entries = entriesByHabit(plan).get(habitId);
  if (!entries) return undefined;
  const known = marksOfEntries.get(entries);
  if (known) return known;
  const marks: HabitMarks = { byDay: new Map(), doneDays: [], skippedDays: [] };
  for (const entry of entries) {
    if (marks.byDay.has(entry.date)) continue;
    marks.byDay.set(entry.date, entry);
    if (entry.state === 'done') marks.doneDays.push(entry.date);
    if (entry.state === 'skipped') marks.skippedDays.push(entry.date);
  }
  marks.doneDays.sort();
  marksOfEntries.set(entries, marks);
  return marks;
}

/** The mark of a habit on a day, or none. */
export function habitEntryOn(plan: PlanDocument, habitId: string, day: DayKey): HabitEntry | undefined {
  return marksOf(plan, habitId)?.byDay.get(day);
}

/** What was marked for a habit on a day; "unknown" when nothing was. */
export function habitEntryState(plan: PlanDocument, habitId: string, day: DayKey): HabitMark | 'unknown' {
  return habitEntryOn(plan, habitId, day)?.state ?? 'unknown';
}

/** Whether a habit was skipped on a day. */
export function isHabitSkipped(plan: PlanDocument, habitId: string, day: DayKey): boolean {
  return habitEntryState(plan, habitId, day) === 'skipped';
}

/** Whether the mark of a day was made on a later day; null when there is no mark or its time is not known. */
export function markedLate(plan: PlanDocument, habitId: string, day: DayKey): boolean | null {
  const markedAt = habitEntryOn(plan, habitId, day)?.markedAt;
  return markedAt ? dateKeyOf(markedAt) > day : null;
}

/** The last day on which a habit was done, up to and including `day`, or null. */
export function lastDoneDate(plan: PlanDocument, habitId: string, day: DayKey = todayKey()): DayKey | null {
  const days = doneDaysOf(plan, habitId);
  return days[countUpTo(days, day) - 1] ?? null;
}

/** The days on which a habit was marked done, in order. */
export function doneDaysOf(plan: PlanDocument, habitId: string): readonly DayKey[] {
  return marksOf(plan, habitId)?.doneDays ?? [];
}

/** On how many days between two days, both included, a habit was done. */
export function doneDaysBetween(plan: PlanDocument, habitId: string, first: DayKey, last: DayKey): number {
  const days = doneDaysOf(plan, habitId);
  let count = 0;
  for (let index = countUpTo(days, last) - 1; index >= 0 && (days[index] ?? '') >= first; index--) count++;
  return count;
}

/** On how many days between two days, both included, a habit was skipped. */
export function skippedDaysBetween(plan: PlanDocument, habitId: string, first: DayKey, last: DayKey): number {
  const days = marksOf(plan, habitId)?.skippedDays ?? [];
  return days.filter((day) => day >= first && day <= last).length;
}

/** On how many days in a row, up to a day, a habit was marked done. */
export function doneDaysInRow(plan: PlanDocument, habitId: string, day: DayKey): number {
  const days = doneDaysOf(plan, habitId);
  const last = countUpTo(days, day) - 1;
  if (days[last] !== day) return 0;
  let low = 0;
  let high = last;
  // For days in a row, the distance in days equals the distance between their positions.
  while (low < high) {
    const middle = (low + high) >> 1;
    if (daysBetween(days[middle] ?? '', day) === last - middle) high = middle;
    else low = middle + 1;
  }
  return last - low + 1;
}

/** How many of the sorted days lie on or before a day. */
function countUpTo(days: readonly DayKey[], day: DayKey): number {
  let low = 0;
  let high = days.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((days[middle] ?? '') <= day) low = middle + 1;
    else high = middle;
  }
  return low;
}
