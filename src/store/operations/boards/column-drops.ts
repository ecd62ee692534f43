import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { partOfDay } from '#plan/boards/column-groupings.ts';
import type { Task, TaskStatus } from '#plan/document/task-types.ts';
import type { TaskMove } from '#plan/tasks/task-move.ts';
import { startWhenMoved } from '#plan/tasks/task-series.ts';
import type { PlanStore } from '#store/plan-store.ts';

const isBetween = (day: DayKey, from: DayKey | undefined, to: DayKey | undefined): boolean =>
  from !== undefined && day >= from && (!to || day <= to);

/** Whether a task is already on a day that the move leaves unchanged. */
function keepsDay({ scheduledFor: day }: Task, { keepInWeek, keepFrom, keepTo }: TaskMove): boolean {
  if (!day) return false;
  return (
    isBetween(day, keepFrom, keepTo) || (!!keepInWeek && isBetween(day, keepInWeek, addDays(keepInWeek, 6)))
  );
}

function changeFields(store: PlanStore, task: Task, move: TaskMove): void {
  const { id } = task;
  const { scheduledFor, startTime, deadline } = move;
  if (scheduledFor !== undefined && scheduledFor !== task.scheduledFor && !keepsDay(task, move)) {
    store.scheduleTask(id, scheduledFor, startWhenMoved(task, scheduledFor));
  }
  if (move.shortlisted !== undefined && move.shortlisted !== task.shortlisted) store.toggleShortlist(id);
  if (move.addTag) store.addTagTo('task', id, move.addTag);
  // A time that is already in this part of the day stays.
  const partAt = (time: ClockTime | null) => partOfDay(store.data, time);
  if (startTime && partAt(task.scheduledStart) !== partAt(startTime)) {
    store.scheduleTask(id, task.scheduledFor ?? todayKey(), startTime);
  } else if (startTime === null) store.updateTask(id, { scheduledStart: null });
  if (move.impact !== undefined) store.updateTask(id, { impact: move.impact });
  if (move.starred !== undefined) store.setStarred('task', id, move.starred);
  if (move.stageId) store.setTaskStage(id, move.stageId);
  const keepsDeadline = task.deadline && isBetween(task.deadline, move.keepDeadlineFrom, move.keepDeadlineTo);
  if (deadline !== undefined && !keepsDeadline) store.setTaskDeadline(id, deadline);
}

function moveToStatus(store: PlanStore, task: Task, status: TaskStatus): void {
  if (task.status === status) return;
  if (status === 'released') store.releaseTask(task.id, 'Moved here on a list');
  else if (status === 'done' || task.status === 'done') store.toggleTaskDone(task.id);
  else store.updateTask(task.id, { status, doneAt: null, releasedAt: null });
}

/** Dropping a task on a column that stands for a day, a goal, a status and so on. */
export const columnDropOperations = {
  /** Makes all the changes of a move to a task, in one undo step. */
  applyMove(this: PlanStore, taskId: string, move: TaskMove): void {
    if (!recordById(this.data.tasks, taskId)) return;
    this.batch(move.label, () => {
      // The copy that all these changes go into, so each of them sees what the ones before it have changed.
      const task = this.edit('tasks', taskId);
      if (!task) return;
      // Where it is already, it keeps its goal.
      if (move.listId && move.listId !== task.listId) this.moveTaskToList(taskId, move.listId);
      if (move.pillarId) this.fileTaskUnder(taskId, 'pillar', move.pillarId);
      if (move.goalId) this.fileTaskUnder(taskId, 'goal', move.goalId);
      changeFields(this, task, move);
      if (move.status) moveToStatus(this, task, move.status);
    });
  },
};
