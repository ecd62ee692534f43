import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { minutesOf } from '#foundation/dates.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { eventById } from './calendar-events.ts';
import { countedEnd } from './event-hours.ts';

const leastMinutes = 15;

/** What a task takes over from the event that it is tied to. */
export interface EventTiming {
  scheduledFor: DayKey;
  scheduledStart: ClockTime | null;
}

/** The day and start of an event, for its tasks. */
export function eventTiming(event: CalendarEvent): EventTiming {
  return { scheduledFor: event.date, scheduledStart: event.start ?? null };
}

const lastMinute = 24 * 60 - 1;

/** How many minutes something lasts on its day. An end in the last minute of the day stands for midnight. */
export function minutesBetween(start: ClockTime, end: ClockTime): number {
  const last = minutesOf(end);
  return (last === lastMinute ? last + 1 : last) - minutesOf(start);
}

/** How many minutes there are from one time to another, which is on the next day unless it is later. */
export function minutesUntil(start: ClockTime, end: ClockTime): number {
  const minutes = minutesOf(end) - minutesOf(start);
  return minutes > 0 ? minutes : minutes + 24 * 60;
}

/** How many minutes a task for an event takes; undefined when the event does not say. */
export function eventMinutes(event: CalendarEvent): number | undefined {
  const { start } = event;
  const end = countedEnd(event);
  return start && end ? Math.max(leastMinutes, minutesBetween(start, end)) : undefined;
}

/** Whether a task has the day and start that an event gives its tasks. */
export function isAtTimeOf(event: CalendarEvent, task: Task): boolean {
  const { scheduledFor, scheduledStart } = eventTiming(event);
  return task.scheduledFor === scheduledFor && (task.scheduledStart ?? null) === scheduledStart;
}

/** Notes on a task tied to an event whether its day and start are the event's or its own. */
export function markOwnTime(plan: PlanDocument, task: Task): void {
  if (!task.eventId) return;
  const event = eventById(plan, task.eventId);
  if (event && isAtTimeOf(event, task)) delete task.eventOwnTime;
  else task.eventOwnTime = true;
}
