import { compareKeys } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import { secretSettings } from '#plan/backup/backup.ts';
import { withoutGoogle } from '#plan/calendar/calendar-sources.ts';
import { applyChanges, diffPlan, elementKeyOf } from '#plan/changes/change-lists.ts';
import { identityOf } from '#plan/changes/record-changes.ts';
import type { ChangeEntry } from '#plan/document/change-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { stampAfter } from '#plan/document/stamps.ts';
import { findHomes } from '#plan/lists/orphaned-items.ts';
import { seriesIdOf } from '#plan/tasks/task-series.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * What restoring a backup leaves as it is: the tombs, because other devices rely on them, and the person's connections
 * to other services.
 */
const isKept = (change: ChangeEntry): boolean =>
  change.key === 'tombs' || (change.k === 'field' && secretSettings.includes(change.sub));

/** The order of the records in each collection of a plan. */
function ordersIn(plan: PlanDocument): ChangeEntry[] {
  return Object.entries(plan).flatMap(([key, value]): ChangeEntry[] => {
    const by = Array.isArray(value) && elementKeyOf(key, value);
    return by ? [{ k: 'order', key, by, ids: value.map((element) => identityOf(by, element)) }] : [];
  });
}

/**
 * Adds to a backup what others hold as well: tasks and pages that came from Google or from members of a share, or went
 * there, if their list or notebook is in the backup. Without them, members would lose what they have added since, and
 * Google's tasks would never come back. The next ones of a series that is in the backup are left out.
 */
function keepHeldByOthers(backup: PlanDocument, plan: PlanDocument): void {
  const places = new Set([...backup.lists, ...backup.notepads].map(({ id }) => id));
  const known = new Set([
    ...backup.tasks.flatMap((task) => [task.id, seriesIdOf(task)]),
    ...backup.notes.map(({ id }) => id),
  ]);
  const held = new Set(
    plan.tasks.filter(({ gtaskId, sharedSeen }) => gtaskId || sharedSeen).map((task) => seriesIdOf(task)),
  );
  const tasks = plan.tasks.filter(
    (task) =>
      places.has(task.listId) &&
      held.has(seriesIdOf(task)) &&
      !known.has(task.id) &&
      !known.has(seriesIdOf(task)),
  );
  const notes = plan.notes.filter(
    ({ id, notebookId, sharedSeen }) => sharedSeen && places.has(notebookId ?? '') && !known.has(id),
  );
  const kept = structuredClone({ tasks, notes });
  findHomes(backup, kept);
  backup.tasks.push(...kept.tasks);
  backup.notes.push(...kept.notes);
}

/** Going back to a plan that was kept elsewhere. */
export const backupOperations = {
  /**
   * Restores the plan from a backup. That is a change like any other: it can be undone, and other devices follow it.
   * What others hold as well stays. The backup has to be upgraded before, and its records become part of the plan.
   */
  restorePlan(this: PlanStore, backup: PlanDocument): void {
    this.checkpoint('Restored a backup');
    // Whether Google was connected when the backup was made says nothing about now.
    const { connectedAs, lastSyncedAt, lastError } = this.data.calendar;
    if (lastSyncedAt) Object.assign(backup.calendar, { connectedAs, lastSyncedAt, lastError });
    else Object.assign(backup, withoutGoogle(backup));
    keepHeldByOthers(backup, this.data);
    const orders = ordersIn(backup);
    const notes = backup.notes.toSorted((one, other) =>
      compareKeys(one.updatedAt ?? one.createdAt, other.updatedAt ?? other.createdAt),
    );
    const changes = diffPlan(backup, this.data).filter((change) => !isKept(change));
    applyChanges(this.data, [...changes, ...orders]);
    // Everything that is restored counts as changed now. The notes keep their sequence: the one written last stays the
    // last.
    let last: string | undefined;
    const restored = new Set(changes.flatMap((change) => (change.k === 'item' ? change.id : [])));
    for (const { id } of notes) {
      const note = recordById(this.data.notes, id);
      if (!note) continue;
      last = stampAfter(last, note.updatedAt ?? note.createdAt);
      if (restored.has(id)) this.edit(note).updatedAt = last;
    }
    this.quietActivity = true;
  },
};
