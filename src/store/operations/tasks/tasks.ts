import type { ClockTime, DayKey, IsoTime, MinuteStamp } from '#foundation/basic-types.ts';
import { addDays, dateKeyOf, todayKey } from '#foundation/dates.ts';
import { orderAfter } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import { markOwnTime } from '#plan/calendar/event-timing.ts';
import { assignChanges, type Changes, syncImpactAlias, withoutAbsent } from '#plan/document/record-fields.ts';
import type { Task, TaskKind } from '#plan/document/task-types.ts';
import { logEvent, trackEvent, type UsageSubject } from '#plan/document/usage-hooks.ts';
import { hasFired, nextLaterReminder, remindedTask, remindersUntil } from '#plan/reminders/reminded-tasks.ts';
import { defaultImpactLevel, storedImpact } from '#plan/tasks/impact.ts';
import { noteReschedule } from '#plan/tasks/reschedules.ts';
import { movedReminder } from '#plan/tasks/start-notifications.ts';
import { defaultEstimate } from '#plan/tasks/task-length.ts';
import {
  afterRetiming,
  laterDayOf,
  movedAlone,
  occurrenceOn,
  seriesOf,
  startWhenMoved,
} from '#plan/tasks/task-series.ts';
import type { PlanStore } from '#store/plan-store.ts';

const subjectOf = ({ id }: Task): UsageSubject => ({ type: 'task', id });

const ghostAfterDays = 14;

/** The moment at which a task was done: never one that is still to come, and now if it is missing or unreadable. */
function momentDone(doneAt: Date | IsoTime | null | undefined): IsoTime {
  const now = Date.now();
  return new Date(Math.min(new Date(doneAt ?? now).getTime() || now, now)).toISOString();
}

