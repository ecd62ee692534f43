import type { BoardRef } from '#foundation/basic-types.ts';
import { mainSlot } from '#plan/boards/lanes.ts';
import { itemBoxShapeOf } from '#plan/pages/item-box-shapes.ts';
import { layoutKeyFor } from '#plan/pages/layout-keys.ts';
import type { PlanStore } from './plan-store.ts';

/** The shapes in which a list shows its tasks. */
export type ListShape = 'list' | 'kanban';

/** The shape that somebody picked for a list, or else the one that it kept. */
function storedShape(store: PlanStore, listId: string): ListShape | undefined {
  const config = store.mainBlockView('list', listId);
  const shapes = [config.shape, config.keptShape].flatMap((shape) =>
    typeof shape === 'string' ? itemBoxShapeOf({ ...config, shape }).id : [],
  );
  return shapes.find((shape) => shape === 'list' || shape === 'kanban');
}

/**
 * Whether a list shows its columns side by side or one under the other. Unless the person has chosen, the number of
 * columns decides.
 */
export function listShapeOf(store: PlanStore, listId: string): ListShape {
  const byColumns = () => (store.lanesIn('list', listId, mainSlot).length > 1 ? 'kanban' : 'list');
  return storedShape(store, listId) ?? byColumns();
}

/**
 * Lets a list keep the shape that it shows when a column comes or goes. That is stored apart from a shape that somebody
 * picks, which wins even if it was picked on another device meanwhile.
 */
export function keepListShape(store: PlanStore, { kind, id }: BoardRef): void {
  if (kind !== 'list' || storedShape(store, id)) return;
  // In older plans, a list can show another layout than its default one, which would be shown instead from now on.
  const shown = store.activeLayout(layoutKeyFor(kind, id));
  if (!shown || shown.isDefault) store.setMainBlockView(kind, id, { keptShape: listShapeOf(store, id) });
}
