import { type CalendarPageState, peekCalendarState, showOnCalendar } from '#calendar/calendar-state.ts';
import { isNarrowPhone } from '#foundation/ui/screen-mode.ts';

// A week of hours can't be read on a narrow phone. It gives way to a day there, and comes back with the width, unless
// the person has chosen something themselves.
let viewBeforeNarrow: CalendarPageState['view'] | undefined;
let weekChosenOnNarrow = false;

/** Shows a single day where the screen has become too narrow for the week, and the week again once it is wider. */
export function fitViewToWidth(): void {
  const { view, layout } = peekCalendarState();
  if (isNarrowPhone()) {
    if (view !== 'week' || layout !== 'schedule' || weekChosenOnNarrow) return;
    viewBeforeNarrow = view;
    showOnCalendar({ view: 'day' });
  } else if (viewBeforeNarrow) {
    showOnCalendar({ view: viewBeforeNarrow });
    viewBeforeNarrow = undefined;
  }
}

/** Notes that the person has chosen a view: on a narrow phone it stays, even the week. */
export function noteViewChosen(view: CalendarPageState['view']): void {
  if (!isNarrowPhone()) return;
  viewBeforeNarrow = undefined;
  weekChosenOnNarrow = view === 'week';
}
