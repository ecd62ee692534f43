import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { isSecludedItem } from '#plan/lists/lists-on-pages.ts';
import type { SpaceThing } from '#plan/lists/spaces.ts';
import { parseRoute } from '#shell/hooks.ts';

/** The id of the list or notebook whose own page is open. Notebooks can also be read as cards, among the notes. */
export function openHome(): string {
  const { page, query } = parseRoute(location.hash.slice(1));
  return ['list', 'notepad', 'notes'].includes(page) ? query.replace(/^nb:/, '') : '';
}

/**
 * Whether a task, habit or note is offered where something is linked to it. Those of a secluded list or notebook are on its
 * own page only.
 */
export function isOffered(plan: PlanDocument, thing: SpaceThing, home = openHome()): boolean {
  const notebook = recordById(plan.notepads, thing.note?.notebookId);
  if (notebook?.secluded && notebook.id !== home) return false;
  return !isSecludedItem(plan, thing, new Set([home]));
}

/** Whether something can be linked to a task. */
export function isLinkable(plan: PlanDocument, task: Task): boolean {
  return task.status === 'open' && isOffered(plan, { task });
}
