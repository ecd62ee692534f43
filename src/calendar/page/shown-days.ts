import type { CalendarView } from '#calendar/calendar-state.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import {
  addDays,
  addMonths,
  dateRangeLabel,
  longDayOrYear,
  monthName,
  monthStart,
  weekDates,
  weekdayOf,
  weekStart,
  yearIfFar,
} from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

const daysOfMonthView = 42;
const daysOf = (start: DayKey, count: number) =>
  Array.from({ length: count }, (_, index) => addDays(start, index));

/** Whether the calendar shows weekends. */
export function weekendsShown(plan: PlanDocument): boolean {
  return plan.settings.calendarWeekends !== false;
}

function withoutWeekends(plan: PlanDocument, days: readonly DayKey[]): DayKey[] {
  return days.filter((day) => weekendsShown(plan) || ![0, 6].includes(weekdayOf(day)));
}

/** The days of a day's week that the calendar shows. */
export function weekDaysShown(plan: PlanDocument, day: DayKey): DayKey[] {
  return withoutWeekends(plan, weekDates(weekStart(day)));
}

/** The days of a day's month that the calendar shows, including the days before and after that fill its weeks. */
export function monthDaysShown(plan: PlanDocument, day: DayKey): DayKey[] {
  return withoutWeekends(plan, daysOf(weekStart(monthStart(day)), daysOfMonthView));
}

/** The days that are side by side in a view. Empty for a month. */
export function columnsOf(plan: PlanDocument, view: CalendarView, day: DayKey): DayKey[] {
  if (view === 'month') return [];
  if (view === 'week') return weekDaysShown(plan, day);
  return daysOf(day, view === '4day' ? 4 : 1);
}

/** The day to go to when moving forward (1) or back (-1) in a view. */
export function stepFrom(view: CalendarView, day: DayKey, direction: 1 | -1): DayKey {
  if (view === 'month') return addMonths(day, direction);
  return addDays(day, direction * { day: 1, '4day': 4, week: 7 }[view]);
}

/** March 2026 */
export function monthTitle(day: DayKey): string {
  return `${monthName(day)} ${day.slice(0, 4)}`;
}

/** The title of a view. */
export function viewTitle(view: CalendarView, day: DayKey): string {
  if (view === 'month') return monthTitle(day);
  if (view === 'day') return longDayOrYear(day);
  const first = view === 'week' ? weekStart(day) : day;
  const last = addDays(first, view === 'week' ? 6 : 3);
  return dateRangeLabel(first, last) + yearIfFar(last);
}
