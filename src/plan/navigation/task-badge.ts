import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { derivedGroups } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { currentSpace } from '#plan/lists/current-space.ts';
import { isArchivedItem } from '#plan/lists/lists-on-pages.ts';
import { taskInSpace } from '#plan/lists/spaces.ts';
import { isGhosting } from '#plan/tasks/task-queries.ts';

const deciding = 'deciding';

const tasksToDecide = derivedGroups('tasks', (plan, day: DayKey) => {
  const inboxes = new Set(plan.lists.flatMap((list) => (list.isInbox ? list.id : [])));
  return (task) => {
    const isAsked = task.status === 'open' && (inboxes.has(task.listId) || isGhosting(task, day));
    return isAsked && !isArchivedItem(plan, task) ? [deciding] : [];
  };
});

/**
 * How many open tasks of the current space need a decision: those in the Inbox, and those that have waited for an
 * answer for too long.
 */
export function allTasksBadgeCount(plan: PlanDocument): number {
  const tasks = tasksToDecide(plan, todayKey()).get(deciding) ?? [];
  return currentSpace() === 'all' ? tasks.length : tasks.filter((task) => taskInSpace(plan, task)).length;
}
