import { type CalendarPageState, peekCalendarState, showOnCalendar } from '#calendar/calendar-state.ts';
import { isNarrowPage } from '#foundation/ui/screen-mode.ts';

// A week of hours isn't readable on a narrow page, so a single day is shown instead. When the page gets wider, the week
// returns, unless the person has chosen a view.
let viewBeforeNarrow: CalendarPageState['view'] | undefined;
let weekChosenOnNarrow = false;

/** Shows a single day if the page has become too narrow for a week, and the week again when it is wider. */
export function fitViewToWidth(): void {
  const { view, layout } = peekCalendarState();
  if (isNarrowPage()) {
    if (view !== 'week' || layout !== 'schedule' || weekChosenOnNarrow) return;
    viewBeforeNarrow = view;
    showOnCalendar({ view: 'day' });
  } else if (viewBeforeNarrow) {
    showOnCalendar({ view: viewBeforeNarrow });
    viewBeforeNarrow = undefined;
  }
}

/** To be called when the person chooses a view. On a narrow page that view is kept, even if it is the week. */
export function noteViewChosen(view: CalendarPageState['view']): void {
  if (!isNarrowPage()) return;
  viewBeforeNarrow = undefined;
  weekChosenOnNarrow = view === 'week';
}
