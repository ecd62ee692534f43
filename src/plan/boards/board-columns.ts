import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import { groupBy, groupByEach } from '#foundation/grouping.ts';
import { compareNames } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { pillarById, pillarsOfTask } from '#plan/goals/pillars.ts';
import { firstMatchingColumn, ruleColumnsOf } from '#plan/rules/column-rules.ts';
import { impactLevels, impactOf } from '#plan/tasks/impact.ts';
import type { BoardView } from './board-view.ts';
import { keepsWhatIsPutIn, taskLaneFinder, unassignedLaneLabel } from './lane-placement.ts';
import { defaultLaneId, laneSlot, mainSlot, unassignedLaneId } from './lanes.ts';
import { applySequence } from './sequences.ts';
import { sortBoardTasks } from './task-sorting.ts';

/** A column of a board, or a section of a column, with its tasks in order. */
export interface BoardColumn {
  id: string;
  label: string;
  tasks: Task[];
  /** It holds what has no value for the grouping, and goes last. */
  empty?: true;
  /** It holds the tasks that are in no column. */
  unassigned?: true;
  /** It is one of the board's own columns, shown beside the groups. */
  lane?: true;
}

interface GroupHeading {
  id: string;
  label: string;
}

/** The columns of a grouping by day. */
export const dueColumns = [
  { id: 'overdue', label: 'Overdue' },
  { id: 'today', label: 'Today' },
  { id: 'week', label: 'This week' },
  { id: 'later', label: 'Later' },
  { id: 'none', label: 'No date' },
] as const;

/** The columns of a grouping by deadline. */
export const deadlineColumns: readonly GroupHeading[] = dueColumns.map(({ id, label }) =>
  id === 'none' ? { id, label: 'No deadline' } : { id, label },
);

/** The columns of a grouping by time of day. */
export const timeColumns = [
  { id: 'any', label: 'Unscheduled' },
  { id: 'morning', label: 'Morning' },
  { id: 'afternoon', label: 'Afternoon' },
  { id: 'evening', label: 'Evening' },
] as const;

/** The part of the day in which a start time lies. */
export function timeOfDayOf(start: ClockTime | null | undefined): (typeof timeColumns)[number]['id'] {
  const hour = start ? Number.parseInt(start, 10) : Number.NaN;
  if (Number.isNaN(hour)) return 'any';
  if (hour < 12) return 'morning';
  return hour < 17 ? 'afternoon' : 'evening';
}

function dayColumnOf(date: DayKey | null | undefined, day: DayKey): (typeof dueColumns)[number]['id'] {
  if (!date) return 'none';
  if (date <= day) return date === day ? 'today' : 'overdue';
  return date <= addDays(day, 7) ? 'week' : 'later';
}

/** The column of a task in a grouping by day. */
export function dueColumnOf(task: Pick<Task, 'scheduledFor'>, day: DayKey = todayKey()): string {
  return dayColumnOf(task.scheduledFor, day);
}

/** The column of a task in a grouping by deadline. */
export function deadlineColumnOf(task: Pick<Task, 'deadline'>, day: DayKey = todayKey()): string {
  return dayColumnOf(task.deadline, day);
}

function emptyLast(a: { empty?: true }, b: { empty?: true }): number {
  return Number(!!a.empty) - Number(!!b.empty);
}

/** Columns by their headings; the one of things without a value goes last. */
export function sortColumnsByLabel<Column extends { label: string; empty?: true }>(
  columns: readonly Column[],
): Column[] {
  return [...columns].sort((a, b) => emptyLast(a, b) || compareNames(a.label, b.label));
}

/** Columns in the order that a view asks for. */
export function orderColumns(columns: readonly BoardColumn[], view: BoardView): BoardColumn[] {
  const sign = view.dir === 'desc' ? -1 : 1;
  const compare = (a: BoardColumn, b: BoardColumn): number => {
    if (view.columns === 'label') return sign * compareNames(a.label, b.label);
    return view.columns === 'count' ? sign * (b.tasks.length - a.tasks.length) : 0;
  };
  const ordered = [...columns].sort((a, b) => emptyLast(a, b) || compare(a, b));
  if (view.group === 'column' || view.columns !== 'custom') return ordered;
  return applySequence(ordered, view.seq, (column) => column.id);
}

function ownColumns(
  tasks: readonly Task[],
  view: BoardView,
  lanes: readonly Lane[],
  day: DayKey,
  laneIds: readonly string[] | undefined,
): BoardColumn[] {
  const byLane = groupBy(tasks, taskLaneFinder(lanes, day));
  const shown = laneIds ? lanes.filter((lane) => laneIds.includes(lane.id)) : lanes;
  const columns = orderColumns(
    shown.map((lane) => ({ id: lane.id, label: lane.name, tasks: byLane.get(lane.id) ?? [] })),
    view,
  );
  const hasUnassigned =
    defaultLaneId(lanes) === unassignedLaneId && shown.some((lane) => laneSlot(lane) === mainSlot);
  if (!hasUnassigned) return columns;
  const unassigned: BoardColumn = {
    id: unassignedLaneId,
    label: unassignedLaneLabel(lanes),
    tasks: byLane.get(unassignedLaneId) ?? [],
    unassigned: true,
  };
  return [unassigned, ...columns];
}

