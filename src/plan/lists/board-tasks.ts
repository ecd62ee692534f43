import type { BoardKind } from '#foundation/basic-types.ts';
import { derived } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';

/** Makes the test for tasks on a board: a list holds its own tasks, a goal or project also those of its lists. */
function onBoardTest(plan: PlanDocument, kind: BoardKind, boardId: string): (task: Task) => boolean {
  if (kind === 'list') return ({ listId }) => listId === boardId;
  const lists = new Set(
    plan.lists.flatMap((list) =>
      (kind === 'goal' ? list.goalId : list.projectId) === boardId ? list.id : [],
    ),
  );
  return ({ goalId, listId }) => lists.has(listId) || (kind === 'goal' && goalId === boardId);
}

/** Whether a task is on a board. */
export function taskOnBoard(plan: PlanDocument, task: Task, kind: BoardKind, boardId: string): boolean {
  return onBoardTest(plan, kind, boardId)(task);
}

/** The tasks on a board, whatever their status. */
export const tasksOnBoard = derived((plan, kind: BoardKind, boardId: string): readonly Task[] =>
  plan.tasks.filter(onBoardTest(plan, kind, boardId)),
);
