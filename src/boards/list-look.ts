import { mainSlot } from '#plan/boards/lanes.ts';
import { itemBoxShapeOf } from '#plan/pages/item-box-shapes.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The shapes in which a list shows its tasks. */
export type ListShape = 'list' | 'kanban';

/** Whether a list shows its columns side by side or one under the other; without a choice its columns decide. */
export function listShapeOf(store: PlanStore, listId: string): ListShape {
  const config = store.mainBlockView('list', listId);
  const shape = typeof config.shape === 'string' ? itemBoxShapeOf(config).id : undefined;
  if (shape === 'list' || shape === 'kanban') return shape;
  return store.lanesIn('list', listId, mainSlot).length > 1 ? 'kanban' : 'list';
}

/** Whether the columns of a list fit the window, or keep their width and scroll. */
export function listWidthOf({ data }: Pick<PlanStore, 'data'>, listId: string): string {
  const width = data.settings.listLook?.[listId]?.width;
  return typeof width === 'string' ? width : 'fit';
}

/** How the page of a list shows what the list is linked to. */
export type LinkedLook = 'small' | 'large' | 'hidden';

export function linkedLookOf({ data }: Pick<PlanStore, 'data'>, listId: string): LinkedLook {
  const { listLook, linkedFolded } = data.settings;
  const look = listLook?.[listId]?.linked;
  if (look === 'small' || look === 'large' || look === 'hidden') return look;
  return linkedFolded?.includes(listId) ? 'hidden' : 'small';
}
