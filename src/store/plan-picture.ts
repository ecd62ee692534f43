import { matchesTrace, type Trace, traceOf, valueOfTrace } from '#foundation/value-trace.ts';
import { diffPlan, elementKeyOf, identityOf, sameJson } from '#plan/changes/change-lists.ts';
import type { ChangeEntry, ElementKey } from '#plan/document/change-types.ts';
import type { FoundChange } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

// A picture holds the plan as it was at one moment. It shares everything that has not changed with the picture taken
// before it. So another picture costs little more than one look at every value, two pictures can be compared by
// identity, and only what did change is copied.

/** One record as it was. */
export interface RecordPicture {
  readonly id: string;
  /** The record itself, which may have changed since. */
  readonly record: object;
  trace: Trace;
  /** Stays the same while the record changes and moves. It decides which records are written to text together. */
  readonly serial: number;
}

/**
 * Stands for the ids of a collection in their order. Pictures with the same ids in the same order share this object.
 */
interface IdOrder {
  /** Whether all ids are different; missing until it is first needed. */
  areUnique?: boolean;
}

/** A collection as it was. */
export interface ListPicture {
  readonly by: ElementKey;
  readonly ids: IdOrder;
  readonly items: readonly RecordPicture[];
  /**
   * The records of the items, in a list of their own: it shows whether they are still in their places, without opening
   * any item.
   */
  readonly records: readonly object[];
}

/** The value of one top-level key as it was. */
export type ValuePicture =
  ListPicture | { readonly by?: undefined; readonly records?: undefined; readonly trace: Trace };

/** The whole plan as it was, by its top-level keys. */
export type PlanPicture = ReadonlyMap<string, ValuePicture>;

/**
 * The records that may have changed in place since a picture was taken. Records that were added, removed, replaced or
 * moved are found in any case. When this is undefined, every record is looked at.
 */
export type Touched = readonly object[] | undefined;

/** For callers who know that no record has changed in place. */
export const noneTouched: Touched = [];

let serials = 0;

/** Takes a picture of a plan. What has not changed since the earlier picture `last` is taken over from it. */
export function takePicture(
  plan: PlanDocument,
  last: PlanPicture = new Map(),
  touched?: Touched,
): PlanPicture {
  const picture = new Map<string, ValuePicture>();
  for (const [key, value] of Object.entries(plan)) {
    if (value !== undefined) picture.set(key, pictureOfValue(key, value, last.get(key), touched));
  }
  return picture;
}

/** The same picture, with some of its values taken anew. No record may have changed in place. */
export function retakeValues(
  plan: PlanDocument,
  last: PlanPicture,
  keys: readonly (keyof PlanDocument)[],
): PlanPicture {
  const picture = new Map(last);
  for (const key of keys) {
    const value = plan[key];
    if (value === undefined) picture.delete(key);
    else picture.set(key, pictureOfValue(key, value, last.get(key), noneTouched));
  }
  return picture;
}

/** A collection without records. */
export const noList: ListPicture = { by: 'id', ids: { areUnique: true }, items: [], records: [] };

function pictureOfValue(
  key: string,
  value: unknown,
  last: ValuePicture | undefined,
  touched: Touched,
): ValuePicture {
  if (Array.isArray(value)) {
    const kept = last?.by ? last : noList;
    // The unchanged start and end nearly always make up the whole collection.
    const { start, end } = sameEnds(value, kept, touched);
    if (last?.by && start === value.length && start === kept.records.length) return last;
    const between = value.slice(start, value.length - end);
    const by = elementKeyOf(key, between);
    if (by) {
      const { length } = kept.items;
      const was = kept.items.slice(start, length - end);
      const old = { items: was, records: kept.records.slice(start, length - end) };
      const is = picturesOf(between, by, old, touched);
      const items = withPart(kept.items, start, was.length, is);
      const areSame = value.length === length && between.every((record, at) => record === old.records[at]);
      return {
        by,
        ids: idOrderOf(kept, was, is),
        items,
        records: areSame ? kept.records : [...value],
      };
    }
  }
  if (last && !last.by && matchesTrace(value, last.trace)) return last;
  return { trace: traceOf(value) };
}

/** More items than this could be too many arguments for one call. */
const manyItems = 10_000;

