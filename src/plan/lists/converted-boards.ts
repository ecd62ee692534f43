import type { BoardRef } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { stableId } from '#plan/document/ids.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

/** The id of the list that a board becomes. By this, each of them is found from the other. */
export const listIdFrom = (boardId: string): string => stableId('l', boardId);

/**
 * The board that a goal, list or project has become. Undefined while it is shown itself. If somebody undoes the change,
 * the goal is found again from the list.
 */
export function boardInPlaceOf({ goals, lists }: PlanDocument, { kind, id }: BoardRef): BoardRef | undefined {
  if (kind === 'list') {
    const list = recordById(lists, id);
    const goal = list
      ? list.isDefault && recordById(goals, list.goalId)
      : goals.find((each) => listIdFrom(each.id) === id);
    return goal ? { kind: 'goal', id: goal.id } : undefined;
  }
  if (recordById(goals, id)) return undefined;
  const list = lists.find((each) => !each.isDefault && (each.id === listIdFrom(id) || each.projectId === id));
  return list && { kind: 'list', id: list.id };
}
