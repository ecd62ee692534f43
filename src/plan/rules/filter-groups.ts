import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { groupByEach } from '#foundation/grouping.ts';
import { compareKeys, compareNames, sortedBy } from '#foundation/ordering.ts';
import { columnNamer, type Grouping, groupingById, type groupings } from '#plan/boards/column-groupings.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { taskItem } from '#plan/feeds/feed-item.ts';
import { goalOfTask, resolveTaskPillar } from '#plan/goals/pillars.ts';
import { impactRank } from '#plan/tasks/impact.ts';
import { type Quadrant, quadrantIds, quadrantOf } from '#plan/tasks/quadrants.ts';
import { taskStages } from '#plan/tasks/task-queries.ts';
import { taskAsOf } from '#plan/tasks/task-series.ts';

/** Place of a quadrant in the order of attention. */
export function quadrantRank(quadrant: Quadrant): number {
  return quadrantIds.indexOf(quadrant);
}

/** Tasks under one heading of a block. */
export interface LensGroup {
  key: string;
  label: string;
  tasks: Task[];
}

// Sorts after every day and every id.
const noKey = '~';

function sortKey(plan: PlanDocument, sort: string, day: DayKey): (task: Task) => string | number {
  switch (sort) {
    case 'added':
      return (task) => task.createdAt;
    case 'size':
      return (task) => task.estimateMin;
    case 'quadrant':
      return (task) => quadrantRank(quadrantOf(plan, task, day));
    case 'priority':
      return impactRank;
    case 'pillar':
      return (task) => resolveTaskPillar(plan, task) ?? noKey;
    case 'goal':
      return (task) => goalOfTask(plan, task) ?? noKey;
    default:
      return (task) => task.order ?? 0;
  }
}

/** The tasks of a block in one of its orders. When they are sorted by day, tasks without one are always last. */
export function sortLensTasks(
  plan: PlanDocument,
  tasks: readonly Task[],
  sort = 'manual',
  descending = false,
  day: DayKey = todayKey(),
): Task[] {
  const sign = descending ? -1 : 1;
  if (sort === 'due') {
    const dated = tasks.filter((task) => task.scheduledFor);
    const byDay = sortedBy(
      dated,
      (task) => taskAsOf(plan, task).scheduledFor ?? '',
      (a, b) => sign * compareKeys(a, b),
    );
    return [...byDay, ...tasks.filter((task) => !task.scheduledFor)];
  }
  if (sort === 'title') {
    return sortedBy(
      tasks,
      (task) => task.title,
      (a, b) => sign * compareNames(a, b),
    );
  }
  return sortedBy(tasks, sortKey(plan, sort, day), (a, b) => sign * compareKeys(a, b));
}

// Groupings that have another name in stored blocks than in the catalog.
const catalogNames: Readonly<Record<string, keyof typeof groupings>> = {
  status: 'stage',
  type: 'taskKind',
  kind: 'taskKind',
};

/** The grouping that a block stores under a name, from the catalog that all views share. */
export function lensGrouping(by: string): Grouping | undefined {
  return groupingById(catalogNames[by] ?? by);
}

/** The tasks of a block under headings. A task with two tags or pillars is under both. */
export function groupLensTasks(
  plan: PlanDocument,
  tasks: readonly Task[],
  by = 'none',
  today: DayKey = todayKey(),
): LensGroup[] {
  if (by === 'none') return [{ key: 'all', label: '', tasks: [...tasks] }];
  const grouping = lensGrouping(by);
  if (!grouping) return [];
  const nameOf = columnNamer(grouping, plan);
  const byKey = groupByEach(tasks, (task) => {
    // Values whose record was deleted are ignored.
    const values = grouping
      .valuesOf(taskItem(task), { plan, today })
      .filter((value) => nameOf(value) !== undefined);
    return values.length > 0 ? values : [noKey];
  });
  const groups = [...byKey].map(([key, held]) => ({
    key,
    label: (key === noKey ? grouping.none : nameOf(key)) ?? '',
    tasks: held,
  }));
  const stages = by === 'status' ? taskStages(plan).map((stage) => stage.id) : [];
  const placeOf = (key: string): number => (key === noKey ? Number.POSITIVE_INFINITY : stages.indexOf(key));
  return groups.sort((a, b) => compareKeys(placeOf(a.key), placeOf(b.key)) || compareKeys(a.key, b.key));
}
