import type { BoardKind, DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { groupByEach } from '#foundation/grouping.ts';
import { recordById } from '#foundation/records.ts';
import { derived } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { boardKindOf, calendarOfRoot, rootOfTask } from '#plan/lists/board-reads.ts';
import { type CompletedDisplay, shownWithDoneTest } from '#plan/tasks/completed-display.ts';
import type { PlanStore } from '#store/plan-store.ts';

const boardKey = (kind: BoardKind, id: string) => `${kind}:${id}`;

/** The boards that a task is on: its list, and the goals and projects that it or its list belongs to. */
function boardsHolding(plan: PlanDocument, task: Task): Set<string> {
  const list = recordById(plan.lists, task.listId);
  const root = rootOfTask(plan, task);
  const keys = new Set<string>();
  if (root) keys.add(boardKey(root.kind, root.id));
  if (task.listId) keys.add(boardKey('list', task.listId));
  if (list?.projectId) keys.add(boardKey('project', list.projectId));
  if (list?.goalId) keys.add(boardKey('goal', list.goalId));
  return keys;
}

const tasksByBoard = derived(
  (plan): ReadonlyMap<string, readonly Task[]> =>
    groupByEach(plan.tasks, (task) => boardsHolding(plan, task)),
);

/** Whether a task is on a board: a list holds its own tasks, a goal or project also those of its lists. */
export function taskOnBoard(plan: PlanDocument, task: Task, kind: BoardKind, boardId: string): boolean {
  return boardsHolding(plan, task).has(boardKey(kind, boardId));
}

/** The tasks on a board, whatever their status. */
export function tasksOnBoard(plan: PlanDocument, kind: BoardKind, boardId: string): readonly Task[] {
  return tasksByBoard(plan).get(boardKey(kind, boardId)) ?? [];
}

/** The tasks on a board that are in sight under a display of done tasks. */
export function boardTasksShown(
  { data }: Pick<PlanStore, 'data'>,
  kind: BoardKind,
  boardId: string,
  completed: CompletedDisplay,
  today: DayKey = todayKey(),
): Task[] {
  return tasksOnBoard(data, kind, boardId).filter(shownWithDoneTest(completed, today));
}

/** The calendar that belongs to a board, if it has one. */
export function boardCalendarOf({ data }: Pick<PlanStore, 'data'>, boardId: string): string | undefined {
  return calendarOfRoot(data, boardKindOf(data, boardId), boardId);
}
