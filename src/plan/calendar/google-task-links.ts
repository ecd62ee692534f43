import type { BoardKind } from '#foundation/basic-types.ts';
import { groupBy } from '#foundation/grouping.ts';
import { recordById } from '#foundation/records.ts';
import type { GtaskBoardLink } from '#plan/document/board-types.ts';
import { derived } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { goalOfTask, resolveTaskPillar } from '#plan/goals/pillars.ts';
import { boardRecord, rootOfTask } from '#plan/lists/board-reads.ts';

/**
 * What can be linked to a Google Tasks list. Today only lists can be; links of the others may come with an old plan.
 */
export interface GoogleBoard {
  kind: BoardKind | 'pillar';
  id: string;
}

/** The record that carries the link of a board or pillar to its Google list. */
export function googleBoardRecord(
  plan: PlanDocument,
  { kind, id }: GoogleBoard,
): (GtaskBoardLink & { id: string }) | undefined {
  return kind === 'pillar' ? recordById(plan.pillars, id) : boardRecord(plan, { kind, id });
}

/** The board whose Google list a task belongs to: that of its list, else of its goal, else of its pillar. */
export function googleBoardOf(plan: PlanDocument, task: Task): GoogleBoard | null {
  const goalId = goalOfTask(plan, task);
  const pillarId = resolveTaskPillar(plan, task);
  const candidates: (GoogleBoard | false | undefined)[] = [
    rootOfTask(plan, { listId: task.listId }),
    goalId !== null && { kind: 'goal', id: goalId },
    pillarId !== null && { kind: 'pillar', id: pillarId },
  ];
  for (const board of candidates) if (board && googleBoardRecord(plan, board)?.gtaskListId) return board;
  return null;
}

/** The key of a board among those linked to Google. */
export const googleBoardKey = ({ kind, id }: GoogleBoard): string => `${kind}:${id}`;

/** The tasks of each board that is linked to Google. */
export const tasksByGoogleBoard = derived((plan): ReadonlyMap<string, Task[]> => {
  const linked = [...plan.lists, ...plan.goals, ...plan.projects, ...plan.pillars];
  if (!linked.some((record) => record.gtaskListId)) return new Map();
  return groupBy(plan.tasks, (task) => {
    const board = googleBoardOf(plan, task);
    return board ? googleBoardKey(board) : '';
  });
});

/** The tasks that have a Google task, by its id. After a merge, several tasks can have the same one. */
export const tasksByGoogleId = derived(
  (plan): ReadonlyMap<string, Task[]> =>
    groupBy(
      plan.tasks.filter((task) => task.gtaskId),
      (task) => task.gtaskId ?? '',
    ),
);
