import type { BoardRef } from '#foundation/basic-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { boardRecord, rootOfTask } from '#plan/lists/board-reads.ts';

/** Whether tasks notify when neither the task nor its board has a setting for that. */
export function taskNotificationsDefault(plan: PlanDocument): boolean {
  return plan.settings.reminders?.tasks !== false;
}

/** A board's own setting for whether its tasks notify, if it has one. */
export function ownNotify(plan: PlanDocument, root: BoardRef | undefined): boolean | undefined {
  const notify = boardRecord(plan, root)?.notify;
  return typeof notify === 'boolean' ? notify : undefined;
}

/** Whether the tasks of a board notify. */
export function boardNotifies(plan: PlanDocument, root: BoardRef | undefined): boolean {
  return ownNotify(plan, root) ?? taskNotificationsDefault(plan);
}

/** Whether a task notifies when it starts. */
export function taskNotifies(plan: PlanDocument, task: Pick<Task, 'goalId' | 'listId' | 'notify'>): boolean {
  return typeof task.notify === 'boolean' ? task.notify : boardNotifies(plan, rootOfTask(plan, task));
}
