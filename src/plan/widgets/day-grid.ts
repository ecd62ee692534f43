import type { DayKey } from '#foundation/basic-types.ts';
import { dayNameShort, dayNumber, minutesOf } from '#foundation/dates.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { habitMinutes, habitTimeOnDay } from '#plan/habits/habit-day-plan.ts';
import { taskMinutes } from '#plan/tasks/task-length.ts';
import type { WidgetGrid, WidgetGridBlock, WidgetGridItem } from './content-types.ts';
import { dayUrl, taskColor } from './day-cells.ts';
import { widgetDayTasks, widgetEventColor, widgetEvents, widgetEventTitle } from './day-rows.ts';
import { isHabitDoneOn, widgetHabits } from './task-rows.ts';
import type { DaysWidgetFields } from './widget-config.ts';
import { taskStartOn } from './widget-tasks.ts';

const dayMinutes = 24 * 60;
const leastTaskMinutes = 15;
/** In minutes: the length of an event whose end is not known, or lies on the next day. */
const openEndMinutes = 30;
/** The hours that are always shown. */
const usualHours = { from: 8, to: 18 };

/** Something on a grid, with its minutes when it has a time. */
type Placed = WidgetGridItem & Partial<Pick<WidgetGridBlock, 'start' | 'end'>>;

function placedEvent(plan: PlanDocument, event: CalendarEvent, col: number): Placed {
  const item = {
    col,
    title: widgetEventTitle(event),
    ...widgetEventColor(plan, event),
    task: false,
    done: false,
  };
  if (event.allDay || !event.start) return item;
  const start = minutesOf(event.start);
  const end = event.end ? minutesOf(event.end) : 0;
  return { ...item, start, end: end > start ? end : start + openEndMinutes };
}

/** The tasks and habits of a day, with their places among the events. */
function placedTasks(plan: PlanDocument, config: DaysWidgetFields, day: DayKey, col: number): Placed[] {
  const place = (title: string, done: boolean, clock: string | null | undefined, minutes: number): Placed => {
    const item = { col, title, ...taskColor, task: true, done };
    if (!clock) return item;
    const start = minutesOf(clock);
    return { ...item, start, end: Math.min(dayMinutes, start + minutes) };
  };
  const tasks = widgetDayTasks(plan, config, day).map((task) =>
    place(task.title, false, taskStartOn(task, day), Math.max(leastTaskMinutes, taskMinutes(task))),
  );
  const habits = config.habits ? widgetHabits(plan, day) : [];
  return [
    ...tasks,
    ...habits.map((habit) =>
      place(habit.label, isHabitDoneOn(plan, habit, day), habitTimeOnDay(plan, habit, day), habitMinutes),
    ),
  ];
}

function isBlock(item: Placed): item is WidgetGridBlock {
  return item.start !== undefined;
}

/** Some days as columns of hours; `shown` is the day that the widget shows. */
export function widgetGrid(
  plan: PlanDocument,
  config: DaysWidgetFields,
  days: readonly DayKey[],
  shown: DayKey,
): WidgetGrid {
  const placed = days.flatMap((day, col) => [
    ...widgetEvents(plan, config, day).map((event) => placedEvent(plan, event, col)),
    ...(config.taskPlace === 'mix' ? placedTasks(plan, config, day, col) : []),
  ]);
  const blocks = placed.filter(isBlock).sort((a, b) => a.col - b.col || a.start - b.start);
  const earliest = Math.min(...blocks.map(({ start }) => Math.floor(start / 60)));
  const latest = Math.max(...blocks.map(({ end }) => Math.ceil(end / 60)));
  return {
    cols: days.map((day) => ({
      date: day,
      dow: days.length > 1 ? dayNameShort(day).charAt(0) : dayNameShort(day),
      num: dayNumber(day),
      today: day === shown,
      url: dayUrl(config, day, shown),
    })),
    from: Math.max(0, Math.min(usualHours.from, earliest)),
    to: Math.min(24, Math.max(usualHours.to, latest)),
    blocks,
    allDay: placed.filter((item) => !isBlock(item)),
  };
}
