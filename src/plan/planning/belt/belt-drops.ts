import type { DayKey, Impact } from '#foundation/basic-types.ts';
import { addDays } from '#foundation/dates.ts';
import type { Task } from '#plan/document/task-types.ts';
import { beltPositionToDays, describeBeltDate } from './belt-days.ts';
import { type BeltBasis, type BeltImpact, beltImpactRows } from './belt-settings.ts';
import { beltDateOf, beltImpactOf } from './belt-tasks.ts';

/** Where something is dropped: on a belt, or on Someday, the tasks done today or the wastebasket. */
export type BeltDrop =
  | {
      readonly to: 'belt';
      /** The place along the belt, and the row. */
      readonly place: number;
      readonly impact: BeltImpact;
      /**
       * The place where it was before, if that was on a belt. A block may have been pushed back from the place of its
       * date.
       */
      readonly from?: number | undefined;
    }
  | { readonly to: 'someday' | 'done' | 'trash' };

/** What a drop changes in a task. Fields that are missing stay as they are. */
export interface BeltChange {
  /** The change in words. */
  readonly said: string;
  readonly becomes?: 'someday' | 'done' | 'trash';
  readonly date?: DayKey | null;
  readonly impact?: Impact | null;
}

/** Whether something is dropped at a place with the same date as its old place. It then keeps its own date. */
export function keepsBeltDate(drop: BeltDrop): boolean {
  if (drop.to !== 'belt' || drop.from === undefined) return false;
  return beltPositionToDays(drop.place) === beltPositionToDays(drop.from);
}

function impactWords(impact: BeltImpact): string {
  const label = beltImpactRows.find(({ id }) => id === impact)?.label;
  return impact === 'none' ? 'No impact set' : `${label} impact`;
}

/** What a drop changes in a task; undefined when it changes nothing. */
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
  // Overdue tasks are placed at today.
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
