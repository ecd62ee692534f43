import { recordById } from '#foundation/records.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { keepsWhatIsPutIn } from './lane-placement.ts';
import { defaultLaneId } from './lanes.ts';

/** What a person is told who drops a task that keeps its column on a column of another board. */
export const keepsColumnText = 'It has a column on its own list, and stays there.';

/**
 * The column that a task keeps, whatever is done with it on the page of its goal. A task that serves a goal is on two
 * boards, but in one column only. If that is one of several on its own list, it stays there.
 */
export function keptColumn(
  { lists }: Pick<PlanDocument, 'lists'>,
  { listId, laneId, doneFromLaneId }: Task,
): Lane | undefined {
  const lanes = recordById(lists, listId)?.lanes ?? [];
  // Earlier versions put done tasks into the done column.
  const lane = recordById(lanes, doneFromLaneId) ?? recordById(lanes, laneId);
  return lane && keepsWhatIsPutIn(lane) && lane.id !== defaultLaneId(lanes) ? lane : undefined;
}

/** Whether a task stays in its column when it is put into a lane. A done column shows done tasks, but has none. */
export function keepsColumn(
  plan: Pick<PlanDocument, 'lists' | 'goals'>,
  task: Task,
  into: string | null,
): boolean {
  const lane = recordById(recordById(plan.lists, task.listId)?.lanes, into);
  if (lane) return lane.done === true;
  const isDoneLane = recordById(recordById(plan.goals, task.goalId)?.lanes, into)?.done === true;
  return isDoneLane || keptColumn(plan, task) !== undefined;
}
