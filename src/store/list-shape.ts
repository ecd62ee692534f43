import type { BoardRef } from '#foundation/basic-types.ts';
import { mainSlot } from '#plan/boards/lanes.ts';
import { itemBoxShapeOf } from '#plan/pages/item-box-shapes.ts';
import { layoutKeyFor } from '#plan/pages/layout-keys.ts';
import type { PlanStore } from './plan-store.ts';

/** The shapes in which a list shows its tasks. */
export type ListShape = 'list' | 'kanban';

function chosenShape(store: PlanStore, listId: string): ListShape | undefined {
  const config = store.mainBlockView('list', listId);
  const shape = typeof config.shape === 'string' ? itemBoxShapeOf(config).id : undefined;
  return shape === 'list' || shape === 'kanban' ? shape : undefined;
}

/**
 * Whether a list shows its columns side by side or one under the other. Unless the person has chosen, the number of
 * columns decides.
 */
export function listShapeOf(store: PlanStore, listId: string): ListShape {
  const byColumns = () => (store.lanesIn('list', listId, mainSlot).length > 1 ? 'kanban' : 'list');
  return chosenShape(store, listId) ?? byColumns();
}

/** Makes the shape that a list shows its chosen one, so that it stays when a column comes or goes. */
export function keepListShape(store: PlanStore, { kind, id }: BoardRef): void {
  if (kind !== 'list' || chosenShape(store, id)) return;
  // In older plans, a list can show another layout than its default one, which would be shown instead from now on.
  const shown = store.activeLayout(layoutKeyFor(kind, id));
  if (!shown || shown.isDefault) store.setListShape(id, listShapeOf(store, id));
}
