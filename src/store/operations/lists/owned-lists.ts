import type { PlanList } from '#plan/document/board-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The hidden list in which a goal or a project keeps its own tasks. */
export function hiddenListOf(
  store: PlanStore,
  owner: 'goalId' | 'projectId',
  id: string,
): PlanList | undefined {
  return store.data.lists.find((list) => list.isDefault && list[owner] === id);
}

/**
 * Deletes lists together with their owner. Their tasks go to the list of the given pillar, or else where new tasks go.
 */
export function deleteOwnedLists(
  store: PlanStore,
  isOwned: (list: PlanList) => boolean,
  pillarId?: string | null,
): void {
  const lists = store.data.lists;
  const gone = new Set(lists.filter(isOwned).map((list) => list.id));
  if (!gone.size) return;
  // The lists are removed first, so that the tasks can't go to one of them.
  const rest = lists.filter((list) => !gone.has(list.id));
  store.data.lists = rest;
  const ofPillar = rest.find(
    (list) =>
      list.isDefault &&
      (list.pillarId ?? null) === pillarId &&
      !list.goalId &&
      !list.projectId &&
      !list.archivedAt &&
      !list.someday,
  );
  const home = ofPillar ?? store.inbox();
  for (const task of store.data.tasks) if (gone.has(task.listId)) store.edit(task).listId = home.id;
}
