import { isPlainObject } from '#plan/changes/change-lists.ts';
import { changedRange, changesOfList, identityOf, keepsOrder } from '#plan/changes/record-changes.ts';
import type { ElementKey } from '#plan/document/change-types.ts';
import { alike } from '#plan/sync/merge-values.ts';
import type { KeyChange, PlanChanges, RecordSides, Sides } from '#plan/sync/plan-changes.ts';
import { contentOf, noList, type PlanPicture, type ValuePicture } from './plan-picture.ts';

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
    const change = changeOfList(by, old.records, now.records);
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

const ownField = (fields: Readonly<Record<string, unknown>>, name: string): unknown =>
  Object.hasOwn(fields, name) ? fields[name] : undefined;

/** The old and the new value of what changed, or nothing when they are equal. */
function sidesOf(was: unknown, is: unknown): Sides | undefined {
  if (alike(was, is)) return undefined;
  return { ...(is !== undefined && { is }), ...(was !== undefined && { was }) };
}

type Records = readonly object[];

/** What happened to a collection; "whole" when its records can't be told apart. */
function changeOfList(by: ElementKey, was: Records, is: Records): KeyChange | 'whole' | undefined {
  const changes = changesOfList(by, was, is);
  if (haveTwins(by, was, is, new Set(changes.map(({ id }) => id)))) return 'whole';
  const records = changes.flatMap((change): RecordSides[] => {
    const sides = sidesOf(change.was, change.is);
    return sides ? [{ id: change.id, at: change.was ? change.index : change.place, ...sides }] : [];
  });
  const idsOf = (records: Records): string[] => records.map((record) => identityOf(by, record));
  const order = keepsOrder(by, was, is) ? undefined : { is: idsOf(is), was: idsOf(was) };
  return records.length > 0 || order ? { kind: 'records', by, records, ...(order && { order }) } : undefined;
}

const idsIn = (by: ElementKey, records: Records) => new Set(records.map((each) => identityOf(by, each)));

/** Collections in which every record is known to have an id of its own. */
const distinct = new WeakSet<Records>();

/** Whether every record has an id of its own, as always but in a damaged plan; `was` is the collection before. */
function areDistinct(by: ElementKey, records: Records, was: Records = []): boolean {
  if (distinct.has(records)) return true;
  const { start, oldEnd, newEnd } = changedRange(was, records);
  const [old, now] = [idsIn(by, was.slice(start, oldEnd)), idsIn(by, records.slice(start, newEnd))];
  const hasNoNewId = now.size === newEnd - start && [...now].every((id) => old.has(id));
  if ((distinct.has(was) && hasNoNewId) || idsIn(by, records).size === records.length) distinct.add(records);
  return distinct.has(records);
}

/** Whether any of the changed ids belongs to several records of one side. */
function haveTwins(by: ElementKey, was: Records, is: Records, changed: ReadonlySet<string>): boolean {
  if (areDistinct(by, was) && areDistinct(by, is, was)) return false;
  const { start, oldEnd, newEnd } = changedRange(was, is);
  const isRepeated = (part: Records) => idsIn(by, part).size < part.length;
  if (isRepeated(was.slice(start, oldEnd)) || isRepeated(is.slice(start, newEnd))) return true;
  // The others are the same on both sides.
  for (let place = 0; place < is.length; place++) {
    if (place === start) place = newEnd;
    const record = is[place];
    if (record && changed.has(identityOf(by, record))) return true;
  }
  return false;
}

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
