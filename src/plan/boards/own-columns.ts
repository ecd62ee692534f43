import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { keepsWhatIsPutIn } from './lane-placement.ts';
import { defaultLaneId } from './lanes.ts';

/** What a person is told who drops a task that keeps its column on a column of another board. */
export const keepsColumnText = 'It has a column on its own list, and stays there.';

/**
 * Whether a task keeps its column when it is put into a lane. A task that serves a goal is on two boards, but in one column
 * only. If that is one of several on its own list, it stays there, whatever is done with it on the page of the goal. A done
 * column shows done tasks without having them.
 */
export function keepsColumn(
  { lists, goals }: Pick<PlanDocument, 'lists' | 'goals'>,
  { listId, goalId, laneId, doneFromLaneId }: Task,
  into: string | null,
): boolean {
  const lanes = recordById(lists, listId)?.lanes ?? [];
  const lane = recordById(lanes, into);
  if (lane || !into) return lane?.done === true;
  if (recordById(recordById(goals, goalId)?.lanes, into)?.done) return true;
  const own = recordById(lanes, laneId) ?? recordById(lanes, doneFromLaneId);
  return own !== undefined && keepsWhatIsPutIn(own) && own.id !== defaultLaneId(lanes);
}
