import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, monthEnd, monthStart, todayKey, weekStart } from '#foundation/dates.ts';
import { viewScopeNow } from '#plan/pages/page-dates.ts';

/** The dates that a rule can name, beside a single day. */
export const dateValueWords: Readonly<Record<string, string>> = {
  today: 'today',
  tomorrow: 'tomorrow',
  next7: 'in the next 7 days',
  thisWeek: 'this week',
  nextWeek: 'next week',
  thisMonth: 'this month',
  past: 'on a day that has gone',
  view: "this view's dates",
};

/** A range of days; a missing end is open. */
export interface DateWindow {
  from?: DayKey;
  to?: DayKey;
}

/** Whether a day lies in a window. */
export function isWithin(day: DayKey, { from, to }: DateWindow): boolean {
  return (!from || day >= from) && (!to || day <= to);
}

/** Whether a value is a day written YYYY-MM-DD. */
function isDayKey(value: string): boolean {
  return /^\d{4}-\d{2}-\d{2}$/.test(value);
}

/** The days that a date value of a rule stands for, seen from `day`. An unknown value stands for none. */
export function dateWindow(value: string, day: DayKey = todayKey()): DateWindow {
  switch (value) {
    case 'today':
      return { from: day, to: day };
    case 'tomorrow':
      return { from: addDays(day, 1), to: addDays(day, 1) };
    case 'next7':
      return { from: day, to: addDays(day, 6) };
    case 'thisWeek':
      return { from: weekStart(day), to: addDays(weekStart(day), 6) };
    case 'nextWeek':
      return { from: addDays(weekStart(day), 7), to: addDays(weekStart(day), 13) };
    case 'thisMonth':
      return { from: monthStart(day), to: monthEnd(day) };
    case 'past':
      return { to: addDays(day, -1) };
    case 'view': {
      const scope = viewScopeNow();
      return scope ? dateWindow(scope, day) : {};
    }
    default:
      return isDayKey(value) ? { from: value, to: value } : { from: '9999-12-31', to: '0000-01-01' };
  }
}

/**
 * The choices of the simple column editor that are true of a date: "none" without a date, else "*" and all that fit.
 */
export function dateBuckets(date: DayKey | null | undefined, day: DayKey = todayKey()): string[] {
  if (!date) return ['none'];
  const weekAhead = addDays(day, 7);
  const holds: [string, boolean][] = [
    ['overdue', date < day],
    ['today', date === day],
    ['tomorrow', date === addDays(day, 1)],
    ['next7', date >= day && date < weekAhead],
    ['later7', date >= weekAhead],
  ];
  return ['*', ...holds.filter(([, held]) => held).map(([bucket]) => bucket)];
}
