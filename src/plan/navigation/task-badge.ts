import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { derivedGroups } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isGhosting } from '#plan/tasks/task-queries.ts';

const deciding = 'deciding';

const tasksToDecide = derivedGroups('tasks', ({ lists }, day: DayKey) => {
  const inboxes = new Set(lists.flatMap((list) => (list.isInbox ? list.id : [])));
  return (task) =>
    task.status === 'open' && (inboxes.has(task.listId) || isGhosting(task, day)) ? [deciding] : [];
});

/** How many open tasks ask for a decision: those that lie in the Inbox, and those whose answer is overdue. */
export const allTasksBadgeCount = (plan: PlanDocument): number =>
  tasksToDecide(plan, todayKey()).get(deciding)?.length ?? 0;
