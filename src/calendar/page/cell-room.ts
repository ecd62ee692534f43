import { allDayLanes } from '#calendar/grid/all-day-lanes.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { eventsForView, isAboveHours } from '#plan/calendar/calendar-events.ts';
import {
  type AgendaItem,
  agendaEvent,
  agendaHabit,
  hasUntimedTasks,
  inOrderOfDay,
  timedTaskItems,
  withoutResting,
} from '#plan/calendar/day-agenda.ts';
import { isRest } from '#plan/calendar/event-hours.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { habitsOfDay } from '#plan/habits/habit-day-plan.ts';
import { habitDayResult } from '#plan/habits/habit-rules.ts';

/** How many habits of a day are done. Used if there are too many to show each. */
export interface HabitShare {
  readonly done: number;
  readonly all: number;
}

/** An item with its own chip. */
export interface CellItem extends AgendaItem {
  /** Across how many cells of its row the title may extend. */
  readonly cells?: number;
}

/** The content of a day's cell. */
export interface CellContent {
  /** The habits, as small marks beside the day's number. They return too often to be worth reading each time. */
  readonly habits: readonly AgendaItem[] | HabitShare;
  /**
   * The chips from top to bottom. An empty entry keeps the place free for an event of several days in the cells beside
   * it.
   */
  readonly chips: readonly (CellItem | undefined)[];
  /** Whether there are untimed tasks. They share one chip. */
  readonly hasTasks: boolean;
  /** How many items don't fit into the cell. */
  readonly more: number;
}

const mostMarks = 5;

function habitMarks(plan: PlanDocument, day: DayKey): CellContent['habits'] {
  const habits = habitsOfDay(plan, day);
  // If there are too many habits for single marks, a future day shows nothing, because there is no progress yet.
  if (habits.length > mostMarks && day > todayKey()) return [];
  const planned = withoutResting(plan, habits, day);
  if (planned.length <= mostMarks) return planned.map((habit) => agendaHabit(plan, habit, day));
  const done = planned.filter((habit) => habitDayResult(plan, habit, day) === 'done');
  return { done: done.length, all: planned.length };
}

/** The events for each day of a row that last all day or longer. An event of several days is at the same height on all of them. */
export function allDayOfRow(plan: PlanDocument, days: readonly DayKey[]): CellContent['chips'][] {
  const events = days.map((day) =>
    eventsForView(plan, day, 'calendar').filter((event) => isAboveHours(plan, event)),
  );
  return allDayLanes(events).map((lanes) => lanes.map((piece) => piece && agendaEvent(plan, piece.event)));
}

/** Distributes the room of a cell among the items of a day, the chip for untimed tasks, and the link to the rest. */
export function cellContent(
  plan: PlanDocument,
  day: DayKey,
  room: number,
  allDay: CellContent['chips'],
): CellContent {
  const hasTasks = hasUntimedTasks(plan, day);
  // Where room is short, a night is only in the cell in which it begins.
  const timedEvents = eventsForView(plan, day, 'calendar')
    .filter((event) => (room === Number.POSITIVE_INFINITY || !isRest(event)) && !isAboveHours(plan, event))
    .map((event) => agendaEvent(plan, event));
  const items = [...allDay, ...[...timedEvents, ...timedTaskItems(plan, day)].sort(inOrderOfDay)];
  const left = room - (hasTasks ? 1 : 0);
  const chips = items.length <= left ? items : items.slice(0, Math.max(0, left - 1));
  return {
    habits: habitMarks(plan, day),
    chips,
    hasTasks,
    more: items.slice(chips.length).filter(Boolean).length,
  };
}

/** Lets the titles of events of several days extend across their cells in the same row. */
export function spreadNames<Cell extends CellContent>(cells: readonly Cell[], columns: number): Cell[] {
  const length = (at: number, lane: number, { id }: CellItem) => {
    const [shared] = id.split('::', 1);
    const isThere = (cell: Cell | undefined) => cell?.chips[lane]?.id.startsWith(`${shared}::`);
    let count = 1;
    while ((at + count) % columns !== 0 && isThere(cells[at + count])) count += 1;
    return count;
  };
  return cells.map((cell, at) => ({
    ...cell,
    chips: cell.chips.map((item, lane) =>
      item?.goesOn && (!item.hasBegun || at % columns === 0)
        ? { ...item, cells: length(at, lane, item) }
        : item,
    ),
  }));
}
