import { recordById } from '#foundation/records.ts';
import type { BoardFields } from '#plan/document/board-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { ViewPlacement } from '#plan/document/settings-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { listsOfNote } from '#plan/links/record-links.ts';
import { rootOfTask } from './board-reads.ts';
import { type SpaceThing, taskInSpace } from './spaces.ts';

/** The pages that gather items from everywhere. A view of the person's own is the place "view:<id>". */
export const viewPlaces = ['today', 'week', 'calendar', 'tasks', 'notes', 'cleanup', 'belt'] as const;

const placePages = new Set(['today', 'week', 'calendar', 'tasks', 'notes']);

/** The place that a page stands for, or undefined if the page does not gather items. */
export function placeOfPage(page: string, viewId?: string | null): string | undefined {
  if (page === 'views' && viewId) return `view:${viewId}`;
  return placePages.has(page) ? page : undefined;
}

function storedPlacement(entry: ViewPlacement | undefined): ViewPlacement {
  if (entry?.mode !== 'pick' && entry?.mode !== 'out') return { mode: 'all', ids: [] };
  return { mode: entry.mode, ids: entry.ids ?? [] };
}

/** Which lists, goals and projects feed a place. */
export function listPlacement(plan: PlanDocument, place: string): ViewPlacement {
  return storedPlacement(plan.settings.placeLists?.[place]);
}

/** Which notebooks feed a place. */
export function notebookPlacement(plan: PlanDocument, place: string): ViewPlacement {
  return storedPlacement(plan.settings.placeNotebooks?.[place]);
}

/**
 * Whether a task or habit is archived with its list, or with its goal if it is on no other list than the Inbox. While
 * it is open, it is only shown on the pages of its list and goal, in searches, and where archived items are asked for,
 * and it doesn't remind.
 */
export function isArchivedItem(
  plan: PlanDocument,
  { goalId, listId }: Pick<Habit, 'goalId' | 'listId'>,
  list = recordById(plan.lists, listId),
): boolean {
  if (list?.archivedAt) return true;
  // The hidden list of a goal belongs to it, and the items in the Inbox belong to whatever they serve.
  const goal = !list || list.isInbox ? goalId : list.isDefault && list.goalId;
  return Boolean(goal && recordById(plan.goals, goal)?.archivedAt);
}

/** Whether a list is shown on its own page only. */
export function isListSecluded(plan: PlanDocument, listId: string | null | undefined): boolean {
  return recordById(plan.lists, listId)?.secluded === true;
}

/** The lists that are shown on their own page only. */
export function secludedListIds(plan: PlanDocument): Set<string> {
  return new Set((plan.lists ?? []).filter((list) => list.secluded).map((list) => list.id));
}

/** The lists that belong to a goal or project itself, and are never left out where it is shown. */
export function ownListIds({ lists }: PlanDocument, ownerId: string): Set<string> {
  return new Set(
    lists.flatMap(({ id, goalId, projectId }) => ([goalId, projectId].includes(ownerId) ? id : [])),
  );
}

const noLists: ReadonlySet<string> = new Set();

/**
 * Whether a task, habit or note is on a secluded list, so that it is shown on the page of the list only, and where one
 * of its lists is asked for by name. A note that is attached to a task is where the task is.
 */
export function isSecludedItem(
  plan: PlanDocument,
  { task, habit, note }: SpaceThing,
  named: ReadonlySet<string> = noLists,
): boolean {
  const filed = note?.attachedToType === 'task' ? recordById(plan.tasks, note.attachedToId) : (task ?? habit);
  const lists = [filed?.listId, ...(note ? listsOfNote(note) : [])];
  return lists.some((id) => isListSecluded(plan, id)) && !lists.some((id) => id && named.has(id));
}

/** The notebooks that are shown on their own page only. */
export function secludedNotebookIds(plan: PlanDocument): Set<string> {
  return new Set(
    (plan.notepads ?? []).filter((notebook) => notebook.secluded).map((notebook) => notebook.id),
  );
}

