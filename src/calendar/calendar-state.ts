import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { Trigger, track } from '#foundation/signals.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';

/** How many days the calendar shows at once. */
export type CalendarView = 'day' | '4day' | 'week' | 'month';

/** What the calendar page shows. */
export interface CalendarPageState {
  readonly view: CalendarView;
  /** Either a grid of hours, or cells and lists of days. */
  readonly layout: 'schedule' | 'agenda';
  /** The selected day, or undefined for today. */
  readonly cursor: DayKey | undefined;
}

// Kept for as long as the application runs, except for the cursor, which is reset when the page is left.
let state: CalendarPageState = {
  view: isPhoneWidth() ? 'day' : 'week',
  layout: 'schedule',
  cursor: undefined,
};
const changes = new Trigger();

/** What the calendar page shows now. Parts of the screen that read it are redrawn when it changes. */
export function calendarState(): CalendarPageState {
  track(changes);
  return state;
}

/** Like `calendarState`, but without causing a redraw when it changes. */
export function peekCalendarState(): CalendarPageState {
  return state;
}

/** Changes what the calendar page shows. */
export function showOnCalendar(change: Partial<CalendarPageState>): void {
  state = { ...state, ...change };
  changes.note();
}

/** The selected day of the calendar, which is today by default. */
export function calendarCursorDay(): DayKey {
  return calendarState().cursor ?? todayKey();
}

/** Selects a day in the calendar. */
export function setCalendarCursor(day: DayKey): void {
  showOnCalendar({ cursor: day });
}

/** Selects today in the calendar. */
export function resetCalendarCursor(): void {
  showOnCalendar({ cursor: undefined });
}
