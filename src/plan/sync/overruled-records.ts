import { isRemoval, putInTrash, type Removal, trashEntryOf } from '#plan/changes/trash.ts';
import type { ChangeEntry } from '#plan/document/change-types.ts';
import { stableId } from '#plan/document/ids.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { mergeRecordFromBase } from './merge-record-from-base.ts';
import type { MergeNotes, OverruledRecord } from './merge-records.ts';

/**
 * Puts records that one side has removed into the trash as the other side has last changed them. Whoever deleted them
 * did not know of these changes, and would otherwise restore them without.
 */
export function keepOverruled(plan: PlanDocument, { overruled, ...notes }: MergeNotes): void {
  for (const one of overruled) if (!addToTrashed(plan, one, notes)) putAlone(plan, one);
}

/**
 * Adds the last changes to a record that is already in the trash, or the record to the entry of the one with which it
 * was removed. Returns false if there is no such entry.
 */
function addToTrashed(
  plan: PlanDocument,
  { key, before, record, along }: OverruledRecord,
  notes: Omit<MergeNotes, 'overruled'>,
): boolean {
  const isIts = (change: ChangeEntry): change is Removal =>
    isRemoval(change) && change.key === key && change.id === (along ?? record.id);
  const entry = plan.trash?.find((each) => each?.changes.some(isIts));
  if (!entry) return false;
  const changes = entry.changes.flatMap((change) => {
    if (!isIts(change)) return change;
    if (along) return [change, removalOf(key, record)];
    const trashed = change.before as Readonly<Record<string, unknown>>;
    const merged = mergeRecordFromBase(before, trashed, record, { ...notes, copies: [], overruled: [] });
    return { ...change, before: merged };
  });
  plan.trash = plan.trash?.map((each) => (each === entry ? { ...entry, changes } : each)) ?? [];
  return true;
}

const removalOf = (key: string, record: OverruledRecord['record']): ChangeEntry => {
  return { k: 'item', key, by: 'id', id: String(record.id), before: record, index: 0 };
};

/** Makes an entry of its own for a record whose removal had left none, for example because it was an undo. */
function putAlone(plan: PlanDocument, { key, record }: OverruledRecord): void {
  const id = String(record.id);
  // The series of an event that was changed by itself has left its day, so the event returns without it.
  const removal = removalOf(key, record.seriesOwn ? { ...record, seriesId: null } : record);
  const entry = trashEntryOf(plan, [removal], stableId('tr', `${id} ${plan.tombs?.[id]}`));
  if (entry) putInTrash(plan, entry);
}
