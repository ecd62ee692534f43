import { recordById } from '#foundation/records.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import { goalsToFindTask } from '#plan/goals/goal-queries.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * Runs an action that may move tasks to lists. Such a move can remove a task from its goal. If that happens, a
 * toast with Undo says so. Returns whether it was shown.
 */
export function tellLostGoals(
  store: PlanStore,
  taskIds: readonly string[],
  says: string,
  move: () => void,
): boolean {
  const taskNow = (id: string) => recordById(store.data.tasks, id);
  const served = taskIds.flatMap((id) => {
    const goalId = taskNow(id)?.goalId;
    return goalId ? { id, goalId } : [];
  });
  move();
  const [first, ...others] = served.filter(({ id, goalId }) => {
    const task = taskNow(id);
    // Its new list may serve the same goal.
    return task?.goalId === null && !goalsToFindTask(store.data, task).includes(goalId);
  });
  const goal = recordById(store.data.goals, first?.goalId);
  if (!goal) return false;
  const count = others.length + 1;
  const lost =
    taskIds.length === 1
      ? `It no longer serves “${goal.title}”.`
      : `${count} no longer ${count === 1 ? 'serves its goal' : 'serve their goals'}.`;
  undoToast(store, `${says}. ${lost}`);
  return true;
}

/** Moves a task to a list, and shows a toast with Undo. */
export function moveToListWithUndo(store: PlanStore, taskId: string, listId: string): void {
  const name = recordById(store.data.lists, listId)?.name;
  const label = `Moved to ${name ?? 'another list'}`;
  const before = store.lastUndo;
  const move = () => store.batch(label, () => store.moveTaskToList(taskId, listId));
  if (tellLostGoals(store, [taskId], label, move)) return;
  // The task may already have been on this list.
  const hasMoved = store.undoLabel === label && store.lastUndo !== before;
  if (name && hasMoved) undoToast(store, label);
}
