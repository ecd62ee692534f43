import { recordById } from '#foundation/records.ts';
import {
  type EventActivity,
  eventActivity,
  logTimeEntry,
  pruneActivity,
  sweepMissedTasks,
} from '#plan/changes/activity.ts';
import type { ActivityEntry } from '#plan/document/history-types.ts';
import { assignChanges, type Changes } from '#plan/document/record-fields.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What the person did besides their tasks: events, and time logged by hand. */
export const activityLogOperations = {
  /** Notes in the activity log what happened to an event today. */
  noteEvent(this: PlanStore, kind: 'done' | 'moved' | 'deleted', event: EventActivity): void {
    eventActivity(this.data, kind, event);
  },

  /** Logs time by hand; returns the entry's id. */
  logTime(this: PlanStore, time: Parameters<typeof logTimeEntry>[1]): string {
    this.checkpoint('Logged time');
    const id = logTimeEntry(this.data, time);
    return id;
  },

  /** Changes time that was logged by hand. */
  updateLogged(this: PlanStore, id: string, changes: Changes<ActivityEntry>): void {
    const entry = this.edit('activity', id);
    if (entry?.kind !== 'logged') return;
    assignChanges(entry, { ...changes, updatedAt: new Date().toISOString() });
  },

  removeActivity(this: PlanStore, id: string): void {
    if (!recordById(this.data.activity, id)) return;
    this.checkpoint('Removed');
    this.data.activity = this.data.activity?.filter((entry) => entry.id !== id) ?? [];
    this.bury(id);
  },

  /** Notes the tasks whose day passed without them being done, and drops what the log need not keep. */
  sweepActivity(this: PlanStore): void {
    const missed = sweepMissedTasks(this.data);
    const pruned = pruneActivity(this.data);
    if (missed || pruned) this.commitQuiet();
  },
};
