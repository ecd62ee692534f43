import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { groupByEach } from '#foundation/grouping.ts';
import { compareKeys, compareNames } from '#foundation/ordering.ts';
import { columnNamer, groupingById, groupings } from '#plan/boards/column-groupings.ts';
import { sortTasks } from '#plan/boards/item-sorting.ts';
import type { BlockConfig } from '#plan/document/layout-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { groupLensTasks } from '#plan/rules/filter-groups.ts';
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
  tags: readonly string[];
  /** By grouping: the id of what the item belongs to. */
  belongsTo: Readonly<Partial<Record<string, string | null | undefined>>>;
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
        .map((task) => ({ ...task, tags: task.tags ?? [], belongsTo: {}, task })),
  },
  goal: {
    label: 'Goals',
    groupings: ['none', 'pillar', 'tag'],
    sorts: ['manual', 'title', 'added'],
    items: (plan, lens, today) =>
      plan.goals
        .filter((goal) => goal.status === 'active' && goalMatchesFilter(plan, goal, lens, today))
        .map((goal) => ({ ...goal, tags: goal.tags ?? [], belongsTo: { pillar: goal.pillarId } })),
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
          tags: project.tags ?? [],
          belongsTo: { pillar: project.pillarId, goal: project.goalId },
        })),
  },
  note: {
    label: 'Notes',
    groupings: ['none', 'type', 'goal', 'pillar', 'tag'],
    sorts: ['title', 'added'],
    items: (plan, lens) =>
      (plan.notes ?? [])
        .filter((note) => noteMatchesFilter(plan, note, lens))
        .map((note) => ({
          ...note,
          title: note.title || 'Untitled',
          order: 0,
          tags: note.tags ?? [],
          belongsTo: {
            type: note.type || 'reference',
            goal: note.attachedToType === 'goal' ? note.attachedToId : null,
            pillar: pillarsOfNote(plan, note)[0],
          },
        })),
  },
  habit: {
    label: 'Habits',
    groupings: ['none', 'pillar', 'goal', 'tag'],
    sorts: ['manual', 'title', 'added'],
    items: (plan, lens) =>
      plan.habits
        .filter((habit) => habitMatchesFilter(plan, habit, lens))
        .map((habit) => ({
          ...habit,
          title: habit.label,
          tags: habit.tags ?? [],
          belongsTo: { pillar: habit.pillarId, goal: habit.goalId, project: habit.projectId },
        })),
  },
} satisfies Record<string, GridObjectEntry>;

/** The kinds of item that a grid can show. */
export type GridObject = keyof typeof objects;

/** The kinds of item that a grid can show, with what is possible for each. */
export const gridObjects: Readonly<Record<GridObject, GridObjectEntry>> = objects;

/** What groupings are called in the settings, and in the name of a grid: "Tasks by goal". */
export const gridGroupingNames: ReadonlyMap<unknown, { label: string; word: string }> = new Map([
  ['none', { label: 'None', word: '' }],
  ['day', { label: groupings.day.label, word: 'day' }],
  ['pillar', { label: groupings.pillar.label, word: 'pillar' }],
  ['goal', { label: groupings.goal.label, word: 'goal' }],
  ['project', { label: groupings.project.label, word: 'project' }],
  ['list', { label: groupings.list.label, word: 'list' }],
  ['quadrant', { label: groupings.quadrant.label, word: 'urgency' }],
  ['role', { label: groupings.role.label, word: 'role' }],
  ['kind', { label: groupings.taskKind.label, word: 'type' }],
  ['type', { label: 'Type', word: 'type' }],
  ['status', { label: 'Columns', word: 'status' }],
  ['tag', { label: groupings.tag.label, word: 'tag' }],
]);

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

const noteTypeLabels: Readonly<Record<string, string>> = {
  reference: 'Reference',
  idea: 'Ideas',
  followup: 'Follow-ups',
  action: 'To do',
  decision: 'Decisions',
  waiting: 'Waiting on someone',
};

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

/** Items under one heading; the key "~" stands for those without a value. */
export interface GridGroup {
  key: string;
  label: string;
  items: GridItem[];
}

