import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { derived } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isGhosting } from '#plan/tasks/task-queries.ts';

/** How many open tasks ask for a decision: those that lie in the Inbox, and those whose answer is overdue. */
export const allTasksBadgeCount = derived((plan): number => {
  const day = todayKey();
  const isUndecided = (task: PlanDocument['tasks'][number]) =>
    task.status === 'open' && (recordById(plan.lists, task.listId)?.isInbox || isGhosting(task, day));
  return plan.tasks.filter(isUndecided).length;
});
