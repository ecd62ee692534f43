import type { IsoTime } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { forgetGoogleTask, goneInGoogle } from '#plan/calendar/google-removals.ts';
import {
  type GooglePush,
  type GoogleTask,
  sameGtask,
  snapshotOfGoogleFields,
} from '#plan/calendar/google-tasks-fields.ts';
import type { GtaskGoneEntry, GtaskSnapshot, Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

// Google accepts no id for a new task, and its answer can get lost, or the page can be closed before the answer comes.
// So what is sent is noted first, and a task without an answer is looked for in Google before it is created again.

const isBeingMade = ({ gtaskId, gtaskBase, gtaskList }: Task, listId: string): boolean =>
  !gtaskId && gtaskBase !== undefined && gtaskList === listId;

const isLookedFor = ({ made, sent, list }: GtaskGoneEntry, listId: string): boolean =>
  made !== undefined && !sent && list === listId;

/** What is known of writes to Google Tasks. */
export const googleWriteReads = {
  /** Whether tasks were sent to a Google list to be created there, without an answer that they were. */
  missesGtasks(this: PlanStore, listId: string): boolean {
    return (
      this.data.tasks.some((task) => isBeingMade(task, listId)) ||
      (this.data.gtaskGone ?? []).some((entry) => isLookedFor(entry, listId))
    );
  },
};

/** Writes to Google Tasks that are under way. */
export const googleWriteOperations = {
  /** Stores what is about to be written to Google for a task. */
  beginGtaskWrite(this: PlanStore, { localId, fields }: GooglePush, listId: string): void {
    const task = this.edit('tasks', localId);
    if (!task) return;
    const sent = snapshotOfGoogleFields(fields);
    if (task.gtaskId) task.gtaskBase = { ...(task.gtaskBase ?? sent), sent };
    else {
      Object.assign(task, { gtaskList: listId, gtaskSeen: new Date().toISOString(), gtaskBase: sent });
    }
    this.commitQuiet();
  },

  /** Stores that Google has accepted the fields, so that both sides agree on them from now on. */
  endGtaskWrite(this: PlanStore, { localId, fields }: GooglePush, listId: string, google: GoogleTask): void {
    const task = this.edit('tasks', localId);
    const removed = task ? undefined : this.edit('gtaskGone', localId);
    const isNew = task !== undefined && !task.gtaskId;
    if (removed?.made) noteFound(this, removed, google.id);
    // Without `gtaskBase`, the board was unlinked meanwhile.
    if (task?.gtaskBase) {
      const gtaskBase = snapshotOfGoogleFields(fields);
      const link = { gtaskId: google.id, gtaskList: listId, gtaskBase };
      // If somebody has changed the task in Google meanwhile, the next sync must bring that change, so it has to stay
      // unseen.
      const isAsWritten = isNew || sameGtask(snapshotOfGoogleFields(google), gtaskBase);
      Object.assign(task, link, isAsWritten && { gtaskSeen: google.updated ?? null });
    }
    // The person's other devices have to hear of a new Google task soon, or they create it again.
    if (!isNew) this.commitQuiet();
  },

  /**
   * Looks for those tasks among everything that their Google list holds. A task that is not there was never created.
   */
  findMissedGtasks(this: PlanStore, listId: string, googleTasks: readonly GoogleTask[]): void {
    if (!this.missesGtasks(listId)) return;
    const known = this.knownGtaskIds();
    const unknown = googleTasks
      .filter(({ id }) => !known.has(id))
      .sort((a, b) => Number(a.deleted ?? false) - Number(b.deleted ?? false));
    const find = (said: GtaskSnapshot, sentAt: IsoTime): GoogleTask | undefined => {
      const at = unknown.findIndex(
        ({ deleted, updated = '', ...fields }) =>
          sameGtask(snapshotOfGoogleFields(fields), said) && (!deleted || updated > sentAt),
      );
      return at < 0 ? undefined : unknown.splice(at, 1)[0];
    };
    for (const each of this.data.tasks) {
      if (!isBeingMade(each, listId)) continue;
      const task = this.edit(each);
      const google = task.gtaskBase && find(task.gtaskBase, task.gtaskSeen ?? '');
      if (google) Object.assign(task, { gtaskId: google.id, gtaskSeen: google.updated ?? null });
      else forgetGoogleTask(task);
    }
    const removed = (this.data.gtaskGone ?? []).filter((entry) => isLookedFor(entry, listId));
    for (const entry of removed.map((each) => this.edit(each))) {
      const isBack = recordById(this.data.tasks, entry.task) !== undefined;
      const google = isBack || !entry.made ? undefined : find(entry.made, entry.at);
      if (google) noteFound(this, entry, google.id);
      else entry.sent = true;
    }
    this.commitQuiet();
  },
};

/** Has the Google task of a removed task deleted, as if its Google id had been known all along. */
function noteFound({ data }: PlanStore, entry: GtaskGoneEntry, googleId: string): void {
  entry.sent = true;
  const { made: _, sent: __, kept: ___, ...removal } = entry;
  goneInGoogle(data, { ...removal, id: googleId, ...(entry.why === 'gone' && { kept: true }) });
}
