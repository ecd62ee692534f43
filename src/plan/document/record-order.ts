import { RecordGroups } from './record-groups.ts';

// A collection of thousands of records is put in order once. After that only those that changed are moved, by looking at
// places in lists: opening every record costs more than all the rest.

/** A way of putting records in order, by what is worked out of each. */
export interface RecordOrder<Item, Entry> {
  /** What is worked out of a record; nothing leaves it out. */
  entryOf(record: Item): Entry | undefined;
  compare(a: Entry, b: Entry): number;
  /** The keys under which it is found; none, if nobody asks for that. */
  keysOf?(entry: Entry): readonly string[];
}

/** The records of a collection in such an order. */
export interface InOrder<Item, Entry> {
  /** Those that were not left out. */
  readonly records: readonly Item[];
  /** What was worked out of them, in the same places. */
  readonly entries: readonly Entry[];
  readonly groups: RecordGroups<string, Entry>;
}

const noKeys = (): readonly string[] => [];

/** From more changes on, putting all in order anew is no slower. */
export const fewRecords = 50;

/** The records that have changed, come, gone or moved within a collection, if they are few. */
export function movedRecords<Item>(
  was: readonly Item[],
  is: readonly Item[],
  changed: ReadonlySet<unknown>,
): ReadonlySet<Item> | undefined {
  let start = was === is ? is.length : 0;
  while (start < is.length && was[start] === is[start]) start++;
  let [oldEnd, newEnd] = [was.length, is.length];
  while (oldEnd > start && newEnd > start && was[oldEnd - 1] === is[newEnd - 1]) {
    oldEnd--;
    newEnd--;
  }
  if (changed.size + oldEnd + newEnd - 2 * start > fewRecords) return undefined;
  return new Set([
    ...(changed as ReadonlySet<Item>),
    ...was.slice(start, oldEnd),
    ...is.slice(start, newEnd),
  ]);
}

/** Puts the records of a collection in order; what is equal stands as it does there. */
export function putInOrder<Item, Entry>(
  all: readonly Item[],
  order: RecordOrder<Item, Entry>,
): InOrder<Item, Entry> {
  const found = all.flatMap((record) => {
    const entry = order.entryOf(record);
    return entry === undefined ? [] : [{ record, entry }];
  });
  found.sort((a, b) => order.compare(a.entry, b.entry));
  const entries = found.map(({ entry }): Entry => entry);
  const groups = new RecordGroups(entries, order.keysOf ?? noKeys);
  return { records: found.map(({ record }) => record), entries, groups };
}

/** The same, when everything but some records stands in order already. */
export function moveInOrder<Item, Entry>(
  all: readonly Item[],
  order: RecordOrder<Item, Entry>,
  last: InOrder<Item, Entry>,
  moved: ReadonlySet<Item>,
): InOrder<Item, Entry> {
  const records = [...last.records];
  const entries = [...last.entries];
  const changed: Entry[] = [];
  for (const record of moved) {
    const at = records.indexOf(record);
    if (at < 0) continue;
    records.splice(at, 1);
    changed.push(...entries.splice(at, 1));
  }
  for (const record of moved) {
    const place = all.indexOf(record);
    const entry = place < 0 ? undefined : order.entryOf(record);
    if (entry === undefined) continue;
    let [from, to] = [0, records.length];
    while (from < to) {
      const middle = (from + to) >> 1;
      // What is equal stands as it does in the collection.
      const compared =
        order.compare(entry, entries[middle] as Entry) || place - all.indexOf(records[middle] as Item);
      if (compared < 0) to = middle;
      else from = middle + 1;
    }
    records.splice(from, 0, record);
    entries.splice(from, 0, entry);
    changed.push(entry);
  }
  last.groups.move(changed, entries);
  return { records, entries, groups: last.groups };
}
