import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { groupByEach } from '#foundation/grouping.ts';
import { sortedBy } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import { groupingOn } from '#plan/boards/column-groupings.ts';
import {
  groupFinder,
  groupOrderOf,
  groupsOf,
  type ItemGroup,
  noValueId,
  orderGroups,
} from '#plan/boards/item-groups.ts';
import { itemSorting, type SortKey } from '#plan/boards/item-sorting.ts';
import { applySequence } from '#plan/boards/saved-order.ts';
import type { BlockConfig } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { taskItem } from '#plan/feeds/feed-item.ts';
import { isActiveGoal } from '#plan/goals/goal-categories.ts';
import { uniqueIds } from '#plan/links/record-links.ts';
import { isArchivedItem, isSecludedItem } from '#plan/lists/lists-on-pages.ts';
import { pillarsOfNote } from '#plan/rules/rule-values.ts';
import {
  goalMatchesFilter,
  habitMatchesFilter,
  noteMatchesFilter,
  projectMatchesFilter,
  taskFilterTest,
} from '#plan/rules/task-filter.ts';
import { openTasks } from '#plan/tasks/task-queries.ts';

/** An item in a grid. */
export interface GridItem {
  kind: GridObject;
  id: string;
  title: string;
  createdAt: string;
  order: number;
  /** By grouping: the ids of what the item belongs to. Those of tasks come from the grouping itself. */
  values: Readonly<Partial<Record<string, readonly (string | null | undefined)[]>>>;
  task?: Task;
}

/** What grids know about a kind of item. */
interface GridObjectEntry {
  label: string;
  /** How the items can be grouped into columns and sections, and how they can be sorted. */
  groupings: readonly string[];
  sorts: readonly string[];
  /** The items that pass a lens, in the order of the plan. */
  items(plan: PlanDocument, lens: TaskLens, today: DayKey): Omit<GridItem, 'kind'>[];
}

const objects = {
  task: {
    label: 'Tasks',
    groupings: ['none', 'status', 'day', 'type', 'pillar', 'goal', 'list', 'tag'],
    sorts: ['manual', 'due', 'added', 'title', 'size', 'quadrant', 'pillar', 'goal'],
    items: (plan, lens, today) =>
      openTasks(plan)
        .filter(taskFilterTest(plan, lens, today))
        .map((task) => ({ ...task, values: {}, task })),
  },
  goal: {
    label: 'Goals',
    groupings: ['none', 'pillar', 'tag'],
    sorts: ['manual', 'title', 'added'],
    items: (plan, lens, today) =>
      plan.goals
        .filter((goal) => isActiveGoal(goal) && goalMatchesFilter(plan, goal, lens, today))
        .map((goal) => ({ ...goal, values: { pillar: [goal.pillarId], tag: goal.tags ?? [] } })),
  },
  // Existing grids of projects are drawn, but new ones are not offered.
  project: {
    label: '',
    groupings: ['none', 'pillar', 'goal', 'tag'],
    sorts: ['manual', 'title', 'added', 'due'],
    items: (plan, lens, today) =>
      plan.projects
        .filter((project) => project.status === 'active' && projectMatchesFilter(plan, project, lens, today))
        .map((project) => ({
          ...project,
          values: { pillar: [project.pillarId], goal: [project.goalId], tag: project.tags ?? [] },
        })),
  },
  note: {
    label: 'Notes',
    groupings: ['none', 'type', 'goal', 'pillar', 'tag'],
    sorts: ['title', 'added'],
    items: (plan, lens) =>
      (plan.notes ?? [])
        .filter(
          (note) =>
            noteMatchesFilter(plan, note, lens) &&
            !recordById(plan.notepads, note.notebookId)?.secluded &&
            !isSecludedItem(plan, { note }, new Set(lens.lists)),
        )
        .map((note) => ({
          ...note,
          title: note.title || 'Untitled',
          order: 0,
          values: {
            type: [note.type || 'reference'],
            goal: note.attachedToType === 'goal' ? [note.attachedToId] : [],
            pillar: pillarsOfNote(plan, note).slice(0, 1),
            tag: note.tags ?? [],
          },
        })),
  },
  habit: {
    label: 'Habits',
    groupings: ['none', 'pillar', 'goal', 'tag'],
    sorts: ['manual', 'title', 'added'],
    items: (plan, lens) =>
      plan.habits
        .filter(
          (habit) =>
            habitMatchesFilter(plan, habit, lens) &&
            !isSecludedItem(plan, { habit }, new Set(lens.lists)) &&
            // The page of an archived goal asks for it by name.
            (lens.goals?.includes(habit.goalId ?? '') || !isArchivedItem(plan, habit)),
        )
        .map((habit) => ({
          ...habit,
          title: habit.label,
          values: {
            pillar: [habit.pillarId],
            goal: [habit.goalId],
            project: [habit.projectId],
            tag: habit.tags ?? [],
          },
        })),
  },
} satisfies Record<string, GridObjectEntry>;

/** The kinds of item that a grid can show. */
export type GridObject = keyof typeof objects;

/** The kinds of item that a grid can show, with what is possible for each. */
export const gridObjects: Readonly<Record<GridObject, GridObjectEntry>> = objects;

const ownLabels = new Map([
  ['none', 'None'],
  ['type', 'Type'],
  ['status', 'Columns'],
]);

/** What a grouping is called in the settings of a grid. */
export function gridGroupingLabel(id: string): string {
  return ownLabels.get(id) ?? groupingOn('tasks', id)?.label ?? id;
}

/** What a grouping is called in the name of a grid: "Tasks by goal". */
export function gridGroupingWord(id: string): string {
  if (id === 'quadrant') return 'urgency';
  if (id === 'kind') return 'type';
  return groupingOn('tasks', id) ? id : '';
}

