import { recordById } from '#foundation/records.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import { assignChanges } from '#plan/document/record-fields.ts';
import { pillarsOfTask } from '#plan/goals/pillars.ts';
import { listsOfNote, pillarFields, pillarIdsOf } from '#plan/links/record-links.ts';
import { notesOfSecludedList } from '#plan/lists/notes-of-secluded-lists.ts';
import type { PlanStore } from '#store/plan-store.ts';

const listGone = 'That list no longer exists.';

/**
 * Removes a list from the plan, with what is left on it. What a secluded list has kept out of sight goes with it,
 * unless it has another place.
 */
function removeList(store: PlanStore, list: PlanList): void {
  store.deletion('Deleted the list');
  const plan = store.data;
  const hidden = new Set(notesOfSecludedList(plan, list).onlyThere);
  plan.notes = plan.notes.filter((note) => !hidden.has(note));
  if (list.secluded) {
    for (const { id, listId } of plan.habits) if (listId === list.id) store.deleteHabit(id);
  }
  plan.tasks = plan.tasks.filter((task) => task.listId !== list.id);
  const now = new Date().toISOString();
  const free = { attachedToType: null, attachedToId: null, laneId: undefined, updatedAt: now };
  for (const note of store.notesFor('list', list.id)) assignChanges(store.edit(note), free);
  for (const habit of plan.habits) if (habit.listId === list.id) store.edit(habit).listId = null;
  plan.lists = store.data.lists.filter(({ id }) => id !== list.id);
  store.pruneShortcuts();
}

/**
 * Moves everything on a list to another one, of a secluded list also its notes. Nobody has asked for more than that, so
 * tasks keep their goal. Where the other list has no pillar, they also keep theirs, or that of the list they leave.
 */
function emptyInto(store: PlanStore, list: PlanList, target: PlanList): void {
  const ownPillars = pillarIdsOf(target);
  const tasks = store.data.tasks.filter(({ listId }) => listId === list.id);
  for (const task of tasks) {
    const { goalId } = task;
    const pillarIds = pillarsOfTask(store.data, task);
    store.moveTaskToList(task.id, target.id);
    if (target.goalId) continue;
    store.updateTask(task.id, { goalId, ...(ownPillars.length === 0 && pillarFields(pillarIds)) });
  }
  store.keepMovedApart(tasks.map(({ id }) => id));
  for (const habit of store.data.habits) {
    if (habit.listId === list.id) store.moveHabitToBoard(habit.id, 'list', target.id);
  }
  if (!list.secluded) return;
  for (const note of store.data.notes) {
    if (!listsOfNote(note).includes(list.id)) continue;
    store.setLink('note', note.id, { kind: 'list', id: target.id }, true);
    store.setLink('note', note.id, { kind: 'list', id: list.id }, false);
    if (note.attachedToId === list.id) store.updateNote(note.id, { laneId: undefined });
  }
}

/** Makes another list the Inbox. It also takes over quick capture, unless a third list has that role. */
function handInboxOver(store: PlanStore, inbox: PlanList, heir: PlanList): void {
  if (inbox.isCapture || !store.data.lists.some((list) => list.isCapture)) heir.isCapture = true;
  heir.isInbox = true;
  // New tasks go there now, so it can't stay in Someday.
  delete heir.someday;
  inbox.isInbox = false;
  inbox.isDefault = false;
  delete inbox.isCapture;
}

/** Deleting lists. */
export const listRemovalOperations = {
  /**
   * Deletes a list. Its tasks and habits move to the target list; without a target, the tasks are deleted with it. The
   * Inbox can only be deleted when another list takes its place: the one named for that, or else the target.
   *
   * Returns why the list can't be deleted, or nothing when it was deleted.
   */
  deleteList(
    this: PlanStore,
    id: string,
    targetId?: string | null,
    newInboxId?: string | null,
  ): string | undefined {
    const list = recordById(this.data.lists, id);
    const target = recordById(this.data.lists, targetId);
    // If the target no longer exists, the tasks that were to move there must not be deleted.
    if (!list || (targetId && (!target || target === list))) return listGone;

    if (list.isInbox) {
      const heir = recordById(this.data.lists, newInboxId || targetId);
      if (!heir || heir === list || heir.isDefault || heir.archivedAt) {
        return `Pick the list that takes ${list.name}’s place first: new tasks need somewhere to go.`;
      }
      return this.batch('Deleted the list and made another one the default', () => {
        handInboxOver(this, this.edit(list), this.edit(heir));
        return this.deleteList(id, targetId);
      });
    }
    if (list.isDefault) return 'That list belongs to its pillar, goal or project and goes with it.';

    if (!target) {
      removeList(this, list);
      return undefined;
    }
    this.batch('Moved its tasks and habits and deleted the list', () => {
      emptyInto(this, list, target);
      removeList(this, list);
    });
    return undefined;
  },
};
