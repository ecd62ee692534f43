import { Reads, Trigger, track } from '#foundation/signals.ts';
import type { PlanDocument } from './plan-document.ts';
import { RecordGroups } from './record-groups.ts';
import {
  fewRecords,
  type InOrder,
  movedRecords,
  moveInOrder,
  putInOrder,
  type RecordOrder,
} from './record-order.ts';

/** Computes a value from a plan. The value is cached until the plan changes. */
type Build<Key extends readonly unknown[], Value> = (plan: PlanDocument, ...key: Key) => Value;

/** A cached value with its key. */
interface Kept {
  key: readonly unknown[];
  value: unknown;
  reads: Reads;
}

/** A plan that belongs to a store, with everything cached for it. */
interface HeldPlan {
  /** The same plan behind a proxy that notes which of its collections are read. */
  readonly view: PlanDocument;
  readonly changes: Map<PropertyKey, Trigger>;
  /** The cached values. */
  readonly kept: Made;
  /** Values computed after an operation has changed the plan, while no commit has examined the change yet. */
  sinceTouched: Made | undefined;
  /** Caches of `derivedOfEach`, by their `prepare` function and then by key. */
  readonly ofRecords: Map<unknown, Map<string, OfRecords>>;
  /** Caches of `derivedInOrder`, by their `prepare` function and then by key. */
  readonly inOrder: Map<unknown, Map<string, Ordered>>;
  /** Caches of `derivedGroups`, by their `prepare` function and then by key. */
  readonly groups: Map<unknown, Map<string, Grouped>>;
}

/** Values that were each computed from a single record. */
interface OfRecords {
  readonly workOut: (item: never) => unknown;
  readonly values: WeakMap<object, unknown>;
  /** Everything that any of the values was computed from, except its own record. */
  reads: Reads;
}

/** The records of a collection, sorted. */
interface Ordered extends InOrder<object, unknown> {
  readonly order: RecordOrder<object, unknown>;
  /** The collection, and a copy of it from when it was sorted. */
  readonly source: readonly object[];
  readonly all: readonly object[];
  /** Whether records have been added, removed or moved within the collection since then. */
  isMoved: boolean;
  /** Everything that the order depends on, except the records themselves. */
  readonly reads: Reads;
  /** The records that have changed since then. */
  readonly changed: Set<object>;
}

/** The records of a collection, grouped by key. */
interface Grouped {
  readonly collection: string;
  readonly groups: unknown;
  /** Everything that the keys depend on, except the records themselves. */
  readonly reads: Reads;
  /** The records that have changed since they were grouped. */
  readonly changed: Set<object>;
}

/** Cached values by their `build` function, then by the first part of their key, which few values have in common. */
type Made = Map<unknown, Map<unknown, Kept[]>>;

// Only values of these plans are cached. A store reports every change to its plan; any other plan may change unnoticed.
const heldPlans = new WeakMap<PlanDocument, HeldPlan>();

/** Lets values derived from a plan be cached from now on, because a store reports its changes. */
export function holdPlan(plan: PlanDocument): void {
  const changes = new Map<PropertyKey, Trigger>();
  const view = new Proxy(plan, {
    get(target, key) {
      let ofKey = changes.get(key);
      if (!ofKey) {
        ofKey = new Trigger();
        changes.set(key, ofKey);
      }
      track(ofKey);
      return Reflect.get(target, key);
    },
  });
  const held: HeldPlan = {
    view,
    changes,
    kept: new Map(),
    sinceTouched: undefined,
    ofRecords: new Map(),
    inOrder: new Map(),
    groups: new Map(),
  };
  heldPlans.set(plan, held);
  heldPlans.set(view, held);
}

/** The plan as code that draws should read it: everything read through it is noted. */
export function readablePlan(plan: PlanDocument): PlanDocument {
  return heldPlans.get(plan)?.view ?? plan;
}

/**
 * Reports that an operation has changed a plan. Until `planChanged` says what changed, no earlier cached value is used.
 */
export function planTouched(plan: PlanDocument): void {
  const held = heldPlans.get(plan);
  if (held) held.sinceTouched = new Map();
}

