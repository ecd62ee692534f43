import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, monthEnd, todayKey, weekStart } from '#foundation/dates.ts';

/** The day that a quick choice stands for. Null means no day, and undefined that the choice is not about a date. */
export function decisionDate(choice: string, today: DayKey = todayKey()): DayKey | null | undefined {
  switch (choice) {
    case 'today':
      return today;
    case 'tomorrow':
      return addDays(today, 1);
    case 'nextWeek':
      return addDays(weekStart(today), 7);
    case 'nextMonth':
      return addDays(monthEnd(today), 1);
    case 'noDate':
      return null;
    default:
      return undefined;
  }
}
