import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dayNameShort, isToday, weekStart } from '#foundation/dates.ts';
import { type DateChoice, dateChoices } from '#tasks/pickers/date-choices.ts';
import type { QuickDecision } from './decide.ts';

/** Another day to which a task could move, or the choice of no date. */
export interface OtherDay {
  readonly id: DateChoice;
  readonly label: string;
  readonly decision: QuickDecision;
  /** The day for the decision "date". Without it, the person picks one. */
  readonly date?: DayKey;
  /** The day on which the task lands, to be named in a tooltip. */
  readonly tip?: DayKey | null | undefined;
}

function otherDay(id: DateChoice, label: string, day: DayKey): OtherDay {
  switch (id) {
    case 'tomorrow': {
      const date = addDays(day, 1);
      if (isToday(day)) return { id, label, decision: 'tomorrow', tip: date };
      return { id, label: dayNameShort(date), decision: 'date', date, tip: date };
    }
    case 'nextWeek': {
      // At the weekend, the next week is being planned, so this is the one after it.
      const date = addDays(weekStart(day), 7);
      return { id, label, decision: isToday(day) ? 'nextWeek' : 'date', date, tip: date };
    }
    case 'someday':
      return { id, label, decision: 'quiet' };
    default:
      return { id, label, decision: id };
  }
}

/** The days to which a task could move from a day that is being planned. */
export function otherDaysThan(day: DayKey): readonly OtherDay[] {
  return dateChoices.filter(({ id }) => id !== 'today').map(({ id, label }) => otherDay(id, label, day));
}
