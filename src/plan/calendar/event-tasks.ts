import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { derivedGroups } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { calendarEventId, eventById } from './calendar-events.ts';

const tasksByEvent = derivedGroups(
  'tasks',
  () =>
    ({ eventId, status }) =>
      eventId && status !== 'released' ? [calendarEventId({ id: eventId })] : [],
);

/** The tasks of an event, those still to do first. */
export function eventTasks(plan: PlanDocument, eventId: string): Task[] {
  return (tasksByEvent(plan).get(calendarEventId({ id: eventId })) ?? []).toSorted(
    (a, b) => Number(a.status === 'done') - Number(b.status === 'done') || a.order - b.order,
  );
}

/** The event that a task is tied to. */
export function eventOfTask(plan: PlanDocument, task: Pick<Task, 'eventId'>): CalendarEvent | undefined {
  return eventById(plan, task.eventId);
}

/** Whether a task is tied to an event, on whichever of its days. */
export function isTaskOfEvent({ eventId }: Pick<Task, 'eventId'>, event: Pick<CalendarEvent, 'id'>): boolean {
  return Boolean(eventId) && calendarEventId({ id: eventId ?? '' }) === calendarEventId(event);
}

/** Whether a task takes its day and start from its event. */
export function followsEventTime(task: Pick<Task, 'eventId' | 'eventOwnTime'>): boolean {
  return Boolean(task.eventId) && !task.eventOwnTime;
}

/**
 * The events that some tasks follow, by the id that all days of an event share. A sum that counts the tasks leaves
 * these events out, as it is the same time.
 */
export function eventsBehind(tasks: readonly Task[]): ReadonlySet<string> {
  return new Set(tasks.filter(followsEventTime).map(({ eventId }) => calendarEventId({ id: eventId ?? '' })));
}

/** Whether a task stands where its event is, as long as the plan has that event. */
export function keepsEventTime(plan: PlanDocument, task: Pick<Task, 'eventId' | 'eventOwnTime'>): boolean {
  return followsEventTime(task) && eventOfTask(plan, task) !== undefined;
}

/** How many of the tasks that follow an event are done. */
export function eventTaskProgress(
  plan: PlanDocument,
  eventId: string,
): { total: number; done: number; all: boolean } {
  const tasks = eventTasks(plan, eventId).filter(followsEventTime);
  const done = tasks.filter((task) => task.status === 'done').length;
  return { total: tasks.length, done, all: done > 0 && done === tasks.length };
}
