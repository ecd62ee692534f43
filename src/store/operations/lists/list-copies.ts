import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { planForAi } from '#plan/assistant/plan-for-ai.ts';
import { lanesOf } from '#plan/boards/lanes.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import { copyName } from '#plan/document/names.ts';
import { googleTaskFields } from '#plan/document/plan-constants.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

// These fields belong to the day, the past or the Google task of the original.
const ownFields = [
  'repeat',
  'seriesId',
  'seriesDone',
  'spawnedFrom',
  'history',
  'moves',
  'eventId',
  'eventOwnTime',
  'remindAt',
  'remindRule',
  'remindOffset',
  'followUpAt',
  'deadline',
  'deadlineTime',
  ...googleTaskFields,
  'dayStart',
  'movedDay',
  'fieldAt',
  'sharedSeen',
  'sharedTexts',
] as const;

/** A copy of an open task for a copy of its list; `copiedLanes` maps each lane to its copy. */
function copyTask(
  store: PlanStore,
  task: Task,
  listId: string,
  copiedLanes: ReadonlyMap<string | null | undefined, string>,
): Task {
  const copy: Task = {
    ...structuredClone(task),
    id: store.id('t'),
    listId,
    createdAt: todayKey(),
    scheduledFor: null,
    scheduledStart: null,
    shortlisted: false,
    doneAt: null,
    releasedAt: null,
    releasedReason: null,
    laneId: copiedLanes.get(task.laneId) ?? null,
  };
  if (task.bandId) copy.bandId = copiedLanes.get(task.bandId) ?? null;
  if (copy.steps) copy.steps = copy.steps.map((step) => ({ ...step, id: store.id('st'), done: false }));
  if (copy.waiting) copy.waiting = { ...copy.waiting, since: todayKey(), nudgeOn: null };
  for (const field of ownFields) delete copy[field];
  return copy;
}

/** Makes a copied list appear in the same places as the original. */
function placeLike(store: PlanStore, listId: string, copyId: string): void {
  for (const placement of Object.values(store.data.settings.placeLists ?? {})) {
    if (placement.ids.includes(listId)) placement.ids.push(copyId);
  }
}

/** Keeps a copied list, with what is copied onto it, from whoever doesn't get the original. */
function keepApartLike(store: PlanStore, list: PlanList, copy: PlanList): void {
  if (list.secluded) copy.secluded = true;
  const known = planForAi(store.data, () => true).lists;
  if (recordById(known, list.id) || !recordById(known, copy.id)) return;
  const { privateRefs = [] } = store.data.settings.coach ?? {};
  store.updateCoach({ privateRefs: [...privateRefs, { kind: 'list', id: copy.id }] });
}

/** Copying lists. */
export const listCopyOperations = {
  /** Copies a list with its columns and, if asked, its open tasks; returns the id of the copy. */
  duplicateList(
    this: PlanStore,
    id: string,
    { tasks: withTasks = false }: { tasks?: boolean } = {},
  ): string | undefined {
    const list = recordById(this.data.lists, id);
    if (!list) return undefined;
    return this.batch('Duplicated the list', () => {
      const { pillarId, goalId, projectId, folderId, glyph, hue } = list;
      const name = copyName(
        list.name,
        this.data.lists.map((each) => each.name),
      );
      const copy = this.addList(name, { pillarId, goalId, projectId, folderId, glyph, hue });
      // The copy lies beside the original, also while the person looks at another space or at all of them.
      if (list.spaceId) copy.spaceId = list.spaceId;
      else delete copy.spaceId;
      placeLike(this, id, copy.id);
      keepApartLike(this, list, copy);
      const { shape } = this.mainBlockView('list', id);
      if (typeof shape === 'string') this.setListShape(copy.id, shape);

      const copiedLanes = new Map<string | null | undefined, string>();
      copy.lanes = lanesOf(list).map((lane) => {
        const laneId = this.id('ln');
        copiedLanes.set(lane.id, laneId);
        return { ...structuredClone(lane), id: laneId };
      });
      if (withTasks) {
        const open = this.data.tasks.filter((task) => task.listId === id && task.status === 'open');
        this.data.tasks.push(...open.map((task) => copyTask(this, task, copy.id, copiedLanes)));
      }
      return copy.id;
    });
  },
};
