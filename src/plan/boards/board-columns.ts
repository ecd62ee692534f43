import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { groupBy, groupByEach } from '#foundation/grouping.ts';
import { compareNames } from '#foundation/ordering.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { taskItem } from '#plan/feeds/feed-item.ts';
import { taskAsOf } from '#plan/tasks/task-series.ts';
import { sortBoardTasks } from './board-order.ts';
import type { BoardView } from './board-view.ts';
import { columnNamer, type Grouping, groupingById, groupings } from './column-groupings.ts';
import { firstMatchingColumn, ruleColumnsOf } from './column-rules.ts';
import { keepsWhatIsPutIn, taskLaneFinder, unassignedLaneLabel } from './lane-placement.ts';
import { defaultLaneId, laneSlot, mainSlot, unassignedLaneId } from './lanes.ts';
import { applySequence } from './saved-order.ts';

/** A column of a board, or a section of a column, with its tasks in order. */
export interface BoardColumn {
  id: string;
  label: string;
  tasks: Task[];
  /** Holds the tasks without a value for the grouping, and always comes last. */
  empty?: true;
  /** Holds the tasks that are in no column. */
  unassigned?: true;
  /** One of the board's own columns, shown beside the groups. */
  lane?: true;
}

function emptyLast(a: { empty?: true }, b: { empty?: true }): number {
  return Number(!!a.empty) - Number(!!b.empty);
}

/** Columns sorted by heading. The one for items without a value comes last. */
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
  plan: PlanDocument,
  tasks: readonly Task[],
  view: BoardView,
  lanes: readonly Lane[],
  day: DayKey,
  laneIds: readonly string[] | undefined,
): BoardColumn[] {
  const laneOf = taskLaneFinder(lanes, day);
  const byLane = groupBy(tasks, (task) => laneOf(taskAsOf(plan, task)));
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

const noValueId = '~none';

/** The columns of a grouping. A task with two values is in both columns. */
function groupColumns(
  plan: PlanDocument,
  tasks: readonly Task[],
  group: string,
  today: DayKey,
): BoardColumn[] {
  const grouping: Grouping = groupingById(group) ?? groupings.tag;
  const byValue = groupByEach(tasks, (task) => {
    // A Priority Pin no longer counts once the task is done.
    if (group === 'starred' && task.status !== 'open') return ['no'];
    const values = grouping.valuesOf(taskItem(task), { plan, today });
    return values.length > 0 ? values : [noValueId];
  });
  const withoutValue = byValue.get(noValueId);
  const noValue: BoardColumn[] = withoutValue
    ? [{ id: noValueId, label: grouping.none ?? '', tasks: withoutValue, empty: true }]
    : [];
  if (grouping.columns) {
    const columns = grouping.columns(plan).map(({ id, label, empty }) => ({
      id,
      label,
      tasks: byValue.get(id) ?? [],
      ...(empty && { empty }),
    }));
    return [...columns, ...noValue];
  }
  const nameOf = columnNamer(grouping, plan);
  const gone = group === 'pillar' ? 'Unknown' : (grouping.gone ?? '');
  byValue.delete(noValueId);
  const columns = [...byValue].map(
    ([id, held]): BoardColumn => ({ id, label: nameOf(id) ?? gone, tasks: held }),
  );
  return [...sortColumnsByLabel(columns), ...noValue];
}

/** Finds the lane beside the groups that takes a task out of them, if there is one. */
function besideLaneFinder(beside: readonly Lane[], day: DayKey): (task: Task) => string | undefined {
  const keeping = new Set(beside.filter(keepsWhatIsPutIn).map((lane) => lane.id));
  const pulling = ruleColumnsOf(beside);
  return (task) => {
    if (task.laneId && keeping.has(task.laneId)) return task.laneId;
    return firstMatchingColumn(pulling, task, day)?.lane.id;
  };
}

/**
 * The columns of a board. `lanes` has all its lanes; `laneIds` limits which of its own columns are returned. When the
 * board is grouped by something else, the lanes that stay beside the groups take their tasks first.
 */
export function groupIntoColumns(
  plan: PlanDocument,
  tasks: readonly Task[],
  view: BoardView,
  lanes: readonly Lane[],
  day: DayKey = todayKey(),
  laneIds?: readonly string[],
): BoardColumn[] {
  const sorted = sortBoardTasks(tasks, view, { plan, today: day });
  if (view.group === 'column') return ownColumns(plan, sorted, view, lanes, day, laneIds);
  const beside = lanes.filter((lane) => laneSlot(lane) === mainSlot && lane.beside && !lane.done);
  const laneOf = besideLaneFinder(beside, day);
  const byLane = groupBy(sorted, (task) => laneOf(taskAsOf(plan, task)));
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

/** The sections of one column. Sections by Priority Pin are left out when they are empty. */
export function splitColumn(
  plan: PlanDocument,
  tasks: readonly Task[],
  split: string,
  view: BoardView,
  day: DayKey = todayKey(),
): BoardColumn[] {
  const { seq: _seq, ...rest } = view;
  const sections = groupIntoColumns(plan, tasks, { ...rest, group: split, columns: 'custom' }, [], day);
  return split === 'starred' ? sections.filter((section) => section.tasks.length > 0) : sections;
}
