import { Changes, noteRead, Reads } from '#foundation/reads.ts';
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

/** Makes of a plan what is kept until the plan changes. */
type Build<Key extends readonly unknown[], Value> = (plan: PlanDocument, ...key: Key) => Value;

/** What was made for one key. */
interface Kept {
  key: readonly unknown[];
  value: unknown;
  reads: Reads;
}

/** A plan that a store holds. */
interface HeldPlan {
  /** The same plan; what is read of it is noted, collection by collection. */
  readonly view: PlanDocument;
  readonly changes: Map<PropertyKey, Changes>;
  /** What was made of it. */
  readonly kept: Made;
  /** What was made since an operation has changed something that no commit has looked at yet. */
  sinceTouched: Made | undefined;
  /** What was worked out of single records, by what works it out and by its key. */
  readonly ofRecords: Map<unknown, Map<string, OfRecords>>;
  /** Records in order, by what tells the order and by its key. */
  readonly inOrder: Map<unknown, Map<string, Ordered>>;
  /** Records by their keys, by what tells those and by its own key. */
  readonly groups: Map<unknown, Map<string, Grouped>>;
}

/** What was worked out of records, each by itself. */
interface OfRecords {
  readonly workOut: (item: never) => unknown;
  readonly values: WeakMap<object, unknown>;
  /** What any of them has read beside the record itself. */
  reads: Reads;
}

/** The records of a collection in an order of their own. */
interface Ordered extends InOrder<object, unknown> {
  readonly order: RecordOrder<object, unknown>;
  /** The collection, and a copy of what it was then. */
  readonly source: readonly object[];
  readonly all: readonly object[];
  /** Whether records were added to it, removed or moved since. */
  isMoved: boolean;
  /** What any of them has read beside the record itself. */
  readonly reads: Reads;
  /** The records that have changed since. */
  readonly changed: Set<object>;
}

/** The records of a collection by their keys. */
interface Grouped {
  readonly collection: string;
  readonly groups: unknown;
  /** What the keys of any of them were read from beside the record itself. */
  readonly reads: Reads;
  /** The records that have changed since. */
  readonly changed: Set<object>;
}

/** By what made it and the first part of its key; few share that. */
type Made = Map<unknown, Map<unknown, Kept[]>>;

// Only these are remembered for: a store tells of every change, anybody else may change a plan without a word.
const heldPlans = new WeakMap<PlanDocument, HeldPlan>();

/** Lets what is worked out of a plan be kept from now on, because a store tells of its changes. */
export function holdPlan(plan: PlanDocument): void {
  const changes = new Map<PropertyKey, Changes>();
  const view = new Proxy(plan, {
    get(target, key) {
      let ofKey = changes.get(key);
      if (!ofKey) {
        ofKey = new Changes();
        changes.set(key, ofKey);
      }
      noteRead(ofKey);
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

/** The plan as drawings see it: what they read of it is noted. */
export function readablePlan(plan: PlanDocument): PlanDocument {
  return heldPlans.get(plan)?.view ?? plan;
}

/** Tells that an operation has changed a plan: until `planChanged` says where, nothing made before is used. */
export function planTouched(plan: PlanDocument): void {
  const held = heldPlans.get(plan);
  if (held) held.sinceTouched = new Map();
}

/** What a commit has found changed in a top-level value of a plan. */
export interface FoundChange {
  /** The records that were added, removed, replaced or moved, or are no longer what they were. */
  readonly records: readonly object[];
  /** Whether all records stand where they stood. */
  readonly isInPlace: boolean;
}

const everyOne = <Kept>(kept: ReadonlyMap<unknown, ReadonlyMap<string, Kept>>): Kept[] =>
  [...kept.values()].flatMap((byKey) => [...byKey.values()]);

/** Tells what of a plan has changed, by its top-level keys; without that, that all may have. */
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
 * Makes a reader that works something out of a plan once, and keeps it until something changes that it has read. What
 * else it depends on, such as the day, is given to it as well; it is kept for each of these. What it gives is complete:
 * anything in it that is worked out later would have been read by nobody.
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
 * Makes a reader that works something out of each record by itself, and keeps that until the record changes or anything
 * else does that was read for one of them: after a change, only the records that changed are looked at. What it goes by
 * beside the plan is said by a key.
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
 * Makes a reader that puts the records of a collection in order. After a change it moves only the records that changed,
 * unless something else did that was read for one of them.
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
        ...(moved
          ? moveInOrder(all, order, last as unknown as InOrder<Item, Entry>, moved)
          : putInOrder(all, order)),
      };
    });
    const others = last ? made : new Map([...made].filter(([, each]) => each.reads.hold));
    const now = { source: all, all: [...all], isMoved: false, reads, changed: new Set<object>() };
    const ordered = { ...result, ...now } as unknown as Ordered;
    held.inOrder.set(prepare, others.set(name, ordered));
    reads.noteAll();
    return result;
  };
}

type RecordIn<Name extends keyof PlanDocument> =
  NonNullable<PlanDocument[Name]> extends readonly (infer Item)[] ? Item & object : never;

/**
 * Makes a reader that finds the records of a collection by keys that each of them has. After a change it looks only at the
 * records that changed, unless something else did that was read for one of them.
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