/**
 * A copy of a list with some of its items replaced by others. This runs for every change and copies the whole list only
 * once, because copying takes most of the time in a large plan.
 */
function withPart<Item>(list: readonly Item[], start: number, count: number, part: readonly Item[]): Item[] {
  if (part.length < manyItems) return list.toSpliced(start, count, ...part);
  return list.slice(0, start).concat(part, list.slice(start + count));
}

type Pictures = Pick<ListPicture, 'items' | 'records'>;

/** Whether a record is the one that was at a place, and has not changed since. */
function isStillTrue(record: unknown, last: Pictures, place: number, touched: Touched): boolean {
  if (record !== last.records[place] || place >= last.records.length) return false;
  if (touched && (touched.length === 0 || !touched.includes(record as object))) return true;
  return matchesTrace(record, last.items[place]?.trace ?? []);
}

/**
 * How many records at the start and at the end of a collection have not changed. If none has changed, all of them count
 * as the start.
 */
function sameEnds(
  records: readonly unknown[],
  last: Pictures,
  touched: Touched,
): { start: number; end: number } {
  const { records: old } = last;
  const [lastPlace, lastOldPlace] = [records.length - 1, old.length - 1];
  const most = Math.min(records.length, old.length);
  let [start, end] = [0, 0];
  if (!touched) {
    while (start < most && isStillTrue(records[start], last, start, touched)) start++;
    while (end < most - start && isStillTrue(records[lastPlace - end], last, lastOldPlace - end, touched))
      end++;
    return { start, end };
  }
  // This runs for every change. So it only compares places, and then looks at the few records that were touched.
  while (start < most && records[start] === old[start]) start++;
  while (end < most - start && records[lastPlace - end] === old[lastOldPlace - end]) end++;
  const isWhole = start === records.length && start === old.length;
  const changed = touched
    .map((record) => records.indexOf(record))
    .filter((place) => {
      const was = last.items[place < start ? place : place - lastPlace + lastOldPlace];
      return place >= 0 && !matchesTrace(records[place], was?.trace ?? []);
    });
  if (isWhole && changed.length > 0) end = lastPlace - Math.max(...changed);
  return {
    start: Math.min(start, ...changed),
    end: Math.min(end, ...changed.map((place) => lastPlace - place)),
  };
}

/** What stands for the order of ids after some records of a collection were replaced. */
function idOrderOf(
  { ids, items }: ListPicture,
  was: readonly RecordPicture[],
  is: readonly RecordPicture[],
): IdOrder {
  if (was.length === is.length && is.every(({ id }, place) => id === was[place]?.id)) return ids;
  const [added, another] = is;
  const isKnown = ids.areUnique && !another && was.length * is.length === 0;
  return isKnown ? { areUnique: !added || items.every(({ id }) => id !== added.id) } : {};
}

/** Whether no two records of a collection have the same id. */
export function hasUniqueIds({ ids, items }: ListPicture): boolean {
  ids.areUnique ??= new Set(items.map(({ id }) => id)).size === items.length;
  return ids.areUnique;
}

function picturesOf(
  records: readonly object[],
  by: ElementKey,
  last: Pictures,
  touched: Touched,
): RecordPicture[] {
  let positions: Map<string, number> | undefined;
  let next = 0;
  return records.map((record) => {
    let old = last.items[next];
    if (old && isStillTrue(record, last, next, touched)) {
      next++;
      return old;
    }
    const id = identityOf(by, record);
    if (old?.id !== id) {
      // Records were added, removed or moved here, so find where the old sequence continues.
      positions ??= new Map(last.items.map((item, position) => [item.id, position]));
      const position = positions.get(id);
      old = position === undefined ? undefined : last.items[position];
      next = position ?? next;
    }
    const isKept = old !== undefined && isStillTrue(record, last, next, touched);
    if (old) next++;
    return old && isKept ? old : pictureOfRecord(id, record, old);
  });
}

/** Takes a picture of a record as it is now; `old` is an earlier picture of it. */
export function pictureOfRecord(id: string, record: object, old?: RecordPicture): RecordPicture {
  const serial = old?.serial ?? serials++;
  // This can be another object with the same content as the old one.
  const trace = old && matchesTrace(record, old.trace) ? old.trace : traceOf(record);
  return { id, record, trace, serial };
}

