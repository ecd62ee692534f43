import { todayKey } from '#foundation/dates.ts';
import { derived } from '#plan/document/derived.ts';
import { isGhosting } from '#plan/tasks/task-queries.ts';

/** How many open tasks ask for a decision: those that lie in the Inbox, and those whose answer is overdue. */
export const allTasksBadgeCount = derived((plan): number => {
  const day = todayKey();
  const inboxes = new Set(plan.lists?.flatMap((list) => (list.isInbox ? list.id : [])));
  return plan.tasks.filter(
    (task) => task.status === 'open' && (inboxes.has(task.listId) || isGhosting(task, day)),
  ).length;
});
