import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { surroundings } from '#foundation/reads.ts';

/** How many days the calendar shows at once. */
export type CalendarView = 'day' | '4day' | 'week' | 'month';

/** What the calendar page shows. It outlives a drawing; only the cursor is forgotten when the page is left. */
export const calendarState: {
  view: CalendarView;
  /** On a grid of hours, or as cells and lists of days. */
  layout: 'schedule' | 'agenda';
  /** The chosen day, or none for today. */
  cursor: DayKey | undefined;
} = { view: 'week', layout: 'schedule', cursor: undefined };

/** The chosen day of the calendar. */
export function calendarCursorDay(): DayKey {
  return calendarState.cursor ?? todayKey();
}

/** The calendar shows this day next. */
export function setCalendarCursor(day: DayKey): void {
  calendarState.cursor = day;
  surroundings.note();
}

/** The calendar shows today next. */
export function resetCalendarCursor(): void {
  calendarState.cursor = undefined;
  surroundings.note();
}
