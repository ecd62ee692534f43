import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import { registerFramePieces } from '#shell/frame-pieces.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What can be thrown away by hand, by the kinds of things that are dragged. */
const deletions = {
  task: (store, id) => store.deleteTask(id),
  note: (store, id) => store.deleteNote(id),
  habit: (store, id) => store.deleteHabit(id),
  vision: (store, id) => store.deleteGoal(id),
  pvision: (store, id) => store.deletePillarVision(id),
} satisfies Record<string, (store: PlanStore, id: string) => void>;

type DeletableKind = keyof typeof deletions;

/** Lets what is dropped on an element go to the trash; `after` is given what to tell the person. */
function attachTrashDrop(element: HTMLElement, store: PlanStore, after: (message: string) => void): void {
  bindDropTarget<DeletableKind>(element, {
    kind: Object.keys(deletions) as DeletableKind[],
    drop({ kind, id }) {
      deletions[kind](store, id);
      after('Moved to Trash');
    },
  });
}

registerFramePieces({ attachTrashDrop });