/** Updates the picture of one record. Only for the code that took the picture and has not shared it yet. */
export function retakePicture(picture: RecordPicture): void {
  picture.trace = traceOf(picture.record);
}

/** What happened to one record between two pictures. */
export interface RecordChange {
  readonly id: string;
  /** Missing when the record was added. */
  readonly was?: RecordPicture;
  /** Missing when the record was removed. */
  readonly is?: RecordPicture;
  /** Its position before; -1 when it was added. */
  readonly index: number;
  /** Its position now; -1 when it was removed. */
  readonly place: number;
}

/**
 * The changes to a collection's records: first to those that are still there, in their order, then to the removed ones.
 */
export function recordChanges(before: PlanPicture, after: PlanPicture, key: string): RecordChange[] {
  const was = before.get(key) ?? noList;
  const is = after.get(key) ?? noList;
  return was.by && is.by && was !== is ? changesOfList(was.items, is.items) : [];
}

const isSamePicture = (one: RecordPicture | undefined, other: RecordPicture | undefined): boolean =>
  one === other || one?.trace === other?.trace;

/** Whether two pictures are also of the same object, and not of two objects with the same content. */
const isSameObject = (one: RecordPicture | undefined, other: RecordPicture | undefined): boolean =>
  one === other;

/** What happened to the records of a collection between two pictures of it. */
export function changesOfList(
  was: readonly RecordPicture[],
  is: readonly RecordPicture[],
  isSame = isSamePicture,
): RecordChange[] {
  let start = 0;
  // Nearly all are the same pictures, and comparing them here is much faster than in a call for each.
  while (start < is.length && (was[start] === is[start] || isSame(was[start], is[start]))) start++;
  let oldEnd = was.length;
  let newEnd = is.length;
  while (
    oldEnd > start &&
    newEnd > start &&
    (was[oldEnd - 1] === is[newEnd - 1] || isSame(was[oldEnd - 1], is[newEnd - 1]))
  ) {
    oldEnd--;
    newEnd--;
  }
  const changes: RecordChange[] = [];
  for (; start < oldEnd && start < newEnd; start++) {
    const [old, now] = [was[start], is[start]];
    if (!old || !now || old.id !== now.id) break;
    if (!isSame(old, now)) changes.push({ id: now.id, was: old, is: now, index: start, place: start });
  }
  // From here on, records were added, removed or moved.
  const gone = new Map(was.slice(start, oldEnd).map((old, offset) => [old.id, start + offset]));
  for (const [offset, now] of is.slice(start, newEnd).entries()) {
    const index = gone.get(now.id) ?? -1;
    const old = was[index];
    gone.delete(now.id);
    const place = start + offset;
    if (!old) changes.push({ id: now.id, is: now, index, place });
    else if (!isSame(old, now)) changes.push({ id: now.id, was: old, is: now, index, place });
  }
  for (const [id, index] of gone) {
    const old = was[index];
    if (old) changes.push({ id, was: old, index, place: -1 });
  }
  return changes;
}

/** Whether the records that are in both pictures are still in the same order. */
export function keepsOrder(
  { ids, items: was }: ListPicture,
  { ids: newIds, items: is }: ListPicture,
  changes: readonly RecordChange[],
): boolean {
  if (ids === newIds) return true;
  const added = new Set(changes.flatMap((change) => (change.was ? [] : [change.id])));
  const removed = new Set(changes.flatMap((change) => (change.is ? [] : [change.id])));
  let next = 0;
  for (const record of is) {
    if (record === was[next]) {
      next++;
      continue;
    }
    if (added.has(record.id)) continue;
    while (removed.has(was[next]?.id ?? '')) next++;
    if (was[next++]?.id !== record.id) return false;
  }
  return true;
}

/** The top-level keys whose values differ between two pictures. */
export function changedKeys(before: PlanPicture, after: PlanPicture): string[] {
  return [...new Set([...before.keys(), ...after.keys()])].filter(
    (key) => before.get(key) !== after.get(key),
  );
}

