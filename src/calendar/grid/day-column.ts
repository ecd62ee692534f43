import { zoneBands } from '#calendar/zones/zone-band.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { longDateLabel, minutesNow, minutesOf, todayKey } from '#foundation/dates.ts';
import { answer } from '#foundation/reads.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { followsEventTime } from '#plan/calendar/event-tasks.ts';
import { type GridPlacement, layoutOverlaps, type TimeSpan } from '#plan/calendar/overlaps.ts';
import type { Task } from '#plan/document/task-types.ts';
import { habitMinutes, habitTimeOnDay } from '#plan/habits/habit-day-plan.ts';
import { isTaskHiddenInView } from '#plan/lists/placement.ts';
import { habitInSpace } from '#plan/lists/spaces.ts';
import { tasksByDay } from '#plan/tasks/task-queries.ts';
import { bindDrawToCreate, draftOnDay } from './draw-to-create.ts';
import { bindGridDrop } from './drop-on-grid.ts';
import { renderEventBox } from './event-box.ts';
import { gridEventsOfDay } from './grid-events.ts';
import { leastPlacedMinutes, minuteToY } from './grid-geometry.ts';
import { renderHabitBox, renderTaskBox } from './item-boxes.ts';
import type { TimeGridContext } from './time-grid-context.ts';

const minuteMs = 60_000;

/** Something that has a time on a day. */
interface TimedItem extends TimeSpan {
  draw: (placement: GridPlacement) => HTMLElement | undefined;
}

/** The tasks that have a time on a day: the day is drawn anew when one of these changes, not for any task. */
function timedTasks({ store: { data }, place }: TimeGridContext, day: DayKey): readonly Task[] {
  return answer(() =>
    (tasksByDay(data).get(day) ?? []).filter(
      (task) => task.scheduledStart && task.status !== 'released' && !isTaskHiddenInView(data, task, place),
    ),
  );
}

function timedItems(context: TimeGridContext, day: DayKey): TimedItem[] {
  const { store, startHour, endHour } = context;
  const { data } = store;
  const least = leastPlacedMinutes(context);
  const isShown = (from: number) => from >= startHour * 60 && from < endHour * 60;
  const events = gridEventsOfDay(context, day).filter(({ allDay, start, end }) => !allDay && start && end);
  const items = events.map((event): TimedItem => {
    const from = minutesOf(event.start ?? '');
    return {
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
    // The check box of its event stands for it.
    if (eventId && eventIds.has(eventId) && followsEventTime(task)) continue;
    const from = minutesOf(start);
    items.push({
      from,
      to: from + Math.max(least, task.estimateMin || 0),
      draw: (placement) => (isShown(from) ? renderTaskBox(context, task, start, placement) : undefined),
    });
  }
  if (context.habits === 'none') return items;
  for (const habit of data.habits) {
    if (!habitInSpace(data, habit) || (context.habits === 'pinned' && !habit.pinned)) continue;
    const start = habitTimeOnDay(data, habit, day);
    if (!start) continue;
    const from = minutesOf(start);
    items.push({
      from,
      to: from + Math.max(least, habitMinutes),
      draw: (placement) =>
        isShown(from) ? renderHabitBox(context, habit, day, start, placement) : undefined,
    });
  }
  return items;
}

/** The hours of a grid, and the earlier and later ones in which something happens on its days. */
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

/** Goes on with the minutes for as long as a line is shown. One that is not any more is let go at once. */
function followMinutes(line: WeakRef<HTMLElement>, place: (line: HTMLElement) => void): void {
  setTimeout(() => {
    const shown = line.deref();
    if (!shown?.isConnected) return;
    place(shown);
    followMinutes(line, place);
  }, minuteMs);
}

/** A line across today at the present time. */
function nowLine(context: TimeGridContext): HTMLElement {
  const placeAt = (line: HTMLElement, minute: number) => {
    line.hidden = minute < context.startHour * 60 || minute > context.endHour * 60;
    line.style.top = `${minuteToY(context, minute)}px`;
  };
  const made = makeDiv('tg-now');
  placeAt(made, context.nowHour * 60);
  followMinutes(new WeakRef(made), (line) => placeAt(line, minutesNow()));
  return made;
}

/** One day of the grid with all that has a time on it. */
export function renderDayColumn(context: TimeGridContext, day: DayKey): HTMLElement {
  const isToday = day === todayKey();
  const items = timedItems(context, day);
  const placements = layoutOverlaps(items);
  const boxes = items.map((item, index) => ({ from: item.from, placement: placements[index], item }));
  // Whoever goes through them by keyboard goes through the day.
  boxes.sort((a, b) => a.from - b.from);
  const taken = boxes.map(({ item }) => [item.from, item.to] as const);
  const column = makeDiv(
    isToday ? 'tg-day is-today' : 'tg-day',
    context.blocks && zoneBands(context, day, taken),
    isToday && nowLine(context),
    boxes.map(({ item, placement }) => placement && item.draw(placement)),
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