/** What a commit found changed under one top-level key of a plan. */
export interface FoundChange {
  /** The records that were added, removed, replaced, moved or changed. */
  readonly records: readonly object[];
  /** Whether all records are still in their old places. */
  readonly isInPlace: boolean;
}

const everyOne = <Kept>(kept: ReadonlyMap<unknown, ReadonlyMap<string, Kept>>): Kept[] =>
  [...kept.values()].flatMap((byKey) => [...byKey.values()]);

/** Reports which top-level keys of a plan have changed. Without `changes`, everything may have. */
export function planChanged(plan: PlanDocument, changes?: ReadonlyMap<string, FoundChange>): void {
  const held = heldPlans.get(plan);
  if (!held) return;
  held.sinceTouched = undefined;
  for (const key of changes?.keys() ?? held.changes.keys()) held.changes.get(key)?.note();
  if (!changes) {
    for (const kept of [held.ofRecords, held.inOrder, held.groups]) kept.clear();
    return;
  }
  const ofRecords = everyOne(held.ofRecords);
  const inOrder = everyOne(held.inOrder);
  const groups = everyOne(held.groups);
  for (const [key, { records, isInPlace }] of changes) {
    const followers = [...inOrder, ...groups.filter(({ collection }) => collection === key)];
    for (const record of records) {
      for (const { values } of ofRecords) values.delete(record);
      for (const { changed } of followers) if (changed.size <= fewRecords) changed.add(record);
    }
    for (const each of inOrder)
      each.isMoved ||= !isInPlace && each.source === plan[key as keyof PlanDocument];
  }
}

const isSameKey = (one: readonly unknown[], other: readonly unknown[]) =>
  one.every((part, at) => part === other[at]);

/**
 * Makes a reader that computes a value from a plan and caches it until something it has read changes. Anything else
 * that the value depends on, such as the day, is passed as an argument too; each combination of arguments is cached
 * separately. `build` must finish its work before it returns: what a lazy part of the value reads later is not noted.
 */
export function derived<Value, Key extends readonly unknown[] = []>(
  build: Build<Key, Value>,
): (plan: PlanDocument, ...key: Key) => Value {
  return (plan, ...key) => {
    const held = heldPlans.get(plan);
    if (!held) return build(plan, ...key);
    const all = held.sinceTouched ?? held.kept;
    const made = all.get(build) ?? new Map<unknown, Kept[]>();
    const alike = made.get(key[0]) ?? [];
    const last = alike.find((each) => isSameKey(each.key, key));
    if (last?.reads.hold) {
      last.reads.noteAll();
      return last.value as Value;
    }
    const { result, reads } = Reads.of(() => build(held.view, ...key));
    const others = alike.filter((each) => each !== last && each.reads.hold);
    all.set(build, made.set(key[0], [...others, { key, value: result, reads }]));
    reads.noteAll();
    return result;
  };
}

/**
 * Makes a reader that computes a value from each record separately. After a change, only the changed records are
 * computed again, unless something else changed that any of them had read. Whatever the values depend on apart from the
 * plan is passed in `key`.
 */
export function derivedOfEach<Item, Value, Key extends readonly unknown[]>(
  recordOf: (item: Item) => object,
  prepare: (plan: PlanDocument, ...key: Key) => (item: Item) => Value,
): (plan: PlanDocument, items: readonly Item[], ...key: Key) => Value[] {
  return (plan, items, ...key) => {
    const held = heldPlans.get(plan);
    if (!held || held.sinceTouched) return items.map(prepare(plan, ...key));
    const all = held.ofRecords.get(prepare) ?? new Map<string, OfRecords>();
    const name = JSON.stringify(key);
    const known = all.get(name);
    const last = known?.reads.hold ? known : undefined;
    const { result, reads } = Reads.of(() => {
      last?.reads.noteAll();
      const workOut = (last?.workOut as ((item: Item) => Value) | undefined) ?? prepare(held.view, ...key);
      const values = last?.values ?? new WeakMap<object, unknown>();
      const found = items.map((item) => {
        const record = recordOf(item);
        const kept = values.get(record) as Value | undefined;
        if (kept !== undefined) return kept;
        const value = workOut(item);
        values.set(record, value);
        return value;
      });
      return { found, workOut, values };
    });
    const { found, ...made } = result;
    const others = last ? all : new Map([...all].filter(([, each]) => each.reads.hold));
    held.ofRecords.set(prepare, others.set(name, { ...made, reads }));
    reads.noteAll();
    return found;
  };
}

