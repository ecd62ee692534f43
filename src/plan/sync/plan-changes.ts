import { isPlainObject } from '#plan/changes/change-lists.ts';
import { identityOf } from '#plan/changes/record-changes.ts';
import type { ElementKey } from '#plan/document/change-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { alike } from '#plan/sync/merge-values.ts';

// What was done to a plan since a certain moment, in a form that can be stored and applied to another copy of the plan.
// The old values are kept, too. If that copy has changed as well, they show what the changes were made to.

type Fields = Record<string, unknown>;

/** A part of the plan as it is now, and as it was before. A side is missing when the part did not exist. */
export interface Sides {
  is?: unknown;
  was?: unknown;
}

/** A changed record. */
export interface RecordSides extends Sides {
  id: string;
  /** Its place in the collection: where it was added, or where it was removed from. */
  at: number;
  /** The stamp of the old record, when `was` is left out. */
  since?: string;
}

/** What happened to the value of one of the plan's top-level keys. */
export type KeyChange =
  | {
      kind: 'records';
      by: ElementKey;
      records: RecordSides[];
      /** The ids in their order, where that does not follow from the records. */
      order?: { is: string[]; was?: string[] };
    }
  | { kind: 'fields'; fields: Record<string, Sides> }
  | ({ kind: 'whole' } & Sides);

/** What was done to a plan, by its top-level keys. */
export type PlanChanges = Record<string, KeyChange>;

/** Applies changes to a plan. The result shares unchanged records with the given plan, which is not changed. */
export function withChanges(plan: PlanDocument, changes: PlanChanges): PlanDocument {
  return changedPlan(plan, changes, 'is');
}

/** The plan as it was before the changes, as far as they contain the old values. */
export function withoutChanges(plan: PlanDocument, changes: PlanChanges): PlanDocument {
  return changedPlan(plan, changes, 'was');
}

/** The changes without the old values, for anybody who has the plan that they were made to. */
export function newSides(changes: PlanChanges): PlanChanges {
  const bare = <Given extends Sides>({ was, ...rest }: Given) => rest;
  const entries = Object.entries(changes).map(([key, change]): [string, KeyChange] => {
    if (change.kind === 'whole') return [key, bare(change)];
    if (change.kind === 'records') {
      const { order, ...rest } = change;
      const records = change.records.map(bare);
      return [key, { ...rest, records, ...(order && { order: { is: order.is } }) }];
    }
    const fields = Object.entries(change.fields).map(([name, sides]) => [name, bare(sides)]);
    return [key, { ...change, fields: Object.fromEntries(fields) }];
  });
  return Object.fromEntries(entries);
}

function changedPlan(plan: PlanDocument, changes: PlanChanges, side: keyof Sides): PlanDocument {
  const values = new Map<string, unknown>(Object.entries(plan));
  for (const [key, change] of Object.entries(changes)) {
    const value = changedValue(values.get(key), change, side);
    if (value === undefined) values.delete(key);
    else values.set(key, value);
  }
  return Object.fromEntries(values) as unknown as PlanDocument;
}

function changedValue(value: unknown, change: KeyChange, side: keyof Sides): unknown {
  if (change.kind === 'whole') return change[side];
  if (change.kind === 'fields') {
    const fields = new Map(Object.entries(isPlainObject(value) ? value : {}));
    for (const [name, sides] of Object.entries(change.fields)) {
      if (side in sides) fields.set(name, sides[side]);
      else fields.delete(name);
    }
    return Object.fromEntries(fields);
  }
  const { by, records, order } = change;
  const changed = new Map(records.map((record) => [record.id, record]));
  const kept = (Array.isArray(value) ? value : []).flatMap((record) => {
    const id = identityOf(by, record);
    const sides = changed.get(id);
    if (!sides) return [record];
    changed.delete(id);
    return side in sides ? [sides[side]] : [];
  });
  const added = [...changed.values()].filter((sides) => side in sides);
  const all = putInPlaces(
    kept,
    added.map((sides) => ({ at: sides.at, item: sides[side] })),
  );
  const ids = order?.[side];
  if (!ids) return all;
  const places = new Map(ids.map((id, place) => [id, place]));
  const placeOf = (record: unknown) => places.get(identityOf(by, record)) ?? ids.length;
  return all.sort((a, b) => placeOf(a) - placeOf(b));
}

/** A list with more items, each at the place that it is to have in the result. */
function putInPlaces<Item>(items: readonly Item[], added: readonly { at: number; item: Item }[]): Item[] {
  const waiting = added.toSorted((a, b) => b.at - a.at);
  const all: Item[] = [];
  const putDue = (place: number) => {
    for (let next = waiting.at(-1); next && next.at <= place; next = waiting.at(-1)) {
      all.push(next.item);
      waiting.pop();
      place++;
    }
  };
  for (const item of items) {
    putDue(all.length);
    all.push(item);
  }
  putDue(Number.POSITIVE_INFINITY);
  return all;
}

/** Whether a value is still what a change was made to, or already has the change. */
function fits(value: unknown, { is, was, since }: Sides & { since?: string }): boolean {
  const isUntouched = since === undefined ? alike(value, was) : ownField(value, 'updatedAt') === since;
  return isUntouched || alike(value, is);
}

const ownField = (value: unknown, name: string): unknown =>
  isPlainObject(value) && Object.hasOwn(value, name) ? value[name] : undefined;

/** The part of a change that fits a value, or the part that does not. */
function partThatFits(value: unknown, change: KeyChange, wanted: boolean): KeyChange | undefined {
  if (change.kind === 'whole') return fits(value, change) === wanted ? change : undefined;
  if (change.kind === 'fields') {
    const fields = Object.entries(change.fields).filter(
      ([name, sides]) => fits(ownField(value, name), sides) === wanted,
    );
    return fields.length > 0 ? { ...change, fields: Object.fromEntries(fields) } : undefined;
  }
  const { order, ...rest } = change;
  const there = new Map(
    (Array.isArray(value) ? value : []).map((record) => [identityOf(change.by, record), record]),
  );
  const records = change.records.filter((sides) => fits(there.get(sides.id), sides) === wanted);
  if (wanted && order) return { ...rest, records, order };
  return records.length > 0 ? { ...rest, records } : undefined;
}

/**
 * The part of some changes that does not conflict with what others have done to the same records and fields since. If
 * `wanted` is false, it is the part that does.
 */
export function changesThatFit(plan: PlanDocument, changes: PlanChanges, wanted = true): PlanChanges {
  const values = plan as unknown as Fields;
  return Object.fromEntries(
    Object.entries(changes).flatMap(([key, change]) => {
      const part = partThatFits(values[key], change, wanted);
      return part ? [[key, part]] : [];
    }),
  );
}
