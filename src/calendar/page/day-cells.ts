import './day-cells.css';
import { calendarCursorDay } from '#calendar/calendar-state.ts';
import { moveCalendarItemToDay } from '#calendar/events/move-to-day.ts';
import { dayNameShort, todayKey } from '#foundation/dates.ts';
import { answer } from '#foundation/reads.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { bindCellKeys } from './cell-keys.ts';
import { allDayOfRow, cellContent, spreadNames } from './cell-room.ts';
import { type DayCell, renderDayCell } from './day-cell.ts';
import { monthDaysShown, weekDaysShown, weekendsShown } from './shown-days.ts';
import { pageHeight, withLetters } from './window-height.ts';

// What stands over the cells of a month, what a cell keeps for its number, and the height of a chip, in pixels.
const aboveCells = 142;
const dayNumberHeight = 30;
const chipHeight = 19;
const weeksOfMonth = 6;

/** How many things a cell of the month has room for. */
function monthCellRoom(): number {
  if (isPhoneWidth()) return Number.POSITIVE_INFINITY;
  const cellHeight = (pageHeight() - withLetters(aboveCells)) / weeksOfMonth;
  return Math.max(1, Math.floor((cellHeight - withLetters(dayNumberHeight)) / withLetters(chipHeight)));
}

/** Days as cells that hold their things: those of a month, or those of a week. */
export function renderDayCells(store: PlanStore, shape: 'month' | 'week'): HTMLElement {
  const { data } = store;
  const cursor = calendarCursorDay();
  const days = shape === 'month' ? monthDaysShown(data, cursor) : weekDaysShown(data, cursor);
  const columns = weekendsShown(data) ? 7 : 5;
  const today = todayKey();
  // Only what the cells are drawn from is gone by: a change elsewhere in the plan draws none of them.
  const cells = answer(() => {
    const room = shape === 'month' ? monthCellRoom() : Number.POSITIVE_INFINITY;
    const allDay = days.flatMap((_, at) =>
      at % columns === 0 ? allDayOfRow(data, days.slice(at, at + columns)) : [],
    );
    const single = days.map(
      (day, place): DayCell => ({
        place,
        day,
        isFirst: place % columns === 0,
        isToday: day === today,
        isOutside: shape === 'month' && day.slice(0, 7) !== cursor.slice(0, 7),
        ...cellContent(data, day, room, allDay[place] ?? []),
      }),
    );
    return spreadNames(single, columns);
  });
  const grid = makeDiv(
    'cal-cell-grid',
    cells.map((cell) => renderDayCell(store, cell)),
  );
  bindCellKeys(grid, columns, (item, day) => moveCalendarItemToDay(store, item, day));
  return buildElement(
    'div',
    { class: `cal-cells is-${shape}`, style: { '--columns': columns } },
    makeDiv(
      'cal-cell-heads',
      days.slice(0, columns).map((day) => makeDiv('cal-cell-head', dayNameShort(day))),
    ),
    grid,
  );
}