/** What has changed in a plan since the picture `before`. The picture `now` was taken just now. */
export function foundChanges(
  plan: PlanDocument,
  before: PlanPicture,
  now: PlanPicture,
): ReadonlyMap<string, FoundChange> {
  return new Map(
    changedKeys(before, now).map((key) => {
      const was = before.get(key) ?? noList;
      const is = now.get(key) ?? noList;
      const changes = was.by && is.by ? changesOfList(was.items, is.items, isSameObject) : undefined;
      if (was.by && is.by && changes && keepsOrder(was, is, changes)) {
        const records = changes.flatMap((change) =>
          [change.was, change.is].flatMap((picture) => picture?.record ?? []),
        );
        return [key, { records, isInPlace: was.ids === is.ids }];
      }
      // The records are in another order, or could not be told apart.
      const value: unknown = plan[key as keyof PlanDocument];
      const all = [...(was.records ?? []), ...(Array.isArray(value) ? value : [])];
      return [key, { records: all.filter((each) => typeof each === 'object' && each), isInPlace: false }];
    }),
  );
}

/** The changes that lead from the later picture back to the earlier one. */
export function diffPictures(before: PlanPicture, after: PlanPicture): ChangeEntry[] {
  return changedKeys(before, after).flatMap((key) => {
    const was = before.get(key);
    const is = after.get(key);
    const by = was?.by ?? is?.by;
    const old = listBy(by, was);
    const now = listBy(by, is);
    if (by && old && now) return diffLists(key, by, old, now);
    return diffPlan(planOf(key, was), planOf(key, is));
  });
}

/** The picture of a collection if its records are identified in the given way; an absent collection is empty. */
function listBy(by: ElementKey | undefined, picture: ValuePicture | undefined): ListPicture | undefined {
  if (!picture) return noList;
  return picture.by && picture.by === by ? picture : undefined;
}

function diffLists(key: string, by: ElementKey, was: ListPicture, is: ListPicture): ChangeEntry[] {
  const changes = changesOfList(was.items, is.items).flatMap(
    ({ id, index, place: _, ...record }): ChangeEntry[] => {
      if (!record.was) return [{ k: 'item', key, by, id, index }];
      const before = valueOfTrace(record.was.trace);
      if (!record.is) return [{ k: 'item', key, by, id, before, index }];
      const after = valueOfTrace(record.is.trace);
      return sameJson(before, after) ? [] : [{ k: 'item', key, by, id, before, after, index }];
    },
  );
  const isInOrder = () =>
    was.ids === is.ids || is.items.every(({ id }, index) => id === was.items[index]?.id);
  if (changes.length > 0 || isInOrder()) return changes;
  return [{ k: 'order', key, by, ids: was.items.map(({ id }) => id) }];
}

/** A plan that holds only one value of a picture. */
function planOf(key: string, picture: ValuePicture | undefined): PlanDocument {
  if (!picture) return {} as PlanDocument;
  const value = picture.by
    ? picture.items.map(({ trace }) => valueOfTrace(trace))
    : valueOfTrace(picture.trace);
  return { [key]: value } as unknown as PlanDocument;
}

// Records are written to text some dozens at a time, and such a group keeps its text until one of its records changes.
// A group begins at a certain record, not at a certain position. So a record that is added in front does not shift the
// groups behind it.
const groupSize = 32;
const groupTexts = new WeakMap<Trace, { traces: readonly Trace[]; text: string }>();

/** The plan of a picture as JSON, the same text that `JSON.stringify` gives. */
export function planText(picture: PlanPicture): string {
  const values = [...picture].map(([key, value]) => {
    const text = value.by ? listText(value.items) : JSON.stringify(valueOfTrace(value.trace));
    return `${JSON.stringify(key)}:${text}`;
  });
  return `{${values.join(',')}}`;
}

function listText(items: readonly RecordPicture[]): string {
  let text = '';
  let start = 0;
  for (let end = 1; end <= items.length; end++) {
    const next = items[end];
    if (next && next.serial % groupSize !== 0) continue;
    text += `${text ? ',' : ''}${groupText(items.slice(start, end))}`;
    start = end;
  }
  return `[${text}]`;
}

function groupText(items: readonly RecordPicture[]): string {
  const traces = items.map(({ trace }) => trace);
  const [first] = traces;
  const known = first && groupTexts.get(first);
  if (
    known?.traces.length === traces.length &&
    known.traces.every((trace, index) => trace === traces[index])
  ) {
    return known.text;
  }
  const text = JSON.stringify(traces.map(valueOfTrace)).slice(1, -1);
  if (first) groupTexts.set(first, { traces, text });
  return text;
}
