import { recordById } from '#foundation/records.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Moves a task to a list, as one step that can be taken back from the toast. */
export function moveToListWithUndo(store: PlanStore, taskId: string, listId: string): void {
  const name = recordById(store.data.lists, listId)?.name;
  const label = `Moved to ${name ?? 'another list'}`;
  const before = store.lastUndo;
  store.batch(label, () => store.moveTaskToList(taskId, listId));
  // It may have been there already.
  const hasMoved = store.undoLabel === label && store.lastUndo !== before;
  if (name && hasMoved) undoToast(store, label);
}
