import { valueOfTrace } from '#foundation/value-trace.ts';
import { isPlainObject } from '#plan/changes/change-lists.ts';
import { alike } from '#plan/sync/merge-values.ts';
import {
  type KeyChange,
  type PlanChanges,
  putInPlaces,
  type RecordSides,
  type Sides,
} from '#plan/sync/plan-changes.ts';
import {
  changesOfList,
  type ListPicture,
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
  const old = was ?? (by && { by, items: [] });
  const now = is ?? (by && { by, items: [] });
  if (old?.by && now?.by && old.by === now.by) {
    const change = changeOfList(old, now);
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

/** What happened to a collection; "whole" when its records can't be told apart. */
function changeOfList(old: ListPicture, now: ListPicture): KeyChange | 'whole' | undefined {
  const changes = changesOfList(old.items, now.items);
  const places = new Map(changes.map(({ id, index }) => [id, index]));
  if (changes.some(({ was }) => !was)) {
    now.items.forEach(({ id }, place) => {
      if (places.get(id) === -1) places.set(id, place);
    });
  }
  const records = changes.flatMap(({ id, was, is }): RecordSides[] => {
    const sides = sidesOf(was && valueOfTrace(was.trace), is && valueOfTrace(is.trace));
    return sides ? [{ id, at: places.get(id) ?? 0, ...sides }] : [];
  });
  if (hasTwins(old.items, records, 'was') || hasTwins(now.items, records, 'is')) return 'whole';
  const order = orderUnlessPlain(old.items, now.items, records);
  if (records.length === 0 && !order) return undefined;
  return { kind: 'records', by: now.by, records, ...(order && { order }) };
}

/** Whether one of the changed records shares its id with another. */
function hasTwins(
  items: readonly RecordPicture[],
  records: readonly RecordSides[],
  side: keyof Sides,
): boolean {
  const ids = new Set(records.map(({ id }) => id));
  return items.filter(({ id }) => ids.has(id)).length !== records.filter((sides) => side in sides).length;
}

/** The ids in their order, unless they are in it anyway once the records are changed. */
function orderUnlessPlain(
  was: readonly RecordPicture[],
  is: readonly RecordPicture[],
  records: readonly RecordSides[],
): string[] | undefined {
  const removed = new Set(records.flatMap((sides) => ('is' in sides ? [] : [sides.id])));
  const ids = was.flatMap(({ id }) => (removed.has(id) ? [] : [id]));
  const added = records.flatMap(({ id, at, ...sides }) => ('was' in sides ? [] : [{ at, item: id }]));
  const replayed = putInPlaces(ids, added);
  return is.every(({ id }, place) => id === replayed[place]) ? undefined : is.map(({ id }) => id);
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
