import type { IsoTime } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import {
  forgetGoogleTask,
  goneInGoogle,
  leaveGoogleTask,
  sentRemovals,
} from '#plan/calendar/google-removals.ts';
import { relinkedBase, tasksMadeFor, tasksOfGoogleTask } from '#plan/calendar/google-task-ids.ts';
import {
  type GoogleBoard,
  googleBoardKey,
  googleBoardOf,
  googleBoardRecord,
  tasksByGoogleBoard,
  tasksByGoogleId,
} from '#plan/calendar/google-task-links.ts';
import { type GoogleTask, gtaskFieldsOfTask } from '#plan/calendar/google-tasks-fields.ts';
import {
  changesTask,
  type GtaskAdoption,
  type GtaskLocalChange,
  type GtaskPlan,
} from '#plan/calendar/google-tasks-sync.ts';
import { deletedInGoogle } from '#plan/changes/trash.ts';
import type { Task } from '#plan/document/task-types.ts';
import { mergeWritten } from '#plan/sync/merge-texts.ts';
import { startWhenMoved } from '#plan/tasks/task-series.ts';
import type { PlanStore } from '#store/plan-store.ts';

type GoogleBoardKind = GoogleBoard['kind'];

/** Which boards and tasks are mirrored in Google Tasks. */
export const googleTaskReads = {
  /** The Google list that a board or pillar is linked to. */
  gtaskList(this: PlanStore, kind: GoogleBoardKind, id: string): string | null {
    return googleBoardRecord(this.data, { kind, id })?.gtaskListId ?? null;
  },

  /** When a board was last in step with its Google list. */
  gtaskSyncedAt(this: PlanStore, kind: GoogleBoardKind, id: string): IsoTime | null {
    return googleBoardRecord(this.data, { kind, id })?.gtaskSyncedAt ?? null;
  },

  linkedGtaskBoards(
    this: PlanStore,
  ): { kind: 'list'; id: string; listId: string; syncedAt: IsoTime | null }[] {
    return this.data.lists.flatMap(({ id, gtaskListId, gtaskSyncedAt }) =>
      gtaskListId ? [{ kind: 'list', id, listId: gtaskListId, syncedAt: gtaskSyncedAt ?? null }] : [],
    );
  },

  /** The tasks that a board shares with its Google list. */
  tasksForGoogle(this: PlanStore, kind: GoogleBoardKind, id: string): Task[] {
    return [...(tasksByGoogleBoard(this.data).get(googleBoardKey({ kind, id })) ?? [])];
  },

  /** The board whose Google list a task belongs to. */
  gtaskOwnerOf(this: PlanStore, task: Task): GoogleBoard | null {
    return googleBoardOf(this.data, task);
  },

  /** The Google list that a task belongs to. */
  gtaskListOf(this: PlanStore, task: Task): string | null {
    const owner = this.gtaskOwnerOf(task);
    return owner && this.gtaskList(owner.kind, owner.id);
  },
};

