import { recordById } from '#foundation/records.ts';
import { changeWithUndo, undoToast } from '#foundation/ui/toasts.ts';
import { goalsToFindTask } from '#plan/goals/goal-queries.ts';
import { goalsOfHabit } from '#plan/links/record-links.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The first goal of a task or habit, and all goals that it serves. A task also serves those of its list. */
function goalsNow({ data }: PlanStore, id: string) {
  const task = recordById(data.tasks, id);
  if (task) return { goalId: task.goalId, all: goalsToFindTask(data, task) };
  const habit = recordById(data.habits, id);
  return habit && { goalId: habit.goalId, all: goalsOfHabit(habit) };
}

/**
 * Runs an action that may move tasks and habits to lists. Such a move can remove one from its goal. If that happens, a
 * toast with Undo says so. Returns whether it was shown.
 */
export function tellLostGoals(
  store: PlanStore,
  ids: readonly string[],
  says: string,
  move: () => void,
): boolean {
  const served = ids.flatMap((id) => {
    const goalId = goalsNow(store, id)?.goalId;
    return goalId ? { id, goalId } : [];
  });
  move();
  const [first, ...others] = served.filter(({ id, goalId }) => {
    const now = goalsNow(store, id);
    return now?.goalId === null && !now.all.includes(goalId);
  });
  const goal = recordById(store.data.goals, first?.goalId);
  if (!goal) return false;
  const count = others.length + 1;
  const lost =
    ids.length === 1
      ? `It no longer serves “${goal.title}”.`
      : `${count} no longer ${count === 1 ? 'serves its goal' : 'serve their goals'}.`;
  undoToast(store, `${says}. ${lost}`);
  return true;
}

/** Moves a task to a list, and shows a toast with Undo, unless it was there already. */
export function moveToListWithUndo(store: PlanStore, taskId: string, listId: string): void {
  const label = `Moved to ${recordById(store.data.lists, listId)?.name ?? 'another list'}`;
  const move = () => store.batch(label, () => store.moveTaskToList(taskId, listId));
  tellLostGoals(store, [taskId], label, () => changeWithUndo(store, label, move));
}
