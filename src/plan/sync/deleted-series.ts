import { recordById } from '#foundation/records.ts';
import { isRemoval } from '#plan/changes/trash.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { isUntouchedNext, seriesOf } from '#plan/tasks/task-series.ts';
import { lastChange, later } from './merge-records.ts';

/**
 * Prepares a side for its merge that has deleted a repeating task with its series. The other side may have ticked the task
 * off, which has made the next one. That one is then deleted with the series, unless somebody has used it already.
 */
export function withNextDeleted(base: PlanDocument, side: PlanDocument, other: PlanDocument): PlanDocument {
  return other.tasks.reduce((plan, next) => {
    // Most tasks are found here at once, whereas one that is missing costs a search through all.
    if (!next.spawnedFrom || next.status !== 'open' || recordById(base.tasks, next.id)) return plan;
    const previous = recordById(other.tasks, next.spawnedFrom);
    if (!previous || !isUntouchedNext(next, previous)) return plan;
    const known = lastIn(base, other, previous);
    return known && isSeriesDeleted(side, known) ? withDeleted(plan, known, next) : plan;
  }, side);
}

/** The last occurrence that was there before both sides went on, up to one that `other` has. */
function lastIn(base: PlanDocument, other: PlanDocument, task: Task): Task | undefined {
  let last: Task | undefined = task;
  while (last && !recordById(base.tasks, last.id)) last = recordById(other.tasks, last.spawnedFrom);
  return recordById(base.tasks, last?.id);
}

/** Whether a side has deleted an open repeating task, and does not go on with its series. */
const isSeriesDeleted = (side: PlanDocument, task: Task): boolean =>
  task.status === 'open' &&
  Boolean(task.repeat) &&
  Object.hasOwn(side.tombs ?? {}, task.id) &&
  !seriesOf(side, task).some(({ status }) => status === 'open');

/** A plan in which a task was deleted together with another one. */
function withDeleted(plan: PlanDocument, { id }: Task, task: Task): PlanDocument {
  const tombs = { ...plan.tombs, [task.id]: later(plan.tombs?.[id] ?? '', lastChange({ ...task })) };
  const removal = { k: 'item', key: 'tasks', by: 'id', id: task.id, before: task, index: 0 } as const;
  const trash = plan.trash?.map((entry) => {
    const removed = new Set(entry?.changes.filter(isRemoval).map((change) => change.id));
    return removed.has(id) && !removed.has(task.id)
      ? { ...entry, changes: [...entry.changes, removal] }
      : entry;
  });
  return { ...plan, tombs, ...(trash && { trash }) };
}
