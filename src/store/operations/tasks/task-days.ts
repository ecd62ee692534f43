import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { isToday, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { Task } from '#plan/document/task-types.ts';
import { usualStart } from '#plan/tasks/task-series.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * What else changes when a task gets or loses its day: with a day it leaves Someday, without one it leaves the short
 * list.
 */
function dayChanges(task: Task, day: DayKey | null): Changes<Task> {
  if (day) return { scheduledFor: day, ...(task.reviewOff && { reviewOff: false }) };
  return { scheduledFor: null, scheduledStart: null, ...(task.shortlisted && { shortlisted: false }) };
}

const openOnes = (store: PlanStore, ids: readonly string[]): Task[] =>
  ids.flatMap((id) => recordById(store.data.tasks, id) ?? []).filter((task) => task.status === 'open');

/** Planning tasks for days, and the short list of a day. */
export const taskDayOperations = {
  /** Plans a task for a day and time, or for none. */
  scheduleTask(this: PlanStore, id: string, day: DayKey | null, start: ClockTime | null = null): void {
    const task = recordById(this.data.tasks, id);
    if (task) this.updateTask(id, { ...dayChanges(task, day), scheduledStart: day && start });
  },

  /** Plans a task for a day, with or without a start for that day only: a repeating task keeps its usual one. */
  scheduleForDay(this: PlanStore, id: string, day: DayKey, start: ClockTime | null = null): void {
    const task = recordById(this.data.tasks, id);
    if (!task) return;
    const usual = usualStart(task);
    const dayStart = task.repeat && start !== usual ? { start, usual } : undefined;
    this.updateTask(id, { ...dayChanges(task, day), scheduledStart: start, dayStart });
  },

  /** Moves tasks to a day, or removes their day, in one step. Only open tasks are moved. */
  moveToDay(this: PlanStore, ids: readonly string[], day: DayKey | null, label = 'Moved'): void {
    if (!ids.length) return;
    this.batch(label, () => {
      for (const task of openOnes(this, ids)) this.updateTask(task.id, dayChanges(task, day));
    });
  },

  /** Moves a task to a day. Dropped on today, it joins the short list; on any other day, it leaves the short list. */
  dropTaskOnDay(this: PlanStore, id: string, day: DayKey): void {
    const task = recordById(this.data.tasks, id);
    if (!task || task.scheduledFor === day) return;
    this.checkpoint('Moved to another day');
    this.updateTask(id, { ...dayChanges(task, day), shortlisted: isToday(day) });
  },

  /** Puts tasks on today's short list, in one step. Only open tasks are moved. */
  bringToToday(this: PlanStore, ids: readonly string[], label = 'Planned today'): void {
    if (!ids.length) return;
    this.batch(label, () => {
      for (const task of openOnes(this, ids)) {
        this.updateTask(task.id, { ...dayChanges(task, todayKey()), shortlisted: true });
      }
    });
  },

  /** Puts a task on the short list of its day, or takes it off. A task without a day gets today. */
  toggleShortlist(this: PlanStore, id: string): void {
    const task = recordById(this.data.tasks, id);
    if (!task) return;
    const shortlisted = !task.shortlisted;
    const needsDay = shortlisted && !task.scheduledFor;
    this.updateTask(id, { ...(needsDay && dayChanges(task, todayKey())), shortlisted });
  },
};
