import { isClockKnown } from '#foundation/known-clock.ts';
import { recordById } from '#foundation/records.ts';
import { calendarEventId, eventById } from '#plan/calendar/calendar-events.ts';
import { eventOfTask, eventTasks, followsEventTime, isTaskOfEvent } from '#plan/calendar/event-tasks.ts';
import { eventMinutes, eventTiming, isAtTimeOf } from '#plan/calendar/event-timing.ts';
import { derived } from '#plan/document/derived.ts';
import { assignChanges } from '#plan/document/record-fields.ts';
import { stampAfter } from '#plan/document/stamps.ts';
import type { Task } from '#plan/document/task-types.ts';
import { eventPillars } from '#plan/goals/pillar-time.ts';
import { pillarFields } from '#plan/links/record-links.ts';
import { calendarList } from '#plan/lists/pillar-lists.ts';
import { movedReminder } from '#plan/tasks/start-notifications.ts';
import { afterRetiming } from '#plan/tasks/task-series.ts';
import type { PlanStore } from '#store/plan-store.ts';

const dayMs = 86_400_000;
const doneMarkLifeMs = 366 * dayMs;
const notDoneMarkLifeMs = 30 * dayMs;
const notDone = '-';

/** The time at which an event was marked as done or not done. */
const timeOfMark = (mark: string) => (mark.startsWith(notDone) ? mark.slice(notDone.length) : mark);

function isMarkCurrent(mark: string): boolean {
  const life = mark.startsWith(notDone) ? notDoneMarkLifeMs : doneMarkLifeMs;
  return Date.now() - Date.parse(timeOfMark(mark)) <= life || !isClockKnown();
}

/** The latest mark of each event. Events that last several days were once marked on each of their days. */
const marksByEvent = derived((plan): ReadonlyMap<string, string> => {
  const marks = new Map<string, string>();
  for (const [id, mark] of Object.entries(plan.settings.eventsDone ?? {})) {
    const event = calendarEventId({ id });
    const other = marks.get(event);
    if (other === undefined || timeOfMark(other) < timeOfMark(mark)) marks.set(event, mark);
  }
  return marks;
});

/** What is known of the tasks of an event. */
export const eventLinkReads = {
  /** The tasks of an event, those still to do first. */
  tasksOfEvent(this: PlanStore, eventId: string): Task[] {
    return eventTasks(this.data, eventId);
  },

  /** Whether the event itself was marked done, rather than its tasks. */
  isEventDone(this: PlanStore, eventId: string): boolean {
    const mark = marksByEvent(this.data).get(calendarEventId({ id: eventId }));
    return mark !== undefined && !mark.startsWith(notDone);
  },
};

/** Tasks that are tied to events of the calendar. */
export const eventLinkOperations = {
  /** Ties a task to an event; from now on it follows the event's day and start. */
  linkTaskToEvent(this: PlanStore, taskId: string, eventId: string): void {
    const task = recordById(this.data.tasks, taskId);
    const event = eventById(this.data, eventId);
    if (!task || !event) return;
    const minutes = task.estimateMin ? undefined : eventMinutes(event);
    this.updateTask(taskId, {
      eventId: event.id,
      ...eventTiming(event),
      ...(minutes && { estimateMin: minutes }),
      ...(task.reviewOff && { reviewOff: false }),
    });
  },

  unlinkTaskFromEvent(this: PlanStore, taskId: string): void {
    this.updateTask(taskId, { eventId: null });
  },

  /** Makes a task for an event, on the list that its calendar or its pillar points to. */
  taskFromEvent(
    this: PlanStore,
    eventId: string,
    { title, listId }: { title?: string; listId?: string } = {},
  ): Task | undefined {
    const event = eventById(this.data, eventId);
    if (!event) return undefined;
    const source = recordById(this.data.calendar.sources, event.sourceId);
    const pillars = pillarFields(eventPillars(event, new Map([[event.sourceId, source?.pillarId]])));
    const task = this.addTask(title ?? event.title, {
      eventId: event.id,
      ...eventTiming(event),
      estimateMin: eventMinutes(event),
      ...(pillars.pillarId && pillars),
      tags: event.tags?.length ? [...event.tags] : undefined,
    });
    const home = listId ?? calendarList(this.data, pillars.pillarId, event.sourceId)?.id;
    if (home) this.moveTaskToList(task.id, home);
    return task;
  },

  /**
   * Marks the tasks that follow an event as done, and returns those that were open. If no task follows it, the event
   * itself is marked.
   */
  completeEvent(this: PlanStore, eventId: string): Task[] {
    if (!eventById(this.data, eventId)) return [];
    const followers = this.tasksOfEvent(eventId).filter(followsEventTime);
    if (!followers.length) this.setEventDone(eventId, true);
    const open = followers.filter((task) => task.status === 'open');
    for (const task of open) this.toggleTaskDone(task.id);
    return open;
  },

  setEventDone(this: PlanStore, eventId: string, done: boolean): void {
    const { eventsDone = {} } = this.data.settings;
    const marks = Object.entries(eventsDone);
    const event = calendarEventId({ id: eventId });
    const last = marksByEvent(this.data).get(event);
    const now = stampAfter(last && timeOfMark(last), new Date().toISOString());
    this.updateSettings({
      eventsDone: {
        ...Object.fromEntries(marks.filter(([, mark]) => isMarkCurrent(mark))),
        [event]: done ? now : notDone + now,
      },
    });
  },

  /** Moves open tasks to where their events are now, except tasks with a day or time of their own. */
  followLinkedEvents(this: PlanStore): void {
    for (const each of this.data.tasks) {
      if (!each.eventId || each.eventOwnTime || each.status !== 'open') continue;
      const event = eventOfTask(this.data, each);
      if (!event || isAtTimeOf(event, each)) continue;
      const task = this.edit(each);
      const before = task.scheduledFor;
      const timing = eventTiming(event);
      assignChanges(task, { ...timing, ...afterRetiming(this.data, task, timing) });
      Object.assign(task, movedReminder(this.data, task, before));
    }
  },

  /** Unties all tasks from an event. */
  unlinkEvent(this: PlanStore, eventId: string): void {
    const tied = this.data.tasks.filter((task) => isTaskOfEvent(task, { id: eventId }));
    for (const each of tied) {
      const task = this.edit(each);
      task.eventId = null;
      delete task.eventOwnTime;
    }
  },

  deleteTasksOfEvent(this: PlanStore, eventId: string): void {
    const tied = this.data.tasks.filter((task) => isTaskOfEvent(task, { id: eventId }));
    if (!tied.length) return;
    this.batch('Deleted the tasks with the event', () => {
      for (const task of tied) this.deleteTask(task.id);
    });
  },
};
