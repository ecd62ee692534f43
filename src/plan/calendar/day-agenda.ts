import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { clockText } from '#foundation/dates.ts';
import { hueColor } from '#foundation/hue-colours.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { goalOfTask, pillarById, resolveTaskPillar } from '#plan/goals/pillars.ts';
import { habitsOfDay, habitTimeOnDay } from '#plan/habits/habit-day-plan.ts';
import { habitEntryState } from '#plan/habits/habit-marks.ts';
import { pillarOfHabit } from '#plan/habits/habit-owners.ts';
import { habitDayResult, isHabitPaused } from '#plan/habits/habit-rules.ts';
import { habitInSpace } from '#plan/lists/spaces.ts';
import { habitItemColor, taskItemColor } from '#plan/tasks/item-colours.ts';
import { isOffCalendar, tasksByDay } from '#plan/tasks/task-queries.ts';
import { eventsForView, isEventHidden } from './calendar-events.ts';
import { calendarName, sourceById } from './calendar-sources.ts';
import { isRest } from './event-hours.ts';
import { eventColor } from './google-event-fields.ts';

/**
 * Something that the calendar shows on a day. It consists of plain values, so that it is only drawn again when one of
 * them changes.
 */
export interface AgendaItem {
  kind: 'event' | 'task' | 'habit';
  id: string;
  title: string;
  /** When it begins; undefined when it has no time. */
  at: ClockTime | undefined;
  /** When an event ends that began on an earlier day. */
  until: ClockTime | undefined;
  /** The calendar, goal, list or pillar that it belongs to. */
  where: string | undefined;
  colour: string;
  /** A task or habit that was done on the day. */
  done: boolean;
  /** A habit whose day has passed without it being done. */
  missed: boolean;
  /** An event that is shown only because the person is looking at hidden ones. */
  hidden: boolean;
  /** Whether it can be moved to another day. */
  movable: boolean;
}

const plainState = {
  until: undefined,
  done: false,
  missed: false,
  hidden: false,
};

/** An event as the calendar shows it on its day. */
export function agendaEvent(plan: PlanDocument, event: CalendarEvent): AgendaItem {
  const { id, title, allDay, start, end, lateEnd, sourceId } = event;
  const isGoingOn = isRest(event);
  const isWholeDay = allDay || (isGoingOn && lateEnd !== undefined);
  const source = sourceById(plan, sourceId);
  return {
    kind: 'event',
    id,
    title: title || '(no title)',
    at: (!isWholeDay && start) || undefined,
    where: source && calendarName(source),
    colour: eventColor(event) ?? hueColor(source?.hue ?? 0),
    ...plainState,
    until: (isGoingOn && !isWholeDay && end) || undefined,
    hidden: isEventHidden(plan, event),
    movable: source?.writable === true,
  };
}

function placeOfTask(plan: PlanDocument, task: Task): string | undefined {
  const goal = recordById(plan.goals, goalOfTask(plan, task));
  if (goal) return goal.title;
  const list = recordById(plan.lists, task.listId);
  return list && !list.isInbox ? list.name : pillarById(plan, resolveTaskPillar(plan, task))?.name;
}

/** A task as the calendar shows it on its day. */
export function agendaTask(plan: PlanDocument, task: Task): AgendaItem {
  const { id, title, scheduledStart, status } = task;
  return {
    kind: 'task',
    id,
    title,
    at: scheduledStart ?? undefined,
    where: placeOfTask(plan, task),
    colour: taskItemColor(plan, task),
    ...plainState,
    done: status === 'done',
    movable: true,
  };
}

/** A habit as the calendar shows it on a day. */
export function agendaHabit(plan: PlanDocument, habit: Habit, day: DayKey): AgendaItem {
  const { id, label, goalId } = habit;
  const result = habitDayResult(plan, habit, day);
  const where =
    recordById(plan.goals, goalId)?.title ?? pillarById(plan, pillarOfHabit(plan, habit))?.name ?? 'Habit';
  return {
    kind: 'habit',
    id,
    title: label,
    at: habitTimeOnDay(plan, habit, day) ?? undefined,
    where,
    colour: habitItemColor(plan, habit),
    ...plainState,
    done: result === 'done',
    missed: result === 'missed',
    movable: false,
  };
}

/** When something begins on its day, or until when it goes on there. Empty if it has no time. */
export function agendaTime({ at, until }: AgendaItem): string {
  return until ? `until ${clockText(until)}` : clockText(at);
}

/** Sorts what has a time first, then everything else by name. */
export function inOrderOfDay(a: AgendaItem, b: AgendaItem): number {
  // Sorts after every time of day.
  return compareKeys(a.at ?? '~', b.at ?? '~') || (a.at ? 0 : a.title.localeCompare(b.title));
}

/** The events that the calendar shows on a day. */
export function eventItems(plan: PlanDocument, day: DayKey): AgendaItem[] {
  return eventsForView(plan, day, 'calendar').map((event) => agendaEvent(plan, event));
}

/** The tasks of a day that the calendar may show; none when the person switched tasks off there. */
function calendarTasksOn(plan: PlanDocument, day: DayKey): readonly Task[] {
  return plan.settings.calendarTasks === false ? [] : (tasksByDay(plan).get(day) ?? []);
}

function isShown(plan: PlanDocument, task: Task): boolean {
  return task.status !== 'released' && !isOffCalendar(plan, task);
}

/** The tasks that have a time on a day. */
function timedTaskItems(plan: PlanDocument, day: DayKey): AgendaItem[] {
  return calendarTasksOn(plan, day)
    .filter((task) => task.scheduledStart && isShown(plan, task))
    .map((task) => agendaTask(plan, task));
}

/** Whether there are tasks without a time on a day. */
export function hasUntimedTasks(plan: PlanDocument, day: DayKey): boolean {
  return calendarTasksOn(plan, day).some((task) => !task.scheduledStart && isShown(plan, task));
}

/** The habits of a day, without those that are paused, skipped or moved to another day. */
export function withoutResting(plan: PlanDocument, habits: readonly Habit[], day: DayKey): Habit[] {
  return habits.filter(
    (habit) =>
      !isHabitPaused(habit, day) &&
      habitEntryState(plan, habit.id, day) !== 'skipped' &&
      habit.planTimes?.[day] !== '',
  );
}

function habitItems(plan: PlanDocument, day: DayKey): AgendaItem[] {
  const habits = habitsOfDay(plan, day).filter((habit) => habitInSpace(plan, habit));
  return withoutResting(plan, habits, day).map((habit) => agendaHabit(plan, habit, day));
}

/** What the calendar shows of a day, except for its untimed tasks. */
export function chipItems(plan: PlanDocument, day: DayKey): AgendaItem[] {
  return [...eventItems(plan, day), ...timedTaskItems(plan, day), ...habitItems(plan, day)].sort(
    inOrderOfDay,
  );
}

/** What the calendar shows of a day: its events, and the tasks and habits planned for it. */
export function dayAgendaItems(plan: PlanDocument, day: DayKey): AgendaItem[] {
  const tasks = calendarTasksOn(plan, day).filter((task) => isShown(plan, task));
  return [
    ...eventItems(plan, day),
    ...tasks.map((task) => agendaTask(plan, task)),
    ...habitItems(plan, day),
  ].sort(inOrderOfDay);
}
