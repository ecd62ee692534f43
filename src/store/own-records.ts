import { copyOf, freeze } from '#foundation/plain-values.ts';
import { placeOfId } from '#foundation/records.ts';
import { elementKeyOf } from '#plan/changes/change-lists.ts';
import { identityOf } from '#plan/changes/record-changes.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

/** The collections of all records that were ever committed. These records never change any more. */
const collections = new WeakMap<object, string>();

/** Makes sure that some records of a collection never change any more. */
export function settleRecords(collection: string, records: readonly object[]): void {
  for (const record of records) {
    freeze(record);
    collections.set(record, collection);
  }
}

/** The records of plans that were just read, with their collections, as long as they are not settled. */
const justRead = new WeakMap<PlanDocument, Map<readonly object[], string>>();

/** Settles the thousands of records of a plan that was just read, in the quiet time after the first page is shown. */
export function settleLater(plan: PlanDocument, collection: string, records: readonly object[]): void {
  const waiting = justRead.get(plan) ?? new Map<readonly object[], string>();
  if (waiting.size === 0) setTimeout(() => settleNext(waiting), 2_000);
  justRead.set(plan, waiting.set(records, collection));
}

function settleNext(waiting: Map<readonly object[], string>): void {
  const [next] = waiting;
  if (!next) return;
  const [records, collection] = next;
  settleRecords(collection, records);
  waiting.delete(records);
  setTimeout(() => settleNext(waiting));
}

function collectionOf(plan: PlanDocument, record: object): string | undefined {
  for (const [records, collection] of justRead.get(plan) ?? [])
    if (records.includes(record)) settleRecords(collection, [record]);
  return collections.get(record);
}

/**
 * The record that can be changed in place of a given one: the record itself as long as it is new, else a copy that
 * takes its place. A record that is no longer in the plan gives a copy that belongs nowhere.
 */
export function ownRecord(plan: PlanDocument, record: object): object {
  const collection = collectionOf(plan, record);
  if (!collection) return record;
  const records = (plan[collection as keyof PlanDocument] ?? []) as unknown as object[];
  const place = placeNow(records, collection, record);
  const now = records[place] ?? record;
  if (!collectionOf(plan, now)) return now;
  const copy = copyOf(now);
  if (place >= 0) records[place] = copy;
  return copy;
}

/** Where a record is now, or what has taken its place since; -1 if it is gone. */
function placeNow(records: readonly object[], collection: string, record: object): number {
  const by = elementKeyOf(collection, [record]) ?? 'id';
  const id = identityOf(by, record);
  const known = by === 'id' ? placeOfId(records as { id: string }[], id) : -1;
  if (records[known] === record) return known;
  // In a damaged plan, several records can have one id.
  const same = records.indexOf(record);
  if (same >= 0) return same;
  return by === 'id' ? known : records.findIndex((each) => identityOf(by, each) === id);
}
