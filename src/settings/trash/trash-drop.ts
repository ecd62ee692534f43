import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** How each kind of dragged item is deleted. */
const deletions = {
  task: (store, id) => store.deleteTask(id),
  note: (store, id) => store.deleteNote(id),
  habit: (store, id) => store.deleteHabit(id),
  vision: (store, id) => store.deleteGoal(id),
  pvision: (store, id) => store.deletePillarVision(id),
} satisfies Record<string, (store: PlanStore, id: string) => void>;

type DeletableKind = keyof typeof deletions;

/** Makes an element delete the items that are dropped on it. `after` gets a message for the person. */
export function attachTrashDrop(
  element: HTMLElement,
  store: PlanStore,
  after: (message: string) => void,
): void {
  bindDropTarget<DeletableKind>(element, {
    kind: Object.keys(deletions) as DeletableKind[],
    drop({ kind, id }) {
      deletions[kind](store, id);
      after('Moved to Trash');
    },
  });
}