/**
 * Makes a reader that sorts the records of a collection. After a change, only the changed records are moved, unless
 * something else changed that any of them had read.
 */
export function derivedInOrder<Item extends object, Entry, Key extends readonly unknown[]>(
  prepare: (plan: PlanDocument, ...key: Key) => RecordOrder<Item, Entry>,
): (
  plan: PlanDocument,
  all: readonly Item[],
  ...key: Key
) => Pick<InOrder<Item, Entry>, 'entries' | 'groups'> {
  return (plan, all, ...key) => {
    const held = heldPlans.get(plan);
    if (!held || held.sinceTouched) return putInOrder(all, prepare(plan, ...key));
    const made = held.inOrder.get(prepare) ?? new Map<string, Ordered>();
    const name = JSON.stringify(key);
    const known = made.get(name);
    const last = known?.reads.hold ? known : undefined;
    const { result, reads } = Reads.of(() => {
      last?.reads.noteAll();
      const order = (last?.order as RecordOrder<Item, Entry> | undefined) ?? prepare(held.view, ...key);
      const isInPlace = last?.source === all && !last.isMoved;
      const moved = last && movedRecords(isInPlace ? all : last.all, all, last.changed);
      return {
        order,
        all: [...all],
        ...(moved
          ? moveInOrder(all, order, last as unknown as InOrder<Item, Entry>, moved)
          : putInOrder(all, order)),
      };
    });
    const others = last ? made : new Map([...made].filter(([, each]) => each.reads.hold));
    const now = { source: all, isMoved: false, reads, changed: new Set<object>() };
    const ordered = { ...result, ...now } as unknown as Ordered;
    held.inOrder.set(prepare, others.set(name, ordered));
    reads.noteAll();
    return result;
  };
}

type RecordIn<Name extends keyof PlanDocument> =
  NonNullable<PlanDocument[Name]> extends readonly (infer Item)[] ? Item & object : never;

/**
 * Makes a reader that finds the records of a collection by keys computed from each record. After a change, only the
 * changed records are looked at, unless something else changed that any of them had read.
 */
export function derivedGroups<Name extends keyof PlanDocument, Key, Of extends readonly unknown[] = []>(
  collection: Name,
  prepare: (plan: PlanDocument, ...of: Of) => (record: RecordIn<Name>) => readonly Key[],
): (plan: PlanDocument, ...of: Of) => RecordGroups<Key, RecordIn<Name>> {
  type Groups = RecordGroups<Key, RecordIn<Name>>;
  const recordsOf = (plan: PlanDocument) => (plan[collection] ?? []) as unknown as readonly RecordIn<Name>[];
  const madeAnew = derived(
    (plan, ...of: Of): Groups => new RecordGroups(recordsOf(plan), prepare(plan, ...of)),
  );
  return (plan, ...of) => {
    const held = heldPlans.get(plan);
    if (!held || held.sinceTouched) return madeAnew(plan, ...of);
    const all = recordsOf(held.view);
    const made = held.groups.get(prepare) ?? new Map<string, Grouped>();
    const name = JSON.stringify(of);
    const known = made.get(name);
    const last = known?.reads.hold && known.changed.size <= fewRecords ? known : undefined;
    const groups = last?.groups as Groups | undefined;
    if (groups && last?.changed.size === 0) {
      last.reads.noteAll();
      return groups;
    }
    const { result, reads } = Reads.of(() => {
      if (!groups) return new RecordGroups(all, prepare(held.view, ...of));
      last?.reads.noteAll();
      groups.move(last?.changed as Set<RecordIn<Name>>, all);
      return groups;
    });
    const others = last ? made : new Map([...made].filter(([, each]) => each.reads.hold));
    held.groups.set(prepare, others.set(name, { collection, groups: result, reads, changed: new Set() }));
    reads.noteAll();
    return result;
  };
}