export const gridSortLabels: Readonly<Record<string, string>> = {
  manual: 'Custom',
  due: 'Soonest first',
  added: 'Oldest first',
  title: 'Name',
  size: 'Shortest first',
  quadrant: 'Most urgent and important first',
  pillar: 'Grouped by pillar',
  goal: 'Grouped by goal',
};

/** The orders in which the columns of a grid can stand. */
export const gridColumnOrders = [
  { id: 'natural', label: 'No order' },
  { id: 'alpha', label: 'A to Z' },
  { id: 'most', label: 'Fullest first' },
  { id: 'fewest', label: 'Emptiest first' },
  { id: 'manual', label: 'The order you drag them' },
] as const;

/** The settings of a grid, with defaults for those that are missing. */
export interface GridConfig {
  objects: GridObject;
  columns: string;
  sections: string;
  sort: string;
  desc: boolean;
  /** The most items of a column. */
  limit: number;
  columnSort: string;
  /** The keys of columns in the order that they were dragged into. */
  columnOrder: readonly string[];
  lens: TaskLens;
  /** Columns that are always there, even without items. */
  seedColumns: readonly { key: string; label: string }[];
}

const textOr = (value: unknown, usual: string) => (typeof value === 'string' ? value : usual);
const listOf = <Item>(value: unknown): Item[] => (Array.isArray(value) ? value : []);

/** Reads the settings of a grid. */
export function gridConfig(config: BlockConfig): GridConfig {
  const objects = textOr(config.objects, 'task');
  return {
    objects: objects in gridObjects ? (objects as GridObject) : 'task',
    columns: textOr(config.columns, 'goal'),
    sections: textOr(config.sections, 'none'),
    sort: textOr(config.sort, 'due'),
    desc: config.desc === true,
    limit: Math.max(1, Number(config.limit ?? 12) || 0),
    columnSort: textOr(config.columnSort, 'natural'),
    columnOrder: listOf(config.columnOrder),
    lens: (config.lens ?? {}) as TaskLens,
    seedColumns: listOf(config.seedColumns),
  };
}

/**
 * The settings that change when a grid shows another kind of item. Groupings and sorts that don't suit it are replaced.
 */
export function withGridObjects(config: BlockConfig, objects: GridObject): BlockConfig {
  const { columns, sections, sort } = gridConfig(config);
  const { groupings, sorts } = gridObjects[objects];
  return {
    objects,
    columns: groupings.includes(columns) ? columns : (groupings[1] ?? 'none'),
    sections: groupings.includes(sections) ? sections : 'none',
    sort: sorts.includes(sort) ? sort : sorts[0],
  };
}

/** A column of a grid. */
export interface GridColumn extends Omit<ItemGroup<GridItem>, 'items'> {
  sections: ItemGroup<GridItem>[];
  /** How many items it has, including those beyond the limit. */
  count: number;
}

function gridItems(
  plan: PlanDocument,
  { objects: kind, lens, sort, desc }: GridConfig,
  today: DayKey,
): GridItem[] {
  const items = gridObjects[kind].items(plan, lens, today).map((item) => ({ ...item, kind }));
  const page = kind === 'task' ? 'tasks' : 'grid';
  const { keyOf, compare } = itemSorting(page, sort, desc, { plan, today });
  const keyOfOther = ({ title, createdAt, order }: GridItem): SortKey => {
    if (sort === 'title') return [title, 0];
    return [sort === 'added' ? (createdAt ?? '') : (order ?? 0), 0];
  };
  return sortedBy(items, (item) => (item.task ? keyOf(taskItem(item.task)) : keyOfOther(item)), compare);
}

/** Puts the items of a grid under headings. */
function groupGridItems(
  plan: PlanDocument,
  items: readonly GridItem[],
  stored: string,
  today: DayKey,
): ItemGroup<GridItem>[] {
  if (stored === 'none') return [{ id: 'all', label: '', items }];
  const page = items.every(({ task }) => task) ? 'tasks' : 'grid';
  const by = groupingOn(page, stored);
  if (!by) return [];
  const valuesOf = groupFinder(page, by, { plan, today });
  const held = groupByEach(items, ({ task, values }) => {
    if (task) return valuesOf(taskItem(task));
    const ids = uniqueIds(values[stored] ?? []);
    return ids.length > 0 ? ids : [noValueId];
  });
  return groupsOf(page, by, held, plan);
}

/** Cuts a column to its limit: later sections get what earlier ones leave. */
function limitSections(sections: readonly ItemGroup<GridItem>[], limit: number): ItemGroup<GridItem>[] {
  let left = limit;
  return sections.flatMap((section) => {
    if (left <= 0) return [];
    const items = section.items.slice(0, left);
    left -= section.items.length;
    return { ...section, items };
  });
}

/** The columns of a grid, each with its sections. */
export function gridColumns(
  plan: PlanDocument,
  config: GridConfig,
  today: DayKey = todayKey(),
): GridColumn[] {
  const { columns, sections, limit, seedColumns, columnSort, columnOrder } = config;
  const groups = groupGridItems(plan, gridItems(plan, config, today), columns, today);
  const missing = seedColumns
    .filter(({ key }) => !groups.some(({ id }) => id === key))
    .map(({ key, label }) => ({ id: key, label, items: [] }));
  const end = groups.findIndex(({ empty }) => empty);
  groups.splice(end < 0 ? groups.length : end, 0, ...missing);
  const ordered =
    columnSort === 'manual'
      ? applySequence(groups, columnOrder, ({ id }) => id)
      : orderGroups(groups, groupOrderOf(columnSort));
  return ordered.map(({ items, ...column }) => ({
    ...column,
    sections: limitSections(groupGridItems(plan, items, sections, today), limit),
    count: items.length,
  }));
}
