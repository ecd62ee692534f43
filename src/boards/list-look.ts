import type { PlanStore } from '#store/plan-store.ts';

/** Whether the columns of a list fit the window ("fit"), or keep their width and scroll. */
export function listWidthOf({ data }: Pick<PlanStore, 'data'>, listId: string): string {
  const width = data.settings.listLook?.[listId]?.width;
  return typeof width === 'string' ? width : 'fit';
}

/** How the page of a list shows its links. */
export type LinkedLook = 'small' | 'large' | 'hidden';

export function linkedLookOf({ data }: Pick<PlanStore, 'data'>, listId: string): LinkedLook {
  const { listLook, linkedFolded } = data.settings;
  const look = listLook?.[listId]?.linked;
  if (look === 'small' || look === 'large' || look === 'hidden') return look;
  return linkedFolded?.includes(listId) ? 'hidden' : 'small';
}
