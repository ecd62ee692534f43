import type { ChangeEntry } from '#plan/document/change-types.ts';
import { leadingFields } from '#plan/sync/merge-record-from-base.ts';
import { mergeWritten } from '#plan/sync/merge-texts.ts';
import { fieldsLeftByUndo, isPlainObject, type PlanValues, sameJson } from './change-lists.ts';
import { keepsOrder } from './record-changes.ts';

type Fields = Readonly<Record<string, unknown>>;
type ItemChange = Extract<ChangeEntry, { k: 'item' }>;

/** What only notes what was done, and comes with every step. */
const sideNotes: ReadonlySet<string> = new Set(['tombs', 'gtaskGone', 'activity', 'reviewedAt', 'notified']);

/** Of these, what an undo sets right itself, whatever others have noted there. */
const mendedNotes: ReadonlySet<string> = new Set(['tombs', 'gtaskGone']);

/** Fields that nobody writes: stamps, and what a sync knows. */
const unwritten: ReadonlySet<string> = new Set([
  ...['createdAt', 'updatedAt', 'markedAt', 'syncedAt', 'history'],
  ...Object.values(fieldsLeftByUndo).flat(),
]);

/** Fields that make no sense when one of them is undone and another one was changed elsewhere, each with the main one. */
const mainFields: Fields = {
  ...leadingFields,
  // A task can be in any column, done or not.
  ...{ laneId: 'laneId', doneFromLaneId: 'doneFromLaneId', stageId: 'stageId' },
  ...{ remindAt: 'scheduledFor', remindRule: 'scheduledFor', remindOffset: 'scheduledFor' },
  ...{ dayStart: 'scheduledFor', eventOwnTime: 'scheduledFor' },
  ...{ date: 'start', end: 'start', allDay: 'start' },
};
const mainOf = (field: string): unknown => (Object.hasOwn(mainFields, field) ? mainFields[field] : field);

/** The fields that somebody has written between two states of a record. */
export const writtenFields = (one: Fields, other: Fields): string[] =>
  [...new Set([...Object.keys(one), ...Object.keys(other)])].filter(
    (field) => !unwritten.has(field) && !sameJson(one[field], other[field]),
  );

/** A value before and after a step, and before and after it was changed elsewhere. */
type Versions = readonly [before: unknown, after: unknown, was: unknown, is: unknown];

/** Whether undoing the step would replace what was written elsewhere in the same value. */
function wouldOverwrite(field: string, [before, after, was, is]: Versions): boolean {
  if (sameJson(was, is)) return false;
  // Two texts are merged, but what was cleared elsewhere would have its words back.
  const merged = is ? mergeWritten(field, after, is, before ?? '') : undefined;
  if (merged !== undefined) return merged === is;
  const lists = [before ?? [], after, was ?? [], is].map(recordsById);
  const [old, next, own, others] = lists;
  if (!old || !next || !own || !others) return true;
  const ids = [...new Set([...old.keys(), ...next.keys()])];
  const changedIn = (one: RecordsById, other: RecordsById, partOf = (record?: Fields): unknown => record) =>
    ids.filter((id) => !sameJson(partOf(one.get(id)), partOf(other.get(id))));
  // Those after a removed one only have another number.
  const written = changedIn(old, next, withoutOrder);
  if (written.length > 0 && keepsOrder('id', [...own.values()], [...others.values()])) {
    const news = new Set(changedIn(own, others, withoutOrder));
    return written.some((id) => news.has(id));
  }
  const changed = changedIn(old, next);
  const news = new Set(changedIn(own, others));
  // Without a changed one, the step has only put them into another order.
  return changed.length === 0 || changed.some((id) => news.has(id));
}

type RecordsById = ReadonlyMap<unknown, Fields>;

function recordsById(value: unknown): RecordsById | undefined {
  const isList = Array.isArray(value) && value.every((each) => isPlainObject(each) && each.id !== undefined);
  return isList ? new Map(value.map((each) => [each.id, each])) : undefined;
}

const withoutOrder = (record?: Fields): unknown => record && { ...record, order: undefined };

/** Whether a value may still have something of what a step has made of it. */
const hasStill = (field: string, after: unknown, is: unknown): boolean =>
  sameJson(after, is) ||
  (typeof is === 'object' && is !== null) ||
  // Others have gone on with the text.
  (mergeWritten(field, after, is, '') !== undefined && String(is).includes(String(after)));

/** What has become of a change: it can still be undone, no longer stands, or stands and can't be undone any more. */
type Left = ChangeEntry | 'gone' | 'stuck';

function itemLeft(change: ItemChange, was: unknown, is: unknown): Left {
  const { before, after } = change;
  if (!isPlainObject(is)) return 'gone';
  if (before === undefined) {
    const isUntouched = isPlainObject(was) && writtenFields(was, is).every((field) => field === 'order');
    return isUntouched ? change : 'stuck';
  }
  // What was deleted here and is back stays as it was kept elsewhere.
  if (!isPlainObject(before) || !isPlainObject(after) || !isPlainObject(was)) return 'gone';
  const written = writtenFields(before, after);
  const news = writtenFields(was, is);
  const lost = written.filter(
    (field) =>
      news.some((other) => other !== field && mainOf(other) === mainOf(field)) ||
      wouldOverwrite(field, [before[field], after[field], was[field], is[field]]),
  );
  if (lost.length === 0) return change;
  if (lost.some((field) => hasStill(field, after[field], is[field]))) return 'stuck';
  if (lost.length === written.length) return 'gone';
  const rest = { ...before };
  for (const field of lost) {
    if (field in after) rest[field] = after[field];
    else delete rest[field];
  }
  return { ...change, before: rest };
}

function changeLeft(change: ChangeEntry, was: unknown, is: unknown): Left {
  if (sameJson(was, is) || mendedNotes.has(change.key)) return change;
  if (sideNotes.has(change.key)) return 'gone';
  if (change.k === 'item') return itemLeft(change, was, is);
  if (change.k === 'field') return hasStill(change.sub, change.after, is) ? 'stuck' : 'gone';
  if (change.k === 'whole') return 'stuck';
  const [own, others] = [was as string[], is as string[]];
  const inBoth = (ids: string[], other: ReadonlySet<string>) => ids.filter((id) => other.has(id));
  return sameJson(inBoth(own, new Set(others)), inBoth(others, new Set(own))) ? change : 'gone';
}

const isAddition = (change: ChangeEntry | undefined): boolean =>
  change?.k === 'item' && change.before === undefined && !sideNotes.has(change.key);

const isLost = (change: ChangeEntry | undefined, left: Left): boolean =>
  change !== undefined && left !== change && !sideNotes.has(change.key) && !isAddition(change);

/**
 * What can still be undone of a step after a plan was changed elsewhere. `was` and `is` give the values before and after
 * that. What was written there is never overwritten: if something of the step still stands but can't be undone without
 * that, the whole step stays, and this gives undefined.
 */
export function changesLeft(
  changes: readonly ChangeEntry[],
  was: PlanValues,
  is: PlanValues,
): readonly ChangeEntry[] | undefined {
  const parts = changes.map((change) => changeLeft(change, was(change), is(change)));
  // What a step has added beside other changes, such as the next one of a series, only goes together with all of them.
  const isPart = changes.some(isAddition) && parts.some((part, at) => isLost(changes[at], part));
  if (isPart || parts.includes('stuck')) return undefined;
  const left = parts.filter((part) => typeof part === 'object');
  // What only notes the step goes with it.
  return left.length === changes.length || left.some(({ key }) => !sideNotes.has(key)) ? left : [];
}
