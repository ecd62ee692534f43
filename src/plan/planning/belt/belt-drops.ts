import type { DayKey, Impact } from '#foundation/basic-types.ts';
import { addDays } from '#foundation/dates.ts';
import type { Task } from '#plan/document/task-types.ts';
import { beltPositionToDays, describeBeltDate } from './belt-days.ts';
import { type BeltBasis, type BeltImpact, beltImpactRows } from './belt-settings.ts';
import { beltDateOf, beltImpactOf } from './belt-tasks.ts';

/** Where something is let go: on a belt, or over Someday, what is done today, or the wastebasket. */
export type BeltDrop =
  | {
      readonly to: 'belt';
      /** The place along the belt, and the row. */
      readonly place: number;
      readonly impact: BeltImpact;
      /** The place at which it stood before, if on a belt: a block may have been pushed back from that of its date. */
      readonly from?: number | undefined;
    }
  | { readonly to: 'someday' | 'done' | 'trash' };

/** What a drop makes of a task. What is not named stays as it is. */
export interface BeltChange {
  /** The words for it. */
  readonly said: string;
  readonly becomes?: 'someday' | 'done' | 'trash';
  readonly date?: DayKey | null;
  readonly impact?: Impact | null;
}

/** Whether something is let go where it reads the same as where it stood: it keeps its date then. */
export function keepsBeltDate(drop: BeltDrop): boolean {
  if (drop.to !== 'belt' || drop.from === undefined) return false;
  return beltPositionToDays(drop.place) === beltPositionToDays(drop.from);
}

function impactWords(impact: BeltImpact): string {
  const label = beltImpactRows.find(({ id }) => id === impact)?.label;
  return impact === 'none' ? 'No impact set' : `${label} impact`;
}

/** What a drop makes of a task, if anything. */
export function beltDropChange(
  task: Task,
  drop: BeltDrop,
  basis: BeltBasis,
  today: DayKey,
): BeltChange | undefined {
  switch (drop.to) {
    case 'someday':
      return { said: 'Moved to Someday', becomes: 'someday' };
    case 'trash':
      return { said: 'Moved to Trash', becomes: 'trash' };
    case 'done':
      return task.status === 'open' ? { said: 'Done', becomes: 'done' } : undefined;
  }
  const days = beltPositionToDays(drop.place);
  const date = days === null ? null : addDays(today, days);
  const before = beltDateOf(task, basis);
  // What is overdue stands where today is.
  const isStillLate = days === 0 && before !== null && before < today;
  const hasNewDate = date !== before && !isStillLate && !keepsBeltDate(drop);
  const hasNewImpact = drop.impact !== beltImpactOf(task);
  if (!hasNewDate && !hasNewImpact) return undefined;
  const words = [
    hasNewDate && describeBeltDate(basis, days, today),
    hasNewImpact && impactWords(drop.impact),
  ];
  return {
    said: words.filter(Boolean).join(' · '),
    ...(hasNewDate && { date }),
    ...(hasNewImpact && { impact: drop.impact === 'none' ? null : drop.impact }),
  };
}
