import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { groupByEach } from '#foundation/grouping.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { columnNamer, type Grouping, groupingById, type groupings } from '#plan/boards/column-groupings.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { taskItem } from '#plan/feeds/feed-item.ts';
import { taskStages } from '#plan/tasks/task-queries.ts';

/** Tasks under one heading of a block. */
export interface LensGroup {
  key: string;
  label: string;
  tasks: Task[];
}

// Sorts after every day and every id.
const noKey = '~';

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
