import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { derivedGroups } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isGhosting, shownInPlaces } from '#plan/tasks/task-queries.ts';

const deciding = 'deciding';

const tasksToDecide = derivedGroups('tasks', (plan, day: DayKey) => {
  const inboxes = new Set(plan.lists.flatMap((list) => (list.isInbox ? list.id : [])));
  const isShown = shownInPlaces(plan, 'tasks');
  return (task) => {
    const isAsked = task.status === 'open' && (inboxes.has(task.listId) || isGhosting(task, day));
    return isAsked && isShown(task) ? [deciding] : [];
  };
});

/**
 * How many of the tasks on the page All tasks need a decision: those in the Inbox, and those that have waited for an
 * answer for too long.
 */
export function allTasksBadgeCount(plan: PlanDocument): number {
  return tasksToDecide(plan, todayKey()).get(deciding)?.length ?? 0;
}
