import { peekCalendarState, showOnCalendar } from '#calendar/calendar-state.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { pushOverlayHistory } from '#foundation/ui/overlay-history.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import { noteForBack, noteView, type PageView } from '#shell/way-back.ts';

/** The month or week from which the day was opened. Back returns there. */
let cells: PageView | undefined;
let releaseBack = () => {};

function holdBack(view: PageView): void {
  cells = view;
  releaseBack = pushOverlayHistory(() => {
    cells = undefined;
    view.show();
    drawNow();
    // The calendar first scrolls to the beginning of another view.
    queueMicrotask(view.scroll);
  });
}

/** Opens the day of a cell. */
export function openDayFrom(cell: HTMLElement, day: DayKey): void {
  const view = noteView('calendar', cell.closest('main') ?? document.body);
  showOnCalendar({ cursor: day, view: 'day' });
  holdBack(view);
}

/** To be called when the person chooses a view. From there, Back leaves the calendar. */
export function forgetCells(): void {
  cells = undefined;
  releaseBack();
}

noteForBack('calendar', () => {
  const [shown, cellsThen] = [peekCalendarState(), cells];
  return () => {
    showOnCalendar(shown);
    if (cellsThen) holdBack(cellsThen);
  };
});
onLeavePage(forgetCells, ({ page }, to) => page === 'calendar' && to.page !== 'calendar');
