import type { DayKey } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { Task } from '#plan/document/task-types.ts';
import { type BeltChange, type BeltDrop, beltDropChange } from '#plan/planning/belt/belt-drops.ts';
import type { BeltBasis } from '#plan/planning/belt/belt-settings.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { restInSomeday } from '#tasks/change-task.ts';
import type { BeltLook } from './belt-block.ts';

/**
 * How a drop changes a task, or undefined if it changes nothing. A task from a crate always changes: it is back on the
 * belt.
 */
function changeOf(task: Task, drop: BeltDrop, basis: BeltBasis, today: DayKey): BeltChange | undefined {
  const comesBack = drop.to === 'belt' && (task.reviewOff || task.status === 'done');
  return beltDropChange(task, drop, basis, today) ?? (comesBack ? { said: 'Back on the belt' } : undefined);
}

function bringBack(store: PlanStore, { id, reviewOff, status }: Task): void {
  if (reviewOff) store.updateTask(id, { reviewOff: false });
  if (status === 'done') store.toggleTaskDone(id);
}

function changeOne(store: PlanStore, task: Task, change: BeltChange, basis: BeltBasis): void {
  const { id } = task;
  switch (change.becomes) {
    case 'trash':
      store.deleteTask(id);
      return;
    case 'done':
      store.toggleTaskDone(id);
      return;
    case 'someday':
      store.updateTask(id, restInSomeday);
      return;
  }
  bringBack(store, task);
  const { date, impact } = change;
  if (date !== undefined && basis === 'due') store.setTaskDeadline(id, date);
  else if (date !== undefined) store.scheduleTask(id, date);
  if (impact !== undefined) store.updateTask(id, { impact });
}

/**
 * Applies a drop to some tasks as one undo step, and shows a toast with Undo. It leaves out those that were done,
 * reopened or deleted elsewhere while they were carried.
 */
export function applyBeltDrop(
  store: PlanStore,
  tasks: readonly Task[],
  drop: BeltDrop,
  { basis, today }: BeltLook,
): void {
  const changes = tasks.flatMap(({ id, status }) => {
    const task = recordById(store.data.tasks, id);
    const change = task?.status === status && changeOf(task, drop, basis, today);
    return change ? [{ task, change }] : [];
  });
  const [first] = changes;
  if (!first) return;
  const isOne = changes.length === 1;
  const words = isOne ? first.change.said : `${changes.length} tasks: ${first.change.said}`;
  const deletion = isOne ? 'Deleted the task' : `Deleted ${changes.length} tasks`;
  store.batch(drop.to === 'trash' ? deletion : words, () => {
    for (const { task, change } of changes) changeOne(store, task, change, basis);
  });
  undoToast(store, words);
}