/** A column of a grid. */
export interface GridColumn {
  key: string;
  label: string;
  sections: GridGroup[];
  /** How many items it has, including those beyond the limit. */
  count: number;
}

const noKey = '~';

function gridItems(
  plan: PlanDocument,
  { objects: kind, lens, sort, desc }: GridConfig,
  today: DayKey,
): GridItem[] {
  const items = gridObjects[kind].items(plan, lens, today).map((item) => ({ ...item, kind }));
  if (kind === 'task') {
    const byTask = new Map(items.map((item) => [item.task, item]));
    const tasks = items.flatMap(({ task }) => task ?? []);
    return sortTasks('block', tasks, sort, desc, { plan, today }).flatMap((task) => byTask.get(task) ?? []);
  }
  const sign = desc ? -1 : 1;
  return items.sort((a, b) => {
    if (sort === 'title') return sign * compareNames(a.title, b.title);
    if (sort === 'added') return sign * compareKeys(a.createdAt ?? '', b.createdAt ?? '');
    return sign * compareKeys(a.order ?? 0, b.order ?? 0);
  });
}

function groupLabel(plan: PlanDocument, by: string, key: string): string {
  if (by === 'type') return noteTypeLabels[key] ?? key;
  const grouping = groupingById(by);
  if (!grouping || key === noKey) return grouping?.none ?? '—';
  return columnNamer(grouping, plan)(key) ?? 'Gone';
}

/** Puts the items of a grid under headings. */
function groupGridItems(plan: PlanDocument, items: GridItem[], by: string, today: DayKey): GridGroup[] {
  if (by === 'none') return [{ key: 'all', label: '', items }];
  const tasks = items.flatMap(({ task }) => task ?? []);
  if (tasks.length === items.length) {
    const byTask = new Map(items.map((item) => [item.task, item]));
    return groupLensTasks(plan, tasks, by, today).map(({ key, label, tasks: held }) => ({
      key,
      label,
      items: held.flatMap((task) => byTask.get(task) ?? []),
    }));
  }
  const groups = groupByEach(items, (item) => {
    const keys = by === 'tag' ? item.tags : [item.belongsTo[by] || noKey];
    return keys.length > 0 ? keys : [noKey];
  });
  return [...groups]
    .map(([key, held]) => ({ key, label: groupLabel(plan, by, key), items: held }))
    .sort((a, b) => Number(a.key === noKey) - Number(b.key === noKey) || compareNames(a.label, b.label));
}

function sortColumns(groups: GridGroup[], { columnSort, columnOrder }: GridConfig): GridGroup[] {
  const placeOf = ({ key }: GridGroup) => {
    const place = columnOrder.indexOf(key);
    return place < 0 ? columnOrder.length : place;
  };
  const orders: Readonly<Record<string, (a: GridGroup, b: GridGroup) => number>> = {
    alpha: (a, b) => compareNames(a.label, b.label),
    most: (a, b) => b.items.length - a.items.length,
    fewest: (a, b) => a.items.length - b.items.length,
    manual: (a, b) => placeOf(a) - placeOf(b),
  };
  const order = orders[columnSort];
  if (!order) return groups;
  const valued = groups.filter(({ key }) => key !== noKey).sort(order);
  return [...valued, ...groups.filter(({ key }) => key === noKey)];
}

/** Cuts a column to its limit: later sections get what earlier ones leave. */
function limitSections(sections: readonly GridGroup[], limit: number): GridGroup[] {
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
  const { columns, sections, limit, seedColumns } = config;
  const groups = groupGridItems(plan, gridItems(plan, config, today), columns, today);
  const missing = seedColumns
    .filter(({ key }) => !groups.some((group) => group.key === key))
    .map(({ key, label }) => ({ key, label, items: [] }));
  const end = groups.findIndex(({ key }) => key === noKey);
  groups.splice(end < 0 ? groups.length : end, 0, ...missing);
  return sortColumns(groups, config).map(({ key, label, items }) => ({
    key,
    label,
    sections: limitSections(groupGridItems(plan, items, sections, today), limit),
    count: items.length,
  }));
}
