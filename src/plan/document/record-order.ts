import { RecordGroups } from './record-groups.ts';

// A collection of thousands of records is sorted once. After that only changed records are moved, by comparing
// positions in arrays: reading every record again would cost more than everything else together.

/** How to sort records: what is computed from each of them, and how the results are compared. */
export interface RecordOrder<Item, Entry> {
  /** Computes what a record is sorted by. Undefined leaves the record out. */
  entryOf(record: Item): Entry | undefined;
  compare(a: Entry, b: Entry): number;
  /** The keys under which `groups` lists an entry; not needed if nobody looks entries up by key. */
  keysOf?(entry: Entry): readonly string[];
}

/** The records of a collection, sorted by a `RecordOrder`. */
export interface InOrder<Item, Entry> {
  /** The sorted records, without those that were left out. */
  readonly records: readonly Item[];
  /** Their entries, at the same positions. */
  readonly entries: readonly Entry[];
  readonly groups: RecordGroups<string, Entry>;
}

const noKeys = (): readonly string[] => [];

/** If more records than this have changed, sorting everything again is just as fast. */
export const fewRecords = 50;

/**
 * The records that were changed, added, removed or moved within a collection; undefined if there are too many of them.
 */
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

/** Sorts the records of a collection. Equal ones keep the order of the collection. */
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

/** Sorts a collection again in which only the records in `moved` can be out of order. */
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
      // Equal records keep the order of the collection.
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
