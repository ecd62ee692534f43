import { recordById } from '#foundation/records.ts';
import { applyChanges } from '#plan/changes/change-lists.ts';
import { removalsIn } from '#plan/changes/trash.ts';
import type { ChangeEntry } from '#plan/document/change-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { makeSound } from '#plan/intake/plan-fields.ts';
import { findHomes } from '#plan/lists/homes.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What brings the removed records back: themselves, and what their removal told Google and other devices. */
function restoring(plan: PlanDocument, changes: readonly ChangeEntry[]): ChangeEntry[] {
  const removals = new Set<ChangeEntry>(removalsIn(plan, changes));
  return changes.filter(
    (change) =>
      removals.has(change) ||
      (change.k === 'item' && change.key === 'gtaskGone' && change.before === undefined) ||
      (change.k === 'field' && change.key === 'tombs'),
  );
}

/** Taking deletions back, or for good. */
export const trashOperations = {
  /** Puts back what an entry removed; false when the entry is gone. */
  restoreFromTrash(this: PlanStore, id: string): boolean {
    const entry = recordById(this.trash, id);
    if (!entry) return false;
    this.checkpoint('Restored');
    applyChanges(this.data, restoring(this.data, structuredClone(entry.changes)));
    makeSound(this.data);
    findHomes(this.data);
    this.data.trash = this.trash.filter((other) => other !== entry);
    this.commitAll();
    return true;
  },

  deleteFromTrash(this: PlanStore, id: string): void {
    this.data.trash = this.trash.filter((entry) => entry.id !== id);
    this.commit();
  },

  emptyTrash(this: PlanStore): void {
    this.data.trash = [];
    this.commit();
  },
};
