import { recordById } from '#foundation/records.ts';
import { forgetGoogleTask, goneInGoogle } from '#plan/calendar/google-removals.ts';
import { tasksByGoogleId } from '#plan/calendar/google-task-links.ts';
import type { GtaskCopy } from '#plan/calendar/google-tasks-sync.ts';
import { isDeletedByOther } from '#plan/changes/trash.ts';
import type { GtaskGoneEntry } from '#plan/document/task-types.ts';
import { logEvent } from '#plan/document/usage-hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A Google task to be deleted there. */
export interface GtaskRemoval {
  id: string;
  list: string | null;
  /** The person deleted the task, so the removal does not count towards the limit of a sync. */
  byHand: boolean;
}

const queueOf = (store: PlanStore): GtaskGoneEntry[] => store.data.gtaskGone ?? [];
const waits = ({ sent, kept }: GtaskGoneEntry): boolean => !sent && !kept;

/** Whether the person deleted the task themselves, and nobody else on a shared list. */
function isByHand({ data }: PlanStore, { why, chosen, task: taskId }: GtaskGoneEntry): boolean {
  const task = recordById(data.tasks, taskId);
  return chosen === true || (why === 'deleted' && !(task && isDeletedByOther(task)));
}

/** What is known of Google tasks that are to be deleted. */
export const googleRemovalReads = {
  /**
   * The ids of the Google tasks that must not get a new task here: those that already have one, and those in the
   * removal queue. What was left at Google before its list was linked comes here like everything else there.
   */
  knownGtaskIds(this: PlanStore): Set<string> {
    const linkedAt = new Map(this.data.lists.map((list) => [list.gtaskListId, list.gtaskLinkedAt]));
    const isLeft = ({ kept, keepCopy, ask, list, at }: GtaskGoneEntry) =>
      kept && !keepCopy && !ask && list && at <= (linkedAt.get(list) ?? '');
    const queued = queueOf(this).filter((entry) => !isLeft(entry));
    return new Set([...tasksByGoogleId(this.data).keys(), ...queued.map(({ id }) => id)]);
  },

  pendingGtaskGone(this: PlanStore): { id: string; list: string | null }[] {
    return queueOf(this)
      .filter(waits)
      .map(({ id, list = null }) => ({ id, list }));
  },

  /**
   * Whether a Google task that is queued for removal should still be removed. `fallbackList` is the list in which it
   * was seen.
   */
  gtaskGoneValid(this: PlanStore, id: string, fallbackList: string | null = null): boolean {
    const entry = recordById(this.data.gtaskGone, id);
    if (!entry || !waits(entry) || tasksByGoogleId(this.data).has(id)) return false;
    const task = recordById(this.data.tasks, entry.task);
    const list = entry.list ?? fallbackList;
    const ownList = task && this.gtaskListOf(task);
    // Whatever it was queued for: the task has another Google task where it is now.
    if (ownList && list && ownList !== list) {
      return this.linkedGtaskBoards().some((board) => board.listId === list);
    }
    if (entry.why === 'deleted') return !task || task.status === 'released';
    return entry.why === 'copy' && Boolean(task?.gtaskId) && task?.gtaskId !== id;
  },

  /** The removals to send now: all that the person made, and up to `limit` others. */
  sendableGtaskGone(this: PlanStore, limit = 5): GtaskRemoval[] {
    const entries = queueOf(this).filter((entry) => waits(entry) && !isStale(this, entry));
    const own = new Set(entries.filter((entry) => isByHand(this, entry)));
    const others = entries
      .filter((entry) => !own.has(entry))
      // An entry without a list can only be deleted once it is seen in one, and must not hold up the rest.
      .sort((a, b) => Number(!a.list) - Number(!b.list) || (a.at < b.at ? -1 : a.at > b.at ? 1 : 0));
    return [...own, ...others.slice(0, Math.max(0, limit))].map((entry) => ({
      id: entry.id,
      list: entry.list ?? null,
      byHand: own.has(entry),
    }));
  },

  /** The ids of the Google tasks that must not be taken for new copies. */
  gtaskCopySkip(this: PlanStore): Set<string> {
    const settled = queueOf(this).filter(({ sent, kept, keepCopy, ask }) => sent || !kept || keepCopy || ask);
    return new Set(settled.map(({ id }) => id));
  },

  /** The copies that the person is to be asked about. */
  gtaskCopiesToAsk(this: PlanStore): { id: string; list: string | null; task: string; title: string }[] {
    return queueOf(this).flatMap(({ id, list = null, ask, sent, kept, task: taskId }) => {
      const task = ask && !sent && kept ? recordById(this.data.tasks, taskId) : undefined;
      const isCopy = task?.status === 'open' && task.gtaskId && task.gtaskId !== id;
      return isCopy ? [{ id, list, task: task.id, title: task.title }] : [];
    });
  },
};