/** Which boards and tasks are mirrored in Google Tasks. */
export const googleTaskOperations = {
  /**
   * Links a board to a Google list, or unlinks it. At the first sync, its tasks find their Google tasks there again, or
   * are created anew.
   */
  setGtaskList(this: PlanStore, kind: GoogleBoardKind, id: string, listId: string | null): void {
    const found = googleBoardRecord(this.data, { kind, id });
    if (!found || (found.gtaskListId ?? null) === listId) return;
    // Otherwise, a task that was just moved would leave its Google task open in the list that it came from.
    this.unlinkMovedGtasks();
    // If the Google list's former board is no list any more, its tasks would keep their Google tasks from coming here.
    const isFree = listId && !this.linkedGtaskBoards().some((board) => board.listId === listId);
    const left = isFree ? this.data.tasks.filter((task) => this.gtaskListOf(task) === listId) : [];
    const tasks = new Set([...this.tasksForGoogle(kind, id), ...left]);
    this.applying(() => {
      const now = new Date().toISOString();
      const record = this.edit(found);
      Object.assign(record, { gtaskListId: listId, gtaskSyncedAt: null });
      record[listId ? 'gtaskLinkedAt' : 'gtaskUnlinkedAt'] = now;
      for (const task of tasks) leaveGoogleTask(this.edit(task));
    });
  },

  /** Makes the next sync of a board read its whole Google list. */
  forgetGtaskSync(this: PlanStore, kind: GoogleBoardKind, id: string): void {
    const record = googleBoardRecord(this.data, { kind, id });
    if (!record?.gtaskSyncedAt) return;
    this.applying(() => {
      this.edit(record).gtaskSyncedAt = null;
    });
  },

  /**
   * Links the tasks of a board that was linked before to their Google tasks again. This is done at its first sync, with
   * everything that the Google list holds.
   */
  relinkGtasks(this: PlanStore, kind: GoogleBoardKind, id: string, googleTasks: readonly GoogleTask[]): void {
    const board = googleBoardRecord(this.data, { kind, id });
    const here = new Set(this.tasksForGoogle(kind, id).filter((task) => !task.gtaskId));
    const known = this.knownGtaskIds();
    const found = googleTasks.flatMap((google) => {
      if (google.deleted || known.has(google.id)) return [];
      const task = tasksOfGoogleTask(this.data, google.id).find((each) => here.has(each));
      return task ? [{ google, task }] : [];
    });
    if (!board || !found.length) return;
    this.applying(() => {
      for (const { google, task } of found) {
        const gtaskBase = relinkedBase(task, google, board.gtaskUnlinkedAt);
        Object.assign(this.edit(task), { gtaskId: google.id, gtaskList: board.gtaskListId, gtaskBase });
      }
    });
  },

  /**
   * Unlinks tasks whose Google task was deleted while they were on a list without a link, so that they stay. Those that
   * are back by now get a new one.
   */
  forgetDeletedGtasks(this: PlanStore, googleTasks: readonly GoogleTask[]): void {
    const spared = googleTasks.flatMap(({ id, deleted, updated }) => {
      const tasks = deleted ? (tasksByGoogleId(this.data).get(id) ?? []) : [];
      const isBack = ({ fieldAt }: Task) => updated && updated < (fieldAt?.listId ?? '');
      return tasks.filter((task) => !this.gtaskListOf(task) || isBack(task));
    });
    if (!spared.length) return;
    this.applying(() => {
      for (const task of spared) forgetGoogleTask(this.edit(task));
    });
  },

  /** Applies to the plan what a sync of a board decided. A task that is new in Google is created here only once. */
  applyGtaskPlan(this: PlanStore, kind: GoogleBoardKind, id: string, plan: GtaskPlan): void {
    const listId = this.gtaskList(kind, id);
    // The person may have unlinked the board while the sync was under way.
    if (!listId || plan.local.length + plan.adopt.length + plan.release.length === 0) return;
    const known = this.knownGtaskIds();
    const isSeen = plan.adopt.length + plan.release.length > 0 || plan.local.some(changesTask);
    this.applying(() => {
      for (const change of plan.local) takeFromGoogle(this, change, listId);
      for (const adoption of plan.adopt) {
        if (!known.has(adoption.gtask.id)) adoptFromGoogle(this, adoption, { kind, id }, listId);
      }
      for (const taskId of plan.release) releaseFromGoogle(this, taskId);
    }, !isSeen);
  },

  /** Notes when a board and its Google list were last in step. */
  markGtaskSynced(this: PlanStore, kind: GoogleBoardKind, id: string, at: IsoTime): void {
    const record = this.edit(googleBoardRecord(this.data, { kind, id }));
    if (!record?.gtaskListId) return;
    record.gtaskSyncedAt = at;
    this.commitQuiet();
  },

  /**
   * Unlinks tasks that have moved away from the board of their Google list, so that the next sync creates new Google
   * tasks for them, and tasks that were set aside while open there. The old Google tasks are queued for removal.
   * A task that is back after its removal was sent to Google also gets a new one. Returns how many tasks it unlinked.
   */
  unlinkMovedGtasks(this: PlanStore): number {
    const linkedLists = new Map(this.data.lists.map((list) => [list.gtaskListId, list.gtaskLinkedAt ?? '']));
    const unlinked: Task[] = [];
    const removed: { task: Task; why: 'moved' | 'deleted' }[] = [];
    const sent = sentRemovals(this.data);
    for (const [googleId, tasks] of tasksByGoogleId(this.data)) {
      if (sent.has(googleId)) {
        unlinked.push(...tasks);
        continue;
      }
      const inPlace = tasks.find((task) => task.gtaskList && task.gtaskList === this.gtaskListOf(task));
      const kept = inPlace ?? tasks[0];
      unlinked.push(...tasks.filter((task) => task !== kept));
      if (!kept?.gtaskList) continue;
      const linkedAt = linkedLists.get(kept.gtaskList);
      if (inPlace) {
        // What was set aside before its list was linked may still be of use in Google.
        const isSetAside = kept.status === 'released' && (kept.releasedAt ?? '') > (linkedAt ?? '');
        if (!isSetAside || kept.gtaskBase?.done || tasks.length > 1) continue;
        removed.push({ task: kept, why: 'deleted' });
      } else if (!this.gtaskListOf(kept)) continue;
      else if (linkedAt !== undefined) removed.push({ task: kept, why: 'moved' });
      unlinked.push(kept);
    }
    if (!unlinked.length) return 0;
    this.applying(() => {
      const at = new Date().toISOString();
      for (const { task, why } of removed) {
        const { id, gtaskId, gtaskList: list = null } = task;
        if (gtaskId) goneInGoogle(this.data, { id: gtaskId, list, at, why, task: id });
      }
      for (const task of unlinked) forgetGoogleTask(this.edit(task));
    });
    return unlinked.length;
  },
};

