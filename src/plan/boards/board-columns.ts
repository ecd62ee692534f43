import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { groupBy } from '#foundation/grouping.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { sortBoardTasks } from './board-order.ts';
import type { BoardView } from './board-view.ts';
import { groupingOn } from './column-groupings.ts';
import { firstMatchingColumn, ruleColumnsOf } from './column-rules.ts';
import { groupOrderOf, groupTasks, type ItemGroup, orderGroups } from './item-groups.ts';
import { keepsWhatIsPutIn, taskLaneFinder, unassignedLaneLabel } from './lane-placement.ts';
import { defaultLaneId, laneSlot, mainSlot, unassignedLaneId } from './lanes.ts';
import { applySequence } from './saved-order.ts';

/** A column of a board, or a section of a column, with its tasks in order. */
export interface BoardColumn extends Omit<ItemGroup<Task>, 'items'> {
  tasks: readonly Task[];
  /** Holds the tasks that are in no column. */
  unassigned?: true;
  /** One of the board's own columns, shown beside the groups. */
  lane?: true;
}

/** Columns sorted by heading. The one for items without a value comes last. */
export function sortColumnsByLabel<Column extends { label: string; empty?: true }>(
  columns: readonly Column[],
): Column[] {
  return orderGroups(columns, groupOrderOf('label'));
}

/** Columns in the order that a view asks for. */
export function orderColumns(columns: readonly BoardColumn[], view: BoardView): BoardColumn[] {
  const ordered = orderGroups(columns, groupOrderOf(view.columns), view.dir === 'desc');
  if (view.group === 'column' || view.columns !== 'custom') return ordered;
  return applySequence(ordered, view.seq, ({ id }) => id);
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

/** Finds the lane beside the groups that takes a task out of them, if there is one. */
function besideLaneFinder(beside: readonly Lane[], day: DayKey): (task: Task) => string | undefined {
  const keeping = new Set(beside.filter(keepsWhatIsPutIn).map((lane) => lane.id));
  const pulling = ruleColumnsOf(beside);
  return (task) => {
    if (task.laneId && keeping.has(task.laneId)) return task.laneId;
    return firstMatchingColumn(pulling, task, day)?.lane.id;
  };
}

/** The columns of a grouping; by tag if there is no such grouping. A task with two values is in both columns. */
function groupColumns(
  plan: PlanDocument,
  tasks: readonly Task[],
  group: string,
  today: DayKey,
  needed?: readonly string[],
): BoardColumn[] {
  const by = groupingOn('board', group) ? group : 'tag';
  return groupTasks('board', tasks, by, { plan, today }, needed).map(({ items, ...column }) => ({
    ...column,
    ...(by === 'tag' && !column.empty && { label: `#${column.label}` }),
    tasks: items,
  }));
}

const sortForView = (tasks: readonly Task[], { sort, dir, pinnedFirst }: BoardView) =>
  sortBoardTasks(tasks, sort, dir, pinnedFirst !== false);

/**
 * The columns of a board. `lanes` has all its lanes; `laneIds` limits which of its own columns are returned. When the
 * board is grouped by something else, the lanes that stay beside the groups take their tasks first. Groups whose ids
 * are `needed` are there even without a task.
 */
export function groupIntoColumns(
  plan: PlanDocument,
  tasks: readonly Task[],
  view: BoardView,
  lanes: readonly Lane[],
  day: DayKey = todayKey(),
  laneIds?: readonly string[],
  needed?: readonly string[],
): BoardColumn[] {
  const sorted = sortForView(tasks, view);
  if (view.group === 'column') return ownColumns(sorted, view, lanes, day, laneIds);
  const beside = lanes.filter((lane) => laneSlot(lane) === mainSlot && lane.beside && !lane.done);
  const byLane = groupBy(sorted, besideLaneFinder(beside, day));
  return [
    ...orderColumns(groupColumns(plan, byLane.get(undefined) ?? [], view.group, day, needed), view),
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
  const sections = groupColumns(plan, sortForView(tasks, view), split, day);
  return split === 'starred' ? sections.filter((section) => section.tasks.length > 0) : sections;
}