/** Google tasks that are waiting to be deleted, or about which the person is asked. */
export const googleRemovalOperations = {
  /** Retires the queued removals that no longer hold. */
  settleGtaskGone(this: PlanStore): void {
    const stale = queueOf(this).filter((entry) => waits(entry) && isStale(this, entry));
    // Bookkeeping, unless a task gets its Google task back.
    this.commitQuiet();
    for (const { id } of stale) this.dropGtaskGone(id);
  },

  /**
   * Retires a queued removal. Its task gets the Google task back if possible; otherwise that Google task is just kept.
   */
  dropGtaskGone(this: PlanStore, id: string): void {
    const entry = this.edit('gtaskGone', id);
    if (!entry || !waits(entry)) return;
    const leaveQueue = () => {
      this.data.gtaskGone = queueOf(this).filter((other) => other !== entry);
    };
    const { why, list } = entry;
    const task = this.edit('tasks', entry.task);
    if (tasksByGoogleId(this.data).has(id)) leaveQueue();
    else if (why !== 'copy' && task && !task.gtaskId && list && this.gtaskListOf(task) === list) {
      this.applying(() => {
        Object.assign(task, { gtaskId: id, gtaskList: list });
        leaveQueue();
      });
      return;
    } else entry.kept = true;
    this.commitQuiet();
  },

  /** Unlinks a task whose Google task was missing when it was written to, and queues that Google task for removal. */
  gtaskReplaced(this: PlanStore, taskId: string, oldId: string): void {
    const at = new Date().toISOString();
    const task = this.edit('tasks', taskId);
    if (task?.gtaskId === oldId) forgetGoogleTask(task);
    goneInGoogle(this.data, { id: oldId, list: null, at, why: 'moved', task: taskId });
    this.commitQuiet();
  },

  markGtaskGoneSent(this: PlanStore, ids: readonly string[]): void {
    if (!ids.length) return;
    for (const entry of queueOf(this)) if (ids.includes(entry.id)) this.edit(entry).sent = true;
    this.commitQuiet();
  },

  /** Notes Google tasks that say the same as a task here, to ask the person about them. */
  noteGtaskCopies(this: PlanStore, copies: readonly GtaskCopy[], listId: string): void {
    const skip = this.gtaskCopySkip();
    const found = copies.filter(({ id }) => !skip.has(id));
    for (const { id, task } of found) {
      const question = { list: listId, why: 'copy', task, ask: true } as const;
      const entry = this.edit('gtaskGone', id);
      if (entry) Object.assign(entry, question);
      else goneInGoogle(this.data, { id, at: new Date().toISOString(), kept: true, ...question });
      logEvent('gtask_copy_found', { via: 'google_sync' }, { type: 'task', id: task });
    }
    if (found.length) this.commitQuiet();
  },

  /** Drops the questions about copies that are no longer in a Google list. */
  settleGtaskCopies(this: PlanStore, listId: string, presentIds: readonly string[]): void {
    const present = new Set(presentIds);
    const gone = queueOf(this).filter(({ id, list, ask }) => ask && list === listId && !present.has(id));
    for (const entry of gone) {
      const own = this.edit(entry);
      delete own.ask;
      own.sent = true;
    }
    if (gone.length) this.commitQuiet();
  },

  /** Takes the person's answer about all copies in question; returns how many there were. */
  decideGtaskCopies(this: PlanStore, remove: boolean): number {
    const asked = this.gtaskCopiesToAsk();
    if (!asked.length) return 0;
    logEvent('gtask_copies_answered', { answer: remove ? 'delete' : 'keep', count: asked.length });
    this.checkpoint(remove ? 'Delete extra copies' : 'Keep both');
    for (const { id } of asked) {
      const entry = this.edit('gtaskGone', id);
      if (!entry) continue;
      delete entry.ask;
      delete entry.kept;
      Object.assign(entry, remove ? { why: 'copy', chosen: true } : { kept: true, keepCopy: true });
    }
    return asked.length;
  },
};

/** Whether a waiting removal no longer holds. One without a list holds as long as no task has its Google task. */
function isStale(store: PlanStore, { id, why, list }: GtaskGoneEntry): boolean {
  if (why === 'moved' && !list) return tasksByGoogleId(store.data).has(id);
  return !store.gtaskGoneValid(id);
}
