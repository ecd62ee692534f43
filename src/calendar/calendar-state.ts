import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { ChangeSignal, noteRead } from '#foundation/reads.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';

/** How many days the calendar shows at once. */
export type CalendarView = 'day' | '4day' | 'week' | 'month';

/** What the calendar page shows. */
export interface CalendarPageState {
  readonly view: CalendarView;
  /** On a grid of hours, or as cells and lists of days. */
  readonly layout: 'schedule' | 'agenda';
  /** The chosen day, or none for today. */
  readonly cursor: DayKey | undefined;
}

// It outlives a drawing; only the cursor is forgotten when the page is left.
let state: CalendarPageState = {
  view: isPhoneWidth() ? 'day' : 'week',
  layout: 'schedule',
  cursor: undefined,
};
const changes = new ChangeSignal();

/** What the calendar page shows now. */
export function calendarState(): CalendarPageState {
  noteRead(changes);
  return state;
}

/** The same for who doesn't draw from it: nothing is drawn anew on its account. */
export function peekCalendarState(): CalendarPageState {
  return state;
}

/** Has the calendar page show something else from its next drawing on. */
export function showOnCalendar(change: Partial<CalendarPageState>): void {
  state = { ...state, ...change };
  changes.note();
}

/** The chosen day of the calendar. */
export function calendarCursorDay(): DayKey {
  return calendarState().cursor ?? todayKey();
}

/** The calendar shows this day next. */
export function setCalendarCursor(day: DayKey): void {
  showOnCalendar({ cursor: day });
}

/** The calendar shows today next. */
export function resetCalendarCursor(): void {
  showOnCalendar({ cursor: undefined });
}
