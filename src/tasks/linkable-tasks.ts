import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { isListSecluded } from '#plan/lists/lists-on-pages.ts';
import { routeText } from '#shell/hooks.ts';

/** Whether the page of a list is open. */
const isOpenList = (listId: string): boolean => location.hash === `#${routeText('list', listId)}`;

/** Whether a task is offered where something is linked to tasks. Those of a secluded list are on its own page only. */
export function isLinkable(plan: PlanDocument, { status, listId }: Pick<Task, 'status' | 'listId'>): boolean {
  return status === 'open' && (!isListSecluded(plan, listId) || isOpenList(listId));
}
