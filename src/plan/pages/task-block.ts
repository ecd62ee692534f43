import { weekStart } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { searchForm } from '#foundation/text-match.ts';
import { sortLensTasks } from '#plan/boards/item-sorting.ts';
import type { BlockConfig } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { goalOfTask, resolveTaskPillar } from '#plan/goals/pillars.ts';
import { isArchivedItem, isSecludedItem } from '#plan/lists/lists-on-pages.ts';
import { dayShortlist } from '#plan/planning/day-shortlist.ts';
import { taskFilterTest } from '#plan/rules/task-filter.ts';
import { matchSearchFilters, parseSearchFilters } from '#plan/search/filter-tokens.ts';
import { isWaiting, openTasks, staleTasks, tasksOfWeek } from '#plan/tasks/task-queries.ts';

/** A choice of tasks that a tasks block can show. */
interface TaskScope {
  label: string;
  tasks(plan: PlanDocument, config: BlockConfig): readonly Task[];
}

const isOpen = ({ status }: Task) => status === 'open';

/**
 * Tells which tasks of the whole plan a block may show, given the lists and goals that are asked for by name, as on
 * their own pages.
 */
function mayShow(plan: PlanDocument, boards: readonly (string | null)[]): (task: Task) => boolean {
  const named = new Set(boards.filter((id) => id !== null));
  const isNamed = (task: Task) => named.has(task.listId) || named.has(goalOfTask(plan, task) ?? '');
  return (task) =>
    !isSecludedItem(plan, { task }, named) && (!isOpen(task) || !isArchivedItem(plan, task) || isNamed(task));
}

const scopes: Record<string, TaskScope> = {
  lens: {
    label: 'Anything I choose…',
    tasks(plan, { lens, sort, desc }) {
      const wanted = (lens ?? {}) as TaskLens;
      const isShown = mayShow(plan, [...(wanted.lists ?? []), ...(wanted.goals ?? [])]);
      const tasks = plan.tasks.filter(taskFilterTest(plan, wanted)).filter(isShown);
      return sortLensTasks(plan, tasks, String(sort), desc === true);
    },
  },
  today: { label: 'Today', tasks: (plan) => dayShortlist(plan) },
  week: { label: 'This week', tasks: (plan) => tasksOfWeek(plan, weekStart()).filter(isOpen) },
  inbox: {
    label: 'Default list',
    tasks: (plan) => openTasks(plan).filter(({ listId }) => recordById(plan.lists, listId)?.isInbox),
  },
  stalled: { label: 'Sitting too long', tasks: (plan) => staleTasks(plan).map(({ task }) => task) },
  waiting: { label: 'Waiting on people', tasks: (plan) => openTasks(plan).filter(isWaiting) },
  unscheduled: {
    label: 'No date',
    tasks: (plan) => openTasks(plan).filter(({ scheduledFor }) => !scheduledFor),
  },
  pillar: {
    label: 'One pillar',
    tasks: (plan, { pillarId }) =>
      pillarId ? openTasks(plan).filter((task) => resolveTaskPillar(plan, task) === pillarId) : [],
  },
};

/**
 * The choices of tasks for a tasks block, by the scope that it stores. The scope "filter", a saved filter, is not among
 * them.
 */
export const taskBlockScopes: ReadonlyMap<string, TaskScope> = new Map(Object.entries(scopes));

/** The tasks that a saved filter finds, or none when it is gone. */
function tasksOfFilter(plan: PlanDocument, filterId: unknown): Task[] {
  const saved = recordById(plan.filters, typeof filterId === 'string' ? filterId : null);
  if (!saved) return [];
  const filters = parseSearchFilters(plan, saved.query);
  const text = searchForm(filters.text);
  const isShown = mayShow(
    plan,
    filters.where.map(({ id }) => id),
  );
  return plan.tasks.filter(
    (task) =>
      matchSearchFilters(plan, task, filters) && searchForm(task.title).includes(text) && isShown(task),
  );
}

/** What a tasks block shows, before its limit. */
export function taskBlockItems(
  plan: PlanDocument,
  config: BlockConfig,
  pageLens: TaskLens | undefined,
): readonly Task[] {
  const scope = String(config.scope ?? 'today');
  // Its own lens has been narrowed by that of the page already.
  if (scope === 'lens') return scopes.lens?.tasks(plan, config) ?? [];
  const tasks =
    scope === 'filter'
      ? tasksOfFilter(plan, config.filterId)
      : (taskBlockScopes.get(scope)?.tasks(plan, config) ?? []);
  return pageLens ? tasks.filter(taskFilterTest(plan, pageLens)) : tasks;
}
