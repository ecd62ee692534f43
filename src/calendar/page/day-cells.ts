import './day-cells.css';
import { calendarCursorDay } from '#calendar/calendar-state.ts';
import { moveCalendarItemToDay } from '#calendar/events/move-to-day.ts';
import { bindDayDrop } from '#calendar/grid/drop-on-day.ts';
import { dayNameShort, todayKey } from '#foundation/dates.ts';
import { computed } from '#foundation/signals.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { bindCellKeys } from './cell-keys.ts';
import { cellContent } from './cell-room.ts';
import { type DayCell, renderDayCell } from './day-cell.ts';
import { monthDaysShown, weekDaysShown, weekendsShown } from './shown-days.ts';
import { pageHeight, withLetters } from './window-height.ts';

// In pixels: the height of what is above the cells of a month, of the number in a cell, and of a chip.
const aboveCells = 142;
const dayNumberHeight = 30;
const chipHeight = 19;
const weeksOfMonth = 6;

/** How many items fit into a cell of the month. */
function monthCellRoom(): number {
  if (isPhoneWidth()) return Number.POSITIVE_INFINITY;
  const cellHeight = (pageHeight() - withLetters(aboveCells)) / weeksOfMonth;
  return Math.max(1, Math.floor((cellHeight - withLetters(dayNumberHeight)) / withLetters(chipHeight)));
}

/** The days of a month or a week as cells with their items. */
export function renderDayCells(store: PlanStore, shape: 'month' | 'week'): HTMLElement {
  const { data } = store;
  const cursor = calendarCursorDay();
  const days = shape === 'month' ? monthDaysShown(data, cursor) : weekDaysShown(data, cursor);
  const columns = weekendsShown(data) ? 7 : 5;
  const today = todayKey();
  // With `computed`, the cells are only redrawn when their own content changes, not after every change of the plan.
  const cells = computed(() => {
    const room = shape === 'month' ? monthCellRoom() : Number.POSITIVE_INFINITY;
    return days.map(
      (day, place): DayCell => ({
        place,
        day,
        isToday: day === today,
        isOutside: shape === 'month' && day.slice(0, 7) !== cursor.slice(0, 7),
        ...cellContent(data, day, room),
      }),
    );
  });
  const grid = makeDiv(
    'cal-cell-grid',
    cells.map((cell) => renderDayCell(store, cell)),
  );
  bindCellKeys(grid, columns, (item, day) => moveCalendarItemToDay(store, item, day));
  const heads = days.slice(0, columns).map((day) => {
    const head = makeDiv('cal-cell-head', dayNameShort(day));
    // In a month, it stands for several days.
    if (shape === 'week') bindDayDrop(store, head, day);
    return head;
  });
  return buildElement(
    'div',
    { class: `cal-cells is-${shape}`, style: { '--columns': columns } },
    makeDiv('cal-cell-heads', heads),
    grid,
  );
}