/** Adding, changing, completing and deleting tasks. */
export const taskOperations = {
  /** Makes a task and puts it first. Without a list, it goes where new tasks go. */
  addTask(this: PlanStore, title: string, fields: Changes<Task> = {}): Task {
    const given = withoutAbsent(fields);
    const home = () => (given.goalId ? this.inbox() : this.taskHome());
    const task: Task = {
      id: this.id('t'),
      title: title.trim(),
      kind: 'action',
      listId: given.listId ?? home().id,
      goalId: null,
      pillarId: null,
      estimateMin: defaultEstimate(this.data),
      scheduledFor: null,
      scheduledStart: null,
      shortlisted: false,
      status: 'open',
      doneAt: null,
      releasedAt: null,
      releasedReason: null,
      context: 'anytime',
      createdAt: new Date().toISOString(),
      order: orderAfter(this.data.tasks),
      waiting: null,
      decision: null,
      ...syncImpactAlias(given),
    };
    if (!storedImpact(task)) {
      task.impact = task.priority = defaultImpactLevel(this.data);
      this.impactDefaulted.add(task.id);
    }
    this.data.tasks.unshift(task);
    trackEvent('task_created', undefined, subjectOf(task));
    this.milestone('first_task');

    // Until the running code ends, a new task still takes the defaults of a list that it is moved to.
    this.fresh.add(task.id);
    setTimeout(() => {
      this.fresh.delete(task.id);
      this.impactDefaulted.delete(task.id);
    });
    if (given.listId) this.applyTaskDefaults(task, given.listId, given);
    return task;
  },

  /** Gives a new task the defaults of a list, except where its creator gave a value. */
  applyTaskDefaults(this: PlanStore, fresh: Task, listId: string, given: Changes<Task> = {}): void {
    const task = this.edit(fresh);
    this.fresh.delete(task.id);
    const defaults = recordById(this.data.lists, listId)?.taskDefaults;
    const hasOwnImpact = storedImpact(task) && !this.impactDefaulted.has(task.id);
    if (defaults?.impact && !(given.impact ?? given.priority) && !hasOwnImpact) {
      task.impact = task.priority = defaults.impact;
    }
    const hasOwnEstimate = task.estimateMin !== defaultEstimate(this.data);
    if (defaults?.estimateMin && !given.estimateMin && !hasOwnEstimate) {
      task.estimateMin = defaults.estimateMin;
    }
  },

  /** Changes a task. Its reminder and its tie to an event follow a new day or start. */
  updateTask(this: PlanStore, id: string, changes: Changes<Task>): void {
    const task = this.edit('tasks', id);
    if (!task) return;
    noteReschedule(task, changes.scheduledFor);
    if (changes.listId && changes.listId !== task.listId && !this.fresh.has(id)) {
      logEvent('task_moved', { from: task.listId, to: changes.listId }, subjectOf(task));
    }
    const before = task.scheduledFor;
    const retimed = 'scheduledFor' in changes || 'scheduledStart' in changes;
    const more = retimed && afterRetiming(this.data, task, changes);
    assignChanges(task, { ...syncImpactAlias(changes), ...more });

    if (!('eventOwnTime' in changes)) {
      if ('eventId' in changes) delete task.eventOwnTime;
      else if (retimed) markOwnTime(this.data, task);
    }
    // A reminder set by hand ends the rule that computed the previous one.
    if ('remindAt' in changes && !('remindRule' in changes)) task.remindRule = null;
    if (retimed && !('remindAt' in changes)) Object.assign(task, movedReminder(this.data, task, before));
  },

  /**
   * Marks done what a reminder was about, now or when somebody answered it. A repeating task that reminded on later
   * days of its series is done for these, too, and stands on the last of them. Returns whether anything was left to do.
   */
  completeReminded(this: PlanStore, id: string, answeredAt: Date = new Date()): boolean {
    const task = remindedTask(this.data, id, answeredAt);
    if (!task) return false;
    const last = remindersUntil(this.data, task, answeredAt).at(-1);
    this.toggleTaskDone(task.id, { doneAt: answeredAt, upTo: last?.seriesDay });
    return true;
  },

  /** Sets the day by which a task must be done, or removes it. */
  setTaskDeadline(this: PlanStore, id: string, day: DayKey | null, time?: ClockTime | null): void {
    if (!day) this.updateTask(id, { deadline: null, deadlineTime: null });
    else this.updateTask(id, { deadline: day, ...(time && { deadlineTime: time }) });
  },

  /** Makes a task one that the person does, or one that waits for somebody else. */
  setTaskKind(this: PlanStore, id: string, kind: Exclude<TaskKind, 'decision'>): void {
    const task = this.edit('tasks', id);
    if (!task) return;
    task.kind = kind;
    if (kind === 'waiting') task.waiting ??= { person: '', since: todayKey(), nudgeOn: null, ghostAfterDays };
  },

  /**
   * Marks a task done, now or at an earlier moment, or a done one not done. A repeating task is done for the later day
   * `upTo` of its series, if that is given, and goes on after it.
   */
  toggleTaskDone(
    this: PlanStore,
    id: string,
    { doneAt, upTo }: { doneAt?: Date | IsoTime | null | undefined; upTo?: DayKey | undefined } = {},
  ): void {
    this.checkpoint('Marked done');
    const task = this.edit('tasks', id);
    if (!task) return;
    if (task.status === 'done') {
      logEvent('task_uncompleted', undefined, subjectOf(task));
      task.status = 'open';
      task.doneAt = null;
      // Earlier versions put done tasks into the done column.
      if (task.doneFromLaneId) Object.assign(task, { laneId: task.doneFromLaneId, doneFromLaneId: null });
      this.dropUntouchedNext(task);
    } else {
      task.status = 'done';
      task.doneAt = momentDone(doneAt);
      trackEvent('task_completed', undefined, subjectOf(task));
      this.spawnNext(task, upTo ? addDays(upTo, 1) : dateKeyOf(task.doneAt));
      if (upTo) {
        Object.assign(task, occurrenceOn(task, upTo));
        delete task.movedDay;
        markOwnTime(this.data, task);
      }
    }
    this.mirrorStage(task);
  },

  /**
   * Marks a task done that was ticked where it was planned for `day`. If it repeats, it is done for that day, even if it
   * was moved here meanwhile.
   */
  completeElsewhere(
    this: PlanStore,
    id: string,
    day: DayKey | null | undefined,
    doneAt: IsoTime | null | undefined,
  ): void {
    const task = recordById(this.data.tasks, id);
    if (task?.repeat && day && day !== task.scheduledFor) {
      this.scheduleTask(id, day, startWhenMoved(task, day));
    }
    this.toggleTaskDone(id, { doneAt });
  },

  /**
   * Moves a task to a day and time, unless it is already there or later; true when it moved. A repeating task keeps its
   * time of day, because later occurrences take it over, and its series keeps its days. It isn't moved to a day that
   * its series has anyway and that has still to come or to remind, because that day has a reminder of its own.
   */
  pushTaskWith(this: PlanStore, id: string, day: DayKey, time: ClockTime): boolean {
    const task = recordById(this.data.tasks, id);
    if (!task?.scheduledFor) return false;
    const own = nextLaterReminder(this.data, task, day);
    const isAhead = day > todayKey() || (own?.seriesDay === day && !hasFired(own, new Date()));
    if (isAhead && laterDayOf(this.data, task, day) === day) return false;
    const start = task.repeat ? startWhenMoved(task, day) : task.scheduledStart && time;
    const isEarlier =
      task.scheduledFor < day || (task.scheduledFor === day && (task.scheduledStart ?? '') < (start ?? ''));
    if (isEarlier) {
      const movedDay = movedAlone(task, day);
      this.scheduleTask(id, day, start);
      this.updateTask(id, { movedDay });
    }
    return isEarlier;
  },

  /** Reminds of a task again at a given minute. A task that is planned for earlier moves there. */
  snoozeReminder(this: PlanStore, id: string, until: MinuteStamp): void {
    const task = this.edit('tasks', id);
    if (!task) return;
    const day = until.slice(0, 10);
    this.pushTaskWith(id, day, until.slice(11, 16));
    task.remindAt = until;
    task.remindOffset = null;
  },

  /** Sets a task aside; the reason is kept with it. */
  releaseTask(this: PlanStore, id: string, reason: string): void {
    this.checkpoint('Deleted');
    const task = this.edit('tasks', id);
    if (!task) return;
    task.status = 'released';
    task.releasedAt = new Date().toISOString();
    task.releasedReason = reason;
    task.shortlisted = false;
  },

  /** Deletes a task. An open repeating task is deleted with its whole series. */
  deleteTask(this: PlanStore, id: string): void {
    this.deletion('Deleted the task');
    const task = recordById(this.data.tasks, id);
    if (!task) return;
    const gone = new Set(task.repeat && task.status === 'open' ? seriesOf(this.data, task) : [task]);
    trackEvent('task_deleted', gone.size > 1 ? { count: gone.size } : undefined, subjectOf(task));
    for (const each of gone) {
      this.deletedByHand.add(each.id);
      // In the same array, because the places of the others are known there when many are deleted at once.
      this.data.tasks.splice(this.data.tasks.indexOf(each), 1);
    }
  },
};
