import type { BoardKind, DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import type { Task } from '#plan/document/task-types.ts';
import { boardKindOf, calendarOfRoot } from '#plan/lists/board-reads.ts';
import { tasksOnBoard } from '#plan/lists/board-tasks.ts';
import { type CompletedDisplay, shownWithDoneTest } from '#plan/tasks/completed-display.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The tasks of a board, without done tasks that the given display setting hides. */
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
