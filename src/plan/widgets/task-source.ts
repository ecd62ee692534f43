import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { openTasksByList } from '#plan/lists/board-reads.ts';
import { listLabelById } from '#plan/lists/owned-lists.ts';

const titles: ReadonlyMap<string, string> = new Map([
  ['today', 'Today'],
  ['week', 'The week'],
  ['all', 'All tasks'],
]);

/** Splits the source of a task list into its kind and an id. The kind is "view", "list" or the name of a page. */
export function readTaskSource(source: string): { kind: string; id: string } {
  const colon = source.indexOf(':');
  return colon < 0 ? { kind: source, id: '' } : { kind: source.slice(0, colon), id: source.slice(colon + 1) };
}

/** The title of a task list. */
export function tasksWidgetTitle(plan: PlanDocument, source: string): string {
  const { kind, id } = readTaskSource(source);
  if (kind === 'view') return recordById(plan.dashboards, id)?.name || 'View';
  if (kind !== 'list') return titles.get(source) ?? 'Tasks';
  return listLabelById(plan, id) || 'List';
}

/** Whether the list or view from which tasks are taken was deleted. */
export function isTaskSourceGone({ lists, dashboards }: PlanDocument, source: string): boolean {
  const { kind, id } = readTaskSource(source);
  if (kind === 'list') return !recordById(lists, id);
  return kind === 'view' && !recordById(dashboards, id);
}

/** The address of the page that shows the source of a task list. */
export function tasksWidgetLink(source: string): string {
  const { kind, id } = readTaskSource(source);
  if (kind === 'view') return `views?q=${encodeURIComponent(id)}`;
  if (titles.has(source)) return source === 'all' ? 'tasks' : source;
  return `list?q=${encodeURIComponent(id)}`;
}

/** The open tasks on a list and, if asked, the done ones as well. */
export function tasksOnList(plan: PlanDocument, id: string, withDone: boolean): readonly Task[] {
  return withDone ? plan.tasks.filter(({ listId }) => listId === id) : (openTasksByList(plan).get(id) ?? []);
}
