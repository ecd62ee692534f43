import { zoneBands } from '#calendar/zones/zone-band.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { longDateLabel, minutesNow, minutesOf, todayKey } from '#foundation/dates.ts';
import { computed } from '#foundation/signals.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { isAboveHours } from '#plan/calendar/calendar-events.ts';
import { followsEventTime } from '#plan/calendar/event-tasks.ts';
import { type GridPlacement, layoutOverlaps, type TimeSpan } from '#plan/calendar/overlaps.ts';
import type { Task } from '#plan/document/task-types.ts';
import { habitMinutes, habitTimeOnDay } from '#plan/habits/habit-day-plan.ts';
import { isHabitPaused, isHabitTracking } from '#plan/habits/habit-rules.ts';
import { habitsOnPages } from '#plan/habits/habits-on-pages.ts';
import { habitInSpace } from '#plan/lists/spaces.ts';
import { isOffCalendar, tasksByDay } from '#plan/tasks/task-queries.ts';
import { bindDrawToCreate, draftOnDay } from './draw-to-create.ts';
import { bindGridDrop } from './drop-on-grid.ts';
import { renderEventBox } from './event-box.ts';
import { gridEventsOfDay } from './grid-events.ts';
import { leastPlacedMinutes, minuteToY } from './grid-geometry.ts';
import { renderHabitBox, renderTaskBox } from './item-boxes.ts';
import type { TimeGridContext } from './time-grid-context.ts';

const minuteMs = 60_000;

/** An item that has a time on a day. */
interface TimedItem extends TimeSpan {
  id: string;
  draw: (placement: GridPlacement) => HTMLElement | undefined;
}

/** The tasks that have a time on a day. The day is only redrawn when this list changes, not for every changed task. */
function timedTasks({ store: { data }, place, passes }: TimeGridContext, day: DayKey): readonly Task[] {
  return computed(() =>
    (tasksByDay(data).get(day) ?? []).filter(
      (task) =>
        task.scheduledStart &&
        task.status !== 'released' &&
        !isOffCalendar(data, task, place) &&
        passes(task),
    ),
  );
}

function timedItems(context: TimeGridContext, day: DayKey): TimedItem[] {
  const { store, startHour, endHour } = context;
  const { data } = store;
  const least = leastPlacedMinutes(context);
  const isShown = (from: number) => from >= startHour * 60 && from < endHour * 60;
  const events = gridEventsOfDay(context, day).filter((event) => event.end && !isAboveHours(data, event));
  const items = events.map((event): TimedItem => {
    const from = minutesOf(event.start ?? '');
    return {
      id: event.id,
      from,
      to: Math.max(from + least, minutesOf(event.end ?? '')),
      lead: true,
      draw: (placement) => renderEventBox(context, event, placement),
    };
  });

  const eventIds = new Set(events.map(({ id }) => id));
  for (const task of context.withTasks ? timedTasks(context, day) : []) {
    const { scheduledStart: start, eventId } = task;
    if (!start) continue;
    // The task is already shown by the checkbox of its event.
    if (eventId && eventIds.has(eventId) && followsEventTime(task)) continue;
    const from = minutesOf(start);
    items.push({
      id: task.id,
      from,
      to: from + Math.max(least, task.estimateMin || 0),
      draw: (placement) => (isShown(from) ? renderTaskBox(context, task, start, placement) : undefined),
    });
  }
  if (context.habits === 'none') return items;
  for (const habit of habitsOnPages(data)) {
    if (!habitInSpace(data, habit) || (context.habits === 'pinned' && !habit.pinned)) continue;
    if (!isHabitTracking(habit) || isHabitPaused(habit, day)) continue;
    const start = habitTimeOnDay(data, habit, day);
    if (!start) continue;
    const from = minutesOf(start);
    items.push({
      id: habit.id,
      from,
      to: from + Math.max(least, habitMinutes),
      draw: (placement) =>
        isShown(from) ? renderHabitBox(context, habit, day, start, placement) : undefined,
    });
  }
  return items;
}

/** Extends the hours of a grid if something on its days is earlier or later. */
export function hoursWithAll(
  context: TimeGridContext,
  days: readonly DayKey[],
): Pick<TimeGridContext, 'startHour' | 'endHour'> {
  const items = days.flatMap((day) => timedItems(context, day));
  return {
    startHour: Math.min(context.startHour, ...items.map(({ from }) => Math.floor(from / 60))),
    endHour: Math.max(context.endHour, ...items.map(({ to }) => Math.min(24, Math.ceil(to / 60)))),
  };
}

/**
 * Updates a line every minute for as long as it is shown. The reference is weak, so that a removed line can be freed
 * immediately.
 */
function followMinutes(line: WeakRef<HTMLElement>, place: (line: HTMLElement) => void): void {
  setTimeout(() => {
    const shown = line.deref();
    if (!shown?.isConnected) return;
    place(shown);
    followMinutes(line, place);
  }, minuteMs);
}

/** The line across today that shows the current time. */
function nowLine(context: TimeGridContext): HTMLElement {
  const place = (line: HTMLElement) => {
    const minute = minutesNow();
    line.hidden = minute < context.startHour * 60 || minute > context.endHour * 60;
    line.style.top = `${minuteToY(context, minute)}px`;
  };
  const made = makeDiv('tg-now');
  place(made);
  followMinutes(new WeakRef(made), place);
  return made;
}

/** A day of the grid with all its timed items. */
export function renderDayColumn(context: TimeGridContext, day: DayKey): HTMLElement {
  const isToday = day === todayKey();
  const items = timedItems(context, day);
  const placements = layoutOverlaps(items);
  // Sorted by time, so that Tab goes through the day in order.
  const inOrder = items.toSorted((a, b) => a.from - b.from);
  const taken = inOrder.map(({ from, to }) => [from, to] as const);
  const column = makeDiv(
    isToday ? 'tg-day is-today' : 'tg-day',
    context.blocks && zoneBands(context, day, taken),
    isToday && nowLine(context),
    inOrder.map((item) => {
      const placement = placements[items.indexOf(item)];
      return placement && item.draw(placement);
    }),
    draftOnDay(context, day, false),
  );
  column.dataset.date = day;
  column.role = 'group';
  column.tabIndex = 0;
  column.ariaLabel = longDateLabel(day);
  if (isToday) column.ariaCurrent = 'date';
  bindDrawToCreate(context, column, day);
  bindGridDrop(context, column, day);
  return column;
}
