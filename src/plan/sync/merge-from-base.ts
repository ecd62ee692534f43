import { retieOutlived } from '#plan/changes/lost-ties.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { stampedCollections } from '#plan/document/stamped-collections.ts';
import type { Task } from '#plan/document/task-types.ts';
import { passedOn } from '#plan/tasks/task-series.ts';
import { addCopies, joinDefaultLists, mergeNotifiedAndGone } from './merge-documents.ts';
import { mergeOtherKey } from './merge-layouts.ts';
import { mergeRecordFromBase } from './merge-record-from-base.ts';
import { googleTaskOfRemoved, lastChange, later, type MergeNotes, tombstonedSince } from './merge-records.ts';
import { alike, type Fields, itemsByName, mergeItems, mergeJsonValues, mergeKeyed } from './merge-values.ts';
import { keepOverruled } from './overruled-records.ts';
import { withSeriesAsOne } from './series-as-one.ts';

// When it is known what a plan was before it was changed in two places, the values themselves show which side has
// changed them. Stamps, which can be wrong because clocks are, only decide between two changes of the same field.

/**
 * The collections whose records leave a tomb when they are removed. Each comes with the fields that don't count: if
 * only these have changed, the record can still be removed by the other side. Threads are left out, because the thread
 * of an event has the event's id, and a tomb does not tell which of the two was removed.
 */
const buriedCollections: ReadonlyMap<string, ReadonlySet<string>> = new Map([
  ...stampedCollections.flatMap(({ key, unsigned }) => (key === 'threads' ? [] : [[key, unsigned] as const])),
  ['habitEntries', new Set()],
  ['events', new Set()],
]);

/** Merges two plans that were both made from `base`. The result still has to be upgraded. */
export function mergeFromBase(base: PlanDocument, ours: PlanDocument, others: PlanDocument): PlanDocument {
  const notes: MergeNotes = { agreed: '', tombs: {}, copies: [], overruled: [] };
  const sides = [withNewTombs(base, ours, others), withNewTombs(base, others, ours)] as const;
  const [mine, theirs] = withSeriesAsOne(base, ...sides, notes);
  const tombs = mergeKeyed(mine.tombs, theirs.tombs, later);
  const reviewedAt = mergeKeyed(mine.reviewedAt, theirs.reviewedAt, later);
  const merged: Fields = {};
  for (const key of new Set([...Object.keys(theirs), ...Object.keys(mine)]) as Set<keyof PlanDocument>) {
    const unsigned = buriedCollections.get(key);
    const value = unsigned
      ? mergeRecordLists(key, [base, mine, theirs], notes, unsigned)
      : mergeOtherKey(key, base, mine, theirs);
    if (value !== undefined) merged[key] = value;
  }
  const plan: PlanDocument = {
    ...(merged as unknown as PlanDocument),
    ...mergeNotifiedAndGone(mine, theirs),
    ...(tombs && { tombs }),
    ...(reviewedAt && { reviewedAt }),
  };
  addCopies(plan, notes.copies);
  joinDefaultLists(plan, new Set(theirs.lists?.map(({ id }) => id)));
  keepOverruled(plan, notes);
  retieOutlived(plan, [base, mine, theirs]);
  return plan;
}

/** A side without the old tombs that the other side no longer has, because what was removed has come back there. */
function withNewTombs(base: PlanDocument, side: PlanDocument, other: PlanDocument): PlanDocument {
  if (!side.tombs) return side;
  const isGone = (id: string) => !Object.hasOwn(other.tombs ?? {}, id);
  const tombs = Object.entries(side.tombs).filter(([id, at]) => base.tombs?.[id] !== at || !isGone(id));
  return { ...side, tombs: Object.fromEntries(tombs) };
}

function mergeRecordLists(
  key: keyof PlanDocument,
  [base, mine, theirs]: readonly [PlanDocument, PlanDocument, PlanDocument],
  notes: MergeNotes,
  unsigned: ReadonlySet<string>,
): unknown {
  const [old, own, other] = [base, mine, theirs].map((plan) => itemsByName<Fields>(plan[key] ?? []));
  if (!old || !own || !other) return mergeJsonValues(base[key], mine[key], theirs[key]);
  return mergeItems(old, own, other, (name) => {
    const [before, ours, others] = [old.get(name), own.get(name), other.get(name)];
    const only = ours ?? others;
    if (!only) return undefined;
    const from = before ?? takenOver(old, only);
    if (ours && others) return mergeRecordFromBase(from, ours, others, notes);
    // If one side has not changed it and the other lacks it, it was removed there.
    const isUnchanged = before && alike(signedPart(only, unsigned), signedPart(before, unsigned));
    // On a share, it can have changed by what others wrote there. Deleting it counts for them, too.
    const isOfOthers = before && !alike(only.sharedSeen, before.sharedSeen);
    // If a plan has both the record and its tomb, the tomb belongs to something else that had the same id before.
    const { tombs = {} } = ours ? theirs : mine;
    if (!isUnchanged && !isOfOthers && !tombstonedSince(name, lastChange(only), tombs)) return only;
    if (only.gtaskId !== before?.gtaskId) notes.copies.push(...googleTaskOfRemoved(only));
    // Both sides can have made the same record, such as the next task of a series.
    const isWritten = before ? !isUnchanged : only.updatedAt !== only.createdAt;
    if (isWritten) notes.overruled.push({ key, before: from, record: only });
    return undefined;
  });
}

/** What the next task of a series took over from the one before it. Both sides can have made it and gone on with it. */
function takenOver(old: ReadonlyMap<string, Fields>, { spawnedFrom }: Fields): Fields | undefined {
  if (!spawnedFrom) return undefined;
  return { ...passedOn((old.get(String(spawnedFrom)) ?? {}) as unknown as Task) };
}

/**
 * A record without the fields whose change doesn't count. Its stamp is kept, because it shows that a record was
 * restored.
 */
function signedPart(record: Fields, unsigned: ReadonlySet<string>): Fields {
  const isSigned = (field: string) => field === 'updatedAt' || !unsigned.has(field);
  return Object.fromEntries(Object.entries(record).filter(([field]) => isSigned(field)));
}
