import type { DayKey } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import { toldMark } from '#plan/reminders/due-reminders.ts';
import { remindersUntil } from '#plan/reminders/reminded-tasks.ts';
import { nextOccurrence, skippedReason } from '#plan/tasks/next-occurrence.ts';
import { anchorRepeatToDate, normalizeRepeatRule } from '#plan/tasks/repeat-rules.ts';
import { ruleOfReminder } from '#plan/tasks/task-reminders.ts';
import {
  dueDay,
  isUntouchedNext,
  nextInSeries,
  nextOccurrenceId,
  seriesOf,
  usualDay,
  withRule,
} from '#plan/tasks/task-series.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What is known of the next occurrences of tasks. */
export const taskRepeatReads = {
  /** The day of the next occurrence if this one were skipped today, or null when there would be none. */
  skipTarget(this: PlanStore, id: string): DayKey | null {
    const task = recordById(this.data.tasks, id);
    return (task && nextInSeries(this.data, task, dueDay(task))?.scheduledFor) ?? null;
  },
};

/** Repeating tasks. Each task is one occurrence, and the next one is made when it is done or skipped. */
export const taskRepeatOperations = {
  /** Sets how a task repeats, for every open occurrence of its series, or ends its repeating. */
  setTaskRepeat(this: PlanStore, id: string, rule: RepeatRule | null): void {
    const task = this.edit('tasks', id);
    if (!task) return;
    // The reminder that a task has when it begins to repeat is meant for every occurrence.
    if (rule && !task.repeat) task.remindRule ??= ruleOfReminder(task);
    const changed = withRule(task, rule && normalizeRepeatRule(rule));
    const repeat = rule && normalizeRepeatRule(anchorRepeatToDate(rule, usualDay(changed)));
    if (!changed.movedDay) delete task.movedDay;
    for (const each of seriesOf(this.data, task)) {
      if (each.id === id || each.status === 'open') this.edit(each).repeat = structuredClone(repeat);
    }
    task.seriesId ??= task.id;
  },

  /** Stops the repeating of a series; its tasks stay. */
  endSeries(this: PlanStore, id: string): void {
    const task = recordById(this.data.tasks, id);
    if (!task) return;
    this.checkpoint('Stopped repeating');
    for (const each of seriesOf(this.data, task)) if (each.status === 'open') this.edit(each).repeat = null;
  },

  /** Sets an occurrence aside and makes the next one. */
  skipOccurrence(this: PlanStore, id: string): void {
    const task = this.edit('tasks', id);
    if (!task?.repeat || task.status !== 'open') return;
    this.checkpoint('Skipped');
    task.status = 'released';
    task.releasedAt = new Date().toISOString();
    task.releasedReason = skippedReason;
    task.shortlisted = false;
    this.spawnNext(task, dueDay(task));
  },

  /** Opens a task again that was set aside. The next one of its series goes, unless somebody has changed it. */
  restoreTask(this: PlanStore, id: string): void {
    if (this.returnSharedTask(id) || recordById(this.data.tasks, id)?.status !== 'released') return;
    this.updateTask(id, { status: 'open', releasedAt: null, releasedReason: null });
    const task = this.edit('tasks', id);
    if (task) this.dropUntouchedNext(task);
  },

  /** Makes the next occurrence after one that was done or skipped on a day. */
  spawnNext(this: PlanStore, task: Task, doneOn: DayKey): void {
    if (recordById(this.data.tasks, nextOccurrenceId(task))) return;
    const now = new Date().toISOString();
    const made = nextOccurrence(this.data, task, doneOn, now);
    if (!made) return;
    // Until now, the task before it has reminded in its place.
    for (const reminder of remindersUntil(this.data, made, new Date())) {
      this.data.notified[toldMark(reminder)] ??= now;
    }

    Object.assign(task, { seriesId: made.seriesId, seriesDone: made.seriesDone });
    this.data.tasks.push(made);
  },

  /**
   * Removes the next occurrence when its task is not done after all, unless somebody has used it already.
   */
  dropUntouchedNext(this: PlanStore, task: Task): void {
    const next = this.data.tasks.find(
      (other) => other.spawnedFrom === task.id && isUntouchedNext(other, task),
    );
    if (!next) return;
    if (next.gtaskId) this.deletedByHand.add(next.id);
    this.data.tasks = this.data.tasks.filter(({ id }) => id !== next.id);
    // The task takes its place in the series again, after those done before it.
    const doneBefore = (next.seriesDone ?? 0) - 1;
    if (doneBefore > 0) task.seriesDone = doneBefore;
    else delete task.seriesDone;
  },
};
