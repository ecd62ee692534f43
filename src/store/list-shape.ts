import { mainSlot } from '#plan/boards/lanes.ts';
import { itemBoxShapeOf } from '#plan/pages/item-box-shapes.ts';
import type { PlanStore } from './plan-store.ts';

/** The shapes in which a list shows its tasks. */
export type ListShape = 'list' | 'kanban';

/**
 * Whether a list shows its columns side by side or one under the other. Unless the person has chosen, the number of
 * columns decides.
 */
export function listShapeOf(store: PlanStore, listId: string): ListShape {
  const config = store.mainBlockView('list', listId);
  const shape = typeof config.shape === 'string' ? itemBoxShapeOf(config).id : undefined;
  if (shape === 'list' || shape === 'kanban') return shape;
  return store.lanesIn('list', listId, mainSlot).length > 1 ? 'kanban' : 'list';
}
