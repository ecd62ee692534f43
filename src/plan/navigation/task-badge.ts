import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { derived } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isGhosting } from '#plan/tasks/task-queries.ts';

const countsByDay = derived(() => new Map<DayKey, number>());

/** How many open tasks ask for a decision: those that lie in the Inbox, and those whose answer is overdue. */
export function allTasksBadgeCount(plan: PlanDocument): number {
  const counts = countsByDay(plan);
  const day = todayKey();
  const known = counts.get(day);
  if (known !== undefined) return known;
  const isUndecided = (task: PlanDocument['tasks'][number]) =>
    task.status === 'open' && (recordById(plan.lists, task.listId)?.isInbox || isGhosting(task, day));
  const count = plan.tasks.filter(isUndecided).length;
  counts.set(day, count);
  return count;
}
