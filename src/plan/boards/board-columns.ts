import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { groupBy } from '#foundation/grouping.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { sortBoardTasks } from './board-order.ts';
import type { BoardView } from './board-view.ts';
import type { PlanToday } from './column-groupings.ts';
import { firstMatchingColumn, ruleColumnsOf } from './column-rules.ts';
import { groupOrderOf, groupTasks, type ItemGroup, orderGroups } from './item-groups.ts';
import { keepsWhatIsPutIn, taskLaneFinder, unassignedLaneLabel } from './lane-placement.ts';
import { defaultLaneId, laneSlot, mainSlot, unassignedLaneId } from './lanes.ts';
import { applySequence } from './saved-order.ts';

/** A column of a board, or a section of a column, with its tasks in order. */
export interface BoardColumn extends ItemGroup<Task> {
  /** Holds the tasks that are in no column. */
  unassigned?: true;
  /** One of the board's own columns, shown beside the groups. */
  lane?: true;
}

function ownColumns(
  at: PlanToday,
  tasks: readonly Task[],
  view: BoardView,
  lanes: readonly Lane[],
  laneIds: readonly string[] | undefined,
): BoardColumn[] {
  const byLane = groupBy(tasks, taskLaneFinder(lanes, at));
  const shown = laneIds ? lanes.filter((lane) => laneIds.includes(lane.id)) : lanes;
  const columns: BoardColumn[] = orderGroups(
    shown.map((lane) => ({ id: lane.id, label: lane.name, items: byLane.get(lane.id) ?? [] })),
    groupOrderOf(view.columns),
    view.dir === 'desc',
  );
  const hasUnassigned =
    defaultLaneId(lanes) === unassignedLaneId && shown.some((lane) => laneSlot(lane) === mainSlot);
  if (!hasUnassigned) return columns;
  const unassigned: BoardColumn = {
    id: unassignedLaneId,
    label: unassignedLaneLabel(lanes),
    items: byLane.get(unassignedLaneId) ?? [],
    unassigned: true,
  };
  return [unassigned, ...columns];
}

/** Finds the lane beside the groups that takes a task out of them, if there is one. */
function besideLaneFinder(beside: readonly Lane[], at: PlanToday): (task: Task) => string | undefined {
  const keeping = new Set(beside.filter(keepsWhatIsPutIn).map((lane) => lane.id));
  const pulling = ruleColumnsOf(beside);
  return (task) => {
    if (task.laneId && keeping.has(task.laneId)) return task.laneId;
    return firstMatchingColumn(pulling, task, at)?.lane.id;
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
  const at = { plan, today: day };
  const sorted = sortBoardTasks(tasks, view, at);
  if (view.group === 'column') return ownColumns(at, sorted, view, lanes, laneIds);
  const beside = lanes.filter((lane) => laneSlot(lane) === mainSlot && lane.beside && !lane.done);
  const byLane = groupBy(sorted, besideLaneFinder(beside, at));
  const groups = groupTasks('board', byLane.get(undefined) ?? [], view.group, at);
  const order = groupOrderOf(view.columns);
  return [
    ...(order
      ? orderGroups(groups, order, view.dir === 'desc')
      : applySequence(groups, view.seq, ({ id }) => id)),
    ...beside.map(
      (lane): BoardColumn => ({
        id: lane.id,
        label: lane.name,
        items: byLane.get(lane.id) ?? [],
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
): ItemGroup<Task>[] {
  const at = { plan, today: day };
  const sections = groupTasks('board', sortBoardTasks(tasks, view, at), split, at);
  return split === 'starred' ? sections.filter((section) => section.items.length > 0) : sections;
}
