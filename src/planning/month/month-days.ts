import './month-days.css';
import { bindCellKeys } from '#calendar/page/cell-keys.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import {
  addDays,
  dayNumber,
  monthName,
  shortDateLabel,
  todayKey,
  weekDates,
  weekdayInitials,
  weekStart,
} from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { isDraggedFrom } from '#foundation/ui/drag.ts';
import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import { buildElement, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { part } from '#foundation/ui/parts.ts';
import { type DayItem, pinnedFirst, taskDayItem } from '#plan/planning/day-items.ts';
import { type MonthFilter, monthDayItems, monthMarks, monthTasksOf } from '#plan/planning/month-items.ts';
import { planForDay } from '#planning/decisions/decide.ts';
import { fewChips } from '#planning/week/day-chips.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The days that the month planner shows, and the filter for their items. */
export interface MonthWindow {
  readonly store: PlanStore;
  readonly first: DayKey;
  readonly last: DayKey;
  readonly filter: MonthFilter;
}

const mostOfWeek = 3;
const mostOfDay = 4;

const isOpen = ({ data }: PlanStore, taskId: string) => recordById(data.tasks, taskId)?.status === 'open';

function drawWeekCell(shown: MonthWindow, start: DayKey): HTMLElement {
  const { store, filter } = shown;
  const today = todayKey();
  const days = weekDates(start);
  const isNow = days.includes(today);
  const items: DayItem[] = days.flatMap((day) => monthTasksOf(store.data, day, filter)).map(taskDayItem);
  const free = days.find((day) => day >= today);
  const cell = buildElement(
    'div',
    {
      class: isNow ? 'month-week is-now' : 'month-week',
      title: free && 'Drop a task here to put it in this week',
    },
    makeSpan('month-week-name', isNow ? 'This week' : `Week of ${shortDateLabel(start)}`),
    fewChips(store, pinnedFirst(items), mostOfWeek),
  );
  if (free) {
    const says = isNow ? 'Put in this week' : `Put in the week of ${shortDateLabel(start)}`;
    bindDropTarget(cell, {
      kind: 'task',
      accepts: ({ id }) => isOpen(store, id) && !isDraggedFrom(cell),
      drop: ({ id }) => planForDay(store, id, free, says),
    });
  }
  return cell;
}

function drawDayCell(shown: MonthWindow, day: DayKey): HTMLElement {
  const { store, first, last, filter } = shown;
  if (day < first || day > last) return makeDiv('month-day is-out');
  const today = todayKey();
  const marks = monthMarks(store.data, first, last, filter).filter((mark) => mark.day === day);
  const number = dayNumber(day);
  const state = [
    day === today && 'is-today',
    weekStart(day) === weekStart(today) && 'is-now',
    day < today && 'is-past',
  ];
  const cell = makeDiv(
    ['month-day', ...state].filter(Boolean).join(' '),
    makeSpan('month-day-number', number === 1 && `${monthName(day).slice(0, 3)} `, number),
    fewChips(store, monthDayItems(store.data, day, marks, filter), mostOfDay),
  );
  cell.dataset.date = day;
  if (day >= today) {
    bindDropTarget(cell, {
      kind: 'task',
      accepts: ({ id }) => isOpen(store, id) && !isDraggedFrom(cell),
      drop: ({ id }) => planForDay(store, id, day),
    });
  }
  return cell;
}

/** A row for each week, which begins with a cell for the whole week. Tasks can be dropped on both kinds of cells. */
export function renderMonthDays(shown: MonthWindow): HTMLElement {
  const { store, first, last } = shown;
  const weeks: DayKey[] = [];
  for (let start = weekStart(first); start <= last; start = addDays(start, 7)) weeks.push(start);
  const grid = makeDiv(
    'month-grid',
    weeks.map((start) => [
      part(`week ${start}`, () => drawWeekCell(shown, start)),
      weekDates(start).map((day) => part(day, () => drawDayCell(shown, day))),
    ]),
  );
  bindCellKeys(grid, 8, ({ kind, id }, day) => {
    if (kind === 'task' && day >= todayKey()) planForDay(store, id, day);
  });
  return makeDiv(
    'month-days',
    makeDiv(
      'month-heads',
      makeDiv('month-corner'),
      weekdayInitials().map((initial) => makeDiv('month-head', initial)),
    ),
    grid,
  );
}
