import { valueOfTrace } from '#foundation/value-trace.ts';
import { isPlainObject } from '#plan/changes/change-lists.ts';
import type { ElementKey } from '#plan/document/change-types.ts';
import { alike } from '#plan/sync/merge-values.ts';
import type { KeyChange, PlanChanges, RecordSides, Sides } from '#plan/sync/plan-changes.ts';
import {
  changesOfList,
  hasUniqueIds,
  type ListPicture,
  noList,
  type PlanPicture,
  type RecordPicture,
  type ValuePicture,
} from './plan-picture.ts';

/** From so many changed records on, what they were takes too much room. */
const bulk = 100;

/** What was done to a plan between two pictures of it. */
export function changesBetween(before: PlanPicture, after: PlanPicture): PlanChanges {
  const changes: PlanChanges = {};
  for (const key of new Set([...after.keys(), ...before.keys()])) {
    const was = before.get(key);
    const is = after.get(key);
    const change = was === is ? undefined : changeOf(was, is);
    if (change) changes[key] = change;
  }
  return changes;
}

function changeOf(was: ValuePicture | undefined, is: ValuePicture | undefined): KeyChange | undefined {
  const by = was?.by ?? is?.by;
  // An absent collection and an empty one mean the same.
  const old = was ?? (by && noList);
  const now = is ?? (by && noList);
  if (by && old?.by && now?.by && (!was || !is || old.by === now.by)) {
    const change = changeOfList(by, old, now);
    if (change !== 'whole') return change;
  }
  const sides = sidesOf(was && contentOf(was), is && contentOf(is));
  if (!sides) return undefined;
  const [before = {}, after = {}] = [sides.was, sides.is];
  if (!isPlainObject(before) || !isPlainObject(after)) return { kind: 'whole', ...sides };
  const fields = [...new Set([...Object.keys(after), ...Object.keys(before)])].flatMap((name) => {
    const field = sidesOf(ownField(before, name), ownField(after, name));
    return field ? [[name, field] as const] : [];
  });
  return { kind: 'fields', fields: Object.fromEntries(fields) };
}

const contentOf = (picture: ValuePicture): unknown =>
  picture.by ? picture.items.map(({ trace }) => valueOfTrace(trace)) : valueOfTrace(picture.trace);

const ownField = (fields: Readonly<Record<string, unknown>>, name: string): unknown =>
  Object.hasOwn(fields, name) ? fields[name] : undefined;

/** Both sides of what changed, or nothing when they say the same. */
function sidesOf(was: unknown, is: unknown): Sides | undefined {
  if (alike(was, is)) return undefined;
  return { ...(is !== undefined && { is }), ...(was !== undefined && { was }) };
}

type Records = readonly RecordPicture[];

/** What happened to a collection; "whole" when its records can't be told apart. */
function changeOfList(by: ElementKey, old: ListPicture, now: ListPicture): KeyChange | 'whole' | undefined {
  const { items: was } = old;
  const { items: is } = now;
  const records = changesOfList(was, is).flatMap((change): RecordSides[] => {
    const sides = sidesOf(
      change.was && valueOfTrace(change.was.trace),
      change.is && valueOfTrace(change.is.trace),
    );
    return sides ? [{ id: change.id, at: change.index, ...sides }] : [];
  });
  const changed = new Set(records.map(({ id }) => id));
  const added = new Map(records.flatMap((record) => ('was' in record ? [] : [[record.id, record] as const])));
  const removed = new Set(records.flatMap((record) => ('is' in record ? [] : [record.id])));
  const haveTwins = () =>
    changed.size < records.length ||
    countOf(was, changed) !== records.length - added.size ||
    countOf(is, changed) !== records.length - removed.size;
  if (!(hasUniqueIds(old) && hasUniqueIds(now)) && haveTwins()) return 'whole';
  if (added.size > 0) {
    for (const [place, { id }] of is.entries()) {
      const record = added.get(id);
      if (record) record.at = place;
    }
  }
  const isInOrder = old.ids === now.ids || keepsOrder(was, is, added, removed);
  const order = isInOrder ? undefined : { is: idsOf(is), was: idsOf(was) };
  return records.length > 0 || order ? { kind: 'records', by, records, ...(order && { order }) } : undefined;
}

const idsOf = (records: Records): string[] => records.map(({ id }) => id);

type Ids = Pick<ReadonlySet<string>, 'has' | 'size'>;

/** How many records have one of the ids. */
function countOf(records: Records, ids: Ids): number {
  let count = 0;
  if (ids.size > 0) for (const { id } of records) if (ids.has(id)) count++;
  return count;
}

/** Whether what was neither added nor removed stands as it did. */
function keepsOrder(was: Records, is: Records, added: Ids, removed: Ids): boolean {
  let next = 0;
  for (const record of is) {
    if (record === was[next]) {
      next++;
      continue;
    }
    const { id } = record;
    if (added.size > 0 && added.has(id)) continue;
    while (removed.size > 0 && removed.has(was[next]?.id ?? '')) next++;
    if (was[next++]?.id !== id) return false;
  }
  return true;
}

/** The changes as they are written down: of many records only what they are now, with the stamps that they had. */
export function withoutOldSides(changes: PlanChanges): PlanChanges {
  const entries = Object.entries(changes).map(([key, change]) => {
    const isBulk = change.kind === 'records' && change.records.length > bulk;
    return [key, isBulk ? { ...change, records: change.records.map(withoutOldSide) } : change] as const;
  });
  return Object.fromEntries(entries);
}

function withoutOldSide(sides: RecordSides): RecordSides {
  const { was, ...rest } = sides;
  const stamp = isPlainObject(was) ? was.updatedAt : undefined;
  return typeof stamp === 'string' ? { ...rest, since: stamp } : sides;
}