/**
 * Whether a placement keeps a record out. With the mode "pick", `pickable` records are kept out unless they are picked.
 */
function keepsOut({ mode, ids }: ViewPlacement, id: string, pickable: boolean): boolean {
  return mode === 'out' ? ids.includes(id) : mode === 'pick' && pickable && !ids.includes(id);
}

/** Whether a list or notebook is kept out of a place. */
export function isHiddenInPlace(plan: PlanDocument, id: string | null | undefined, place: string): boolean {
  if (!id) return false;
  const list = recordById(plan.lists, id);
  if (list?.secluded || keepsOut(listPlacement(plan, place), id, list !== undefined)) return true;
  const notebook = list ? undefined : recordById(plan.notepads, id);
  if (!notebook) return false;
  return notebook.secluded === true || keepsOut(notebookPlacement(plan, place), id, true);
}

/** Whether a task is kept out of a place: by the current space, by its list, or by the board it belongs to. */
export function isTaskHiddenInView(
  plan: PlanDocument,
  task: Pick<Task, 'goalId' | 'listId'>,
  place: string,
): boolean {
  if (!taskInSpace(plan, task) || isHiddenInPlace(plan, task.listId, place)) return true;
  const root = rootOfTask(plan, task);
  return (
    root !== undefined && root.id !== task.listId && keepsOut(listPlacement(plan, place), root.id, false)
  );
}

/** Every list and notebook that is kept out of a place. */
export function hiddenIdsInPlace(plan: PlanDocument, place: string): Set<string> {
  const hidden = new Set([...secludedListIds(plan), ...secludedNotebookIds(plan)]);
  const leaveOut = ({ mode, ids }: ViewPlacement, records: readonly { id: string }[] = []) => {
    const picked = new Set(ids);
    const left = mode === 'pick' ? records.map(({ id }) => id).filter((id) => !picked.has(id)) : ids;
    for (const id of left) hidden.add(id);
  };
  leaveOut(listPlacement(plan, place), plan.lists);
  leaveOut(notebookPlacement(plan, place), plan.notepads);
  return hidden;
}

/** Older fields in which a record itself says where it is hidden. The settings hold that now. */
type OlderPlaces = Pick<BoardFields, 'hideIn' | 'excludeFromViews'>;

/** The places from which a record was kept out by its older fields. */
export function legacyHiddenPlaces(record: OlderPlaces): string[] {
  return record.hideIn ?? (record.excludeFromViews ? ['today', 'week', 'tasks', 'notes'] : []);
}

/** A record's older hidden places after hiding it in one more place, or showing it there again. */
export function placesAfterToggle(record: OlderPlaces, place: string, show: boolean): string[] {
  const hidden = new Set(legacyHiddenPlaces(record));
  if (show) hidden.delete(place);
  else hidden.add(place);
  return viewPlaces.filter((known) => hidden.has(known));
}

/** Moves the older fields that hide records into the settings, once for each plan. */
export function movePlacementSettings(plan: PlanDocument): void {
  const { settings } = plan;
  if (settings.placeListsMoved) return;
  const move = (
    stored: Record<string, ViewPlacement> | undefined,
    records: readonly (OlderPlaces & { id: string })[],
  ) => {
    const placements = { ...stored };
    for (const record of records) {
      for (const place of legacyHiddenPlaces(record)) {
        const { mode, ids = [] } = placements[place] ?? { mode: 'out' };
        if (mode === 'out' && !ids.includes(record.id))
          placements[place] = { mode, ids: [...ids, record.id] };
      }
      delete record.hideIn;
      delete record.excludeFromViews;
    }
    return placements;
  };
  settings.placeLists = move(settings.placeLists, [...plan.lists, ...plan.projects, ...plan.goals]);
  settings.placeNotebooks = move(settings.placeNotebooks, plan.notepads);
  settings.placeListsMoved = true;
}
