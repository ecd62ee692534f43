import type { DayKey } from '#foundation/basic-types.ts';
import { compareKeys, compareNames } from '#foundation/ordering.ts';
import { eventsForView, isEventHidden } from '#plan/calendar/calendar-events.ts';
import { sourceById } from '#plan/calendar/calendar-sources.ts';
import { hoursText } from '#plan/calendar/event-hours.ts';
import { eventColor } from '#plan/calendar/google-event-fields.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { habitTimeOnDay } from '#plan/habits/habit-day-plan.ts';
import { impactRank } from '#plan/tasks/impact.ts';
import { isOffCalendar, tasksByDay, tasksByDeadline } from '#plan/tasks/task-queries.ts';
import type { WidgetColor, WidgetEventRow, WidgetRow, WidgetTaskRow } from './content-types.ts';
import { widgetHabitRow, widgetHabits, widgetTaskRow } from './task-rows.ts';
import { calendarShade } from './widget-calendars.ts';
import type { DaysWidgetFields } from './widget-config.ts';
import { taskStartOn } from './widget-tasks.ts';

/** The events that a widget shows on a day: those of the whole day first, then by their start. */
export function widgetEvents(
  plan: PlanDocument,
  { hiddenCals, declined }: DaysWidgetFields,
  day: DayKey,
): CalendarEvent[] {
  return eventsForView(plan, day).filter(
    (event) =>
      !hiddenCals.includes(event.sourceId) &&
      !isEventHidden(plan, event) &&
      (declined || event.myResponse !== 'declined'),
  );
}

/** The colour of an event, else that of its calendar. */
export function widgetEventColor(plan: PlanDocument, event: CalendarEvent): WidgetColor {
  const own = eventColor(event);
  if (own) return { color: own, colorDark: own };
  const hue = sourceById(plan, event.sourceId)?.hue;
  return { color: calendarShade(hue, false), colorDark: calendarShade(hue, true) };
}

export const widgetEventTitle = ({ title }: CalendarEvent): string => title || '(no title)';

/** The open tasks that a widget shows on a day. */
export function widgetDayTasks(plan: PlanDocument, config: DaysWidgetFields, day: DayKey): Task[] {
  const { tasks, whichTasks, taskLists, untimed } = config;
  if (!tasks) return [];
  const planned = tasksByDay(plan).get(day) ?? [];
  const due = whichTasks === 'scheduled' ? [] : (tasksByDeadline(plan).get(day) ?? []);
  return [...new Set([...planned, ...due])].filter(
    (task) =>
      task.status === 'open' &&
      (taskLists.length === 0 || taskLists.includes(task.listId)) &&
      (whichTasks !== 'pinned' || task.starred === true) &&
      (untimed || taskStartOn(task, day) !== undefined) &&
      !isOffCalendar(plan, task),
  );
}

/** A row with the time by which it is sorted. */
interface TimedRow<Row extends WidgetRow = WidgetTaskRow | WidgetEventRow> {
  row: Row;
  start: string | null | undefined;
}

function eventRow(plan: PlanDocument, event: CalendarEvent): TimedRow<WidgetEventRow> {
  const start = (!event.allDay && event.start) || undefined;
  const end = event.end || undefined;
  const row: WidgetEventRow = {
    t: 'event',
    title: widgetEventTitle(event),
    allDay: start === undefined,
    time: start === undefined ? 'All day' : hoursText(event),
    ...(start && end && end > start && { ends: end.slice(0, 5) }),
    ...widgetEventColor(plan, event),
    url: `calendar?q=${event.date}`,
  };
  return { row, start };
}

function timedTaskRows(
  plan: PlanDocument,
  config: DaysWidgetFields,
  day: DayKey,
  shown: DayKey,
): TimedRow<WidgetTaskRow>[] {
  const habits = config.habits ? widgetHabits(plan, day) : [];
  return [
    ...widgetDayTasks(plan, config, day).map((task) => ({
      row: widgetTaskRow(plan, task, day, 'time', { shown }),
      start: taskStartOn(task, day),
    })),
    ...habits.map((habit) => ({
      row: widgetHabitRow(plan, habit, day),
      start: habitTimeOnDay(plan, habit, day),
    })),
  ];
}

type Compare = (a: TimedRow<WidgetTaskRow>, b: TimedRow<WidgetTaskRow>) => number;

// Rows without a time come after all others.
const byStart = (a: TimedRow, b: TimedRow) => compareKeys(a.start || '~', b.start || '~');
const byDone: Compare = (a, b) => Number(a.row.done) - Number(b.row.done);
const byPin: Compare = (a, b) => Number(b.row.pinned) - Number(a.row.pinned);
const byImpact: Compare = (a, b) => impactRank({ impact: a.row.ring }) - impactRank({ impact: b.row.ring });
const byTitle: Compare = (a, b) => compareNames(a.row.title, b.row.title);

const taskOrders: Readonly<Record<DaysWidgetFields['taskOrder'], readonly Compare[]>> = {
  priority: [byDone, byPin, byImpact, byStart, byTitle],
  time: [byDone, byStart, byPin, byImpact, byTitle],
};

/**
 * The tasks and habits of a day, in the order set for the widget. `shown` is the day that the widget shows, which may
 * be an earlier one.
 */
export function dayTaskRows(
  plan: PlanDocument,
  config: DaysWidgetFields,
  day: DayKey,
  shown: DayKey,
): WidgetTaskRow[] {
  const order = taskOrders[config.taskOrder] ?? taskOrders.priority;
  return timedTaskRows(plan, config, day, shown)
    .sort((a, b) => order.reduce((found, compare) => found || compare(a, b), 0))
    .map(({ row }) => row);
}

/** The rank of a row when events and tasks are mixed. */
function mixedRank({ row, start }: TimedRow): number {
  if (row.t === 'event') return row.allDay ? 0 : 2;
  if (row.done) return 4;
  if (row.pinned) return 1;
  return start ? 2 : 3;
}

/** Everything on a day, as an agenda lists it that begins on that day or an earlier one. */
export function agendaRows(
  plan: PlanDocument,
  config: DaysWidgetFields,
  day: DayKey,
  shown: DayKey,
): WidgetRow[] {
  const events = widgetEvents(plan, config, day).map((event) => eventRow(plan, event));
  if (config.taskPlace === 'mix') {
    return [...events, ...timedTaskRows(plan, config, day, shown)]
      .sort((a, b) => mixedRank(a) - mixedRank(b) || byStart(a, b))
      .map(({ row }) => row);
  }
  const tasks = dayTaskRows(plan, config, day, shown);
  const eventRows = events.map(({ row }) => row);
  return config.taskPlace === 'bottom' ? [...eventRows, ...tasks] : [...tasks, ...eventRows];
}