/**
 * Takes over Google's values, except in fields that the person changed here while the sync was under way. Of the notes,
 * what both have written is kept.
 */
function takeFromGoogle(store: PlanStore, change: GtaskLocalChange, listId: string): void {
  const task = recordById(store.data.tasks, change.id);
  if (!task) return;
  const { id, was, title, note, scheduledFor: day, status, doneAt, gtaskId, gtaskSeen, gtaskBase } = change;
  const now = gtaskFieldsOfTask(task);
  if (title !== undefined && now.title === was.title) store.updateTask(id, { title });
  if (note !== undefined) {
    store.updateTask(id, { note: mergeWritten('note', was.notes, now.notes, note) ?? note });
  }
  if (day !== undefined && now.due === was.due && day !== now.due) {
    store.scheduleTask(id, day, startWhenMoved(task, day));
  }
  if (status && now.done === was.done && task.status !== status && task.status !== 'released') {
    if (status === 'done') store.completeElsewhere(id, gtaskBase?.due, doneAt);
    else store.toggleTaskDone(id);
  }
  Object.assign(
    store.edit('tasks', id) ?? {},
    { gtaskSeen, gtaskBase },
    gtaskId && { gtaskId, gtaskList: listId },
  );
}

/** Makes a task for one that was made in Google. */
function adoptFromGoogle(
  store: PlanStore,
  { gtask, title, note, scheduledFor, done }: GtaskAdoption,
  { kind, id: boardId }: GoogleBoard,
  gtaskList: string,
): void {
  const id = tasksMadeFor(store.data, gtask.id).nextId;
  store.addTask(title, {
    id,
    note: note || undefined,
    scheduledFor,
    listId: kind === 'list' ? boardId : undefined,
    pillarId: kind === 'pillar' ? boardId : undefined,
    gtaskId: gtask.id,
    gtaskSeen: gtask.updated ?? null,
    gtaskList,
    gtaskBase: { title: title.trim(), notes: note, due: scheduledFor, done },
  });
  if (kind === 'goal' || kind === 'project') store.fileTaskUnder(id, kind, boardId);
  if (done) store.toggleTaskDone(id, { doneAt: gtask.completed });
}

/**
 * Sets a task aside because its Google task was deleted. If it repeats, the next one follows. A done task stays done,
 * because people tidy up their done tasks in Google.
 */
function releaseFromGoogle(store: PlanStore, id: string): void {
  const task = store.edit('tasks', id);
  if (!task) return;
  const isOpen = task.status === 'open';
  if (isOpen) store.releaseTask(id, deletedInGoogle);
  forgetGoogleTask(task);
  // Marks the task as seen. Otherwise it would be created in Google again, as one that was done recently.
  task.gtaskSeen = new Date().toISOString();
  if (isOpen) store.spawnNext(task, todayKey());
}
