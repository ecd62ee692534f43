import { valueOfTrace } from '#foundation/value-trace.ts';
import { isPlainObject } from '#plan/changes/change-lists.ts';
import type { ElementKey } from '#plan/document/change-types.ts';
import { alike } from '#plan/sync/merge-values.ts';
import type { KeyChange, PlanChanges, RecordSides, Sides } from '#plan/sync/plan-changes.ts';
import {
  changesOfList,
  hasUniqueIds,
  keepsOrder,
  type ListPicture,
  noList,
  type PlanPicture,
  type RecordPicture,
  type ValuePicture,
} from './plan-picture.ts';

/** From this many changed records on, their old values take too much room. */
const bulk = 100;

/** The changes that lead from one picture of a plan to another. */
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

/** The old and the new value of what changed, or nothing when they are equal. */
function sidesOf(was: unknown, is: unknown): Sides | undefined {
  if (alike(was, is)) return undefined;
  return { ...(is !== undefined && { is }), ...(was !== undefined && { was }) };
}

type Records = readonly RecordPicture[];

/** What happened to a collection; "whole" when its records can't be told apart. */
function changeOfList(by: ElementKey, old: ListPicture, now: ListPicture): KeyChange | 'whole' | undefined {
  const { items: was } = old;
  const { items: is } = now;
  const changes = changesOfList(was, is);
  const records = changes.flatMap((change): RecordSides[] => {
    const sides = sidesOf(
      change.was && valueOfTrace(change.was.trace),
      change.is && valueOfTrace(change.is.trace),
    );
    return sides ? [{ id: change.id, at: change.was ? change.index : change.place, ...sides }] : [];
  });
  const changed = new Set(records.map(({ id }) => id));
  const haveTwins = () =>
    changed.size < records.length ||
    countOf(was, changed) !== records.filter((record) => 'was' in record).length ||
    countOf(is, changed) !== records.filter((record) => 'is' in record).length;
  if (!(hasUniqueIds(old) && hasUniqueIds(now)) && haveTwins()) return 'whole';
  const order = keepsOrder(old, now, changes) ? undefined : { is: idsOf(is), was: idsOf(was) };
  return records.length > 0 || order ? { kind: 'records', by, records, ...(order && { order }) } : undefined;
}

const idsOf = (records: Records): string[] => records.map(({ id }) => id);

/** How many records have one of the ids. */
const countOf = (records: Records, ids: ReadonlySet<string>): number =>
  records.filter(({ id }) => ids.has(id)).length;

/**
 * The changes in the form in which they are stored. When many records changed, only their new values are kept, with the
 * stamps that they had before.
 */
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