function fixedColumns(
  headings: readonly GroupHeading[],
  tasks: readonly Task[],
  columnOf: (task: Task) => string,
  emptyId?: string,
): BoardColumn[] {
  const byColumn = groupBy(tasks, columnOf);
  return headings.map(({ id, label }) => ({
    id,
    label,
    tasks: byColumn.get(id) ?? [],
    ...(id === emptyId ? { empty: true as const } : {}),
  }));
}

const noValueId = '~none';

/** Columns made as tasks need them; a task with two values stands in both. */
function foundColumns(
  tasks: readonly Task[],
  valuesOf: (task: Task) => readonly string[],
  labelOf: (id: string) => string,
  emptyLabel: string,
): BoardColumn[] {
  const byValue = groupByEach(tasks, (task) => {
    const values = valuesOf(task);
    return values.length > 0 ? values : [noValueId];
  });
  const columns = [...byValue].map(
    ([id, held]): BoardColumn =>
      id === noValueId
        ? { id, label: emptyLabel, tasks: held, empty: true }
        : { id, label: labelOf(id), tasks: held },
  );
  return sortColumnsByLabel(columns);
}

function groupColumns(plan: PlanDocument, tasks: readonly Task[], group: string, day: DayKey): BoardColumn[] {
  switch (group) {
    case 'due':
      return fixedColumns(dueColumns, tasks, (task) => dueColumnOf(task, day), 'none');
    case 'deadline':
      return fixedColumns(deadlineColumns, tasks, (task) => deadlineColumnOf(task, day), 'none');
    case 'time':
      return fixedColumns(timeColumns, tasks, (task) => timeOfDayOf(task.scheduledStart), 'any');
    case 'impact':
      return fixedColumns(impactLevels, tasks, impactOf);
    case 'pillar':
      return foundColumns(
        tasks,
        (task) => pillarsOfTask(plan, task),
        (id) => pillarById(plan, id)?.name ?? 'Unknown',
        'No pillar',
      );
    default:
      return foundColumns(
        tasks,
        (task) => task.tags ?? [],
        (tag) => `#${tag}`,
        'Untagged',
      );
  }
}

/** The beside lane that takes a task away from the groups, if one does. */
function besideLaneFinder(beside: readonly Lane[], day: DayKey): (task: Task) => string | undefined {
  const keeping = new Set(beside.filter(keepsWhatIsPutIn).map((lane) => lane.id));
  const pulling = ruleColumnsOf(beside);
  return (task) => {
    if (task.laneId && keeping.has(task.laneId)) return task.laneId;
    return firstMatchingColumn(pulling, task, day)?.lane.id;
  };
}

function sortForView(tasks: readonly Task[], view: BoardView): Task[] {
  return sortBoardTasks(tasks, view.sort, view.dir, view.pinnedFirst !== false);
}

/**
 * The columns of a board, given all its lanes. With `laneIds`, only those of its own columns are made. Lanes marked
 * to stay beside the groups take their tasks first.
 */
export function groupIntoColumns(
  plan: PlanDocument,
  tasks: readonly Task[],
  view: BoardView,
  lanes: readonly Lane[],
  day: DayKey = todayKey(),
  laneIds?: readonly string[],
): BoardColumn[] {
  const sorted = sortForView(tasks, view);
  if (view.group === 'column') return ownColumns(sorted, view, lanes, day, laneIds);
  const beside = lanes.filter((lane) => laneSlot(lane) === mainSlot && lane.beside && !lane.done);
  const byLane = groupBy(sorted, besideLaneFinder(beside, day));
  return [
    ...orderColumns(groupColumns(plan, byLane.get(undefined) ?? [], view.group, day), view),
    ...beside.map(
      (lane): BoardColumn => ({
        id: lane.id,
        label: lane.name,
        tasks: byLane.get(lane.id) ?? [],
        lane: true,
      }),
    ),
  ];
}

function listSections(plan: PlanDocument, tasks: readonly Task[]): BoardColumn[] {
  return foundColumns(
    tasks,
    (task) => (task.listId ? [task.listId] : []),
    (id) => recordById(plan.lists, id)?.name ?? 'A list that has gone',
    'No list',
  );
}

function pinSections(tasks: readonly Task[]): BoardColumn[] {
  const isPinned = (task: Task): boolean => !!task.starred && task.status === 'open';
  const sections = [
    { id: 'yes', label: 'Priority Pin', tasks: tasks.filter(isPinned) },
    { id: 'no', label: 'Everything else', tasks: tasks.filter((task) => !isPinned(task)) },
  ];
  return sections.filter((section) => section.tasks.length > 0);
}

/** The sections of one column. */
export function splitColumn(
  plan: PlanDocument,
  tasks: readonly Task[],
  split: string,
  view: BoardView,
  day: DayKey = todayKey(),
): BoardColumn[] {
  if (split === 'starred') return pinSections(sortForView(tasks, view));
  if (split === 'list') return listSections(plan, sortForView(tasks, view));
  const { seq: _seq, ...rest } = view;
  return groupIntoColumns(plan, tasks, { ...rest, group: split, columns: 'custom' }, [], day);
}
