import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { isSecludedItem } from '#plan/lists/lists-on-pages.ts';
import type { SpaceThing } from '#plan/lists/spaces.ts';
import { parseRoute } from '#shell/hooks.ts';

/** The id of the list or notebook whose own page is open. The address of a notebook as cards has "nb:" before it. */
export const openPlaceId = (): string => parseRoute(location.hash.slice(1)).query.replace(/^nb:/, '');

/** Whether a task, habit or note is offered for links. Those of a secluded list or notebook are only on its page. */
export function isOfferedForLinks(plan: PlanDocument, thing: SpaceThing, home = openPlaceId()): boolean {
  const notebook = recordById(plan.notepads, thing.note?.notebookId);
  const isApart = notebook?.secluded && notebook.id !== home;
  return !isApart && !isSecludedItem(plan, thing, new Set([home]));
}

/** Whether a task is offered for links. Only open ones are. */
export function isLinkable(plan: PlanDocument, task: Task): boolean {
  return task.status === 'open' && isOfferedForLinks(plan, { task });
}
