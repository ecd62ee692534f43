/** Orders names as a person reads them. */
export const compareNames = new Intl.Collator().compare;

/** Orders ids, days and times by their characters, and numbers by size. */
export function compareKeys(a: string | number, b: string | number): number {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}

/** A copy sorted by a key that is worked out once for each item; equal keys keep their order. */
export function sortedBy<Item, Key>(
  items: readonly Item[],
  keyOf: (item: Item) => Key,
  compare: (a: Key, b: Key) => number,
): Item[] {
  return items
    .map((item) => ({ item, key: keyOf(item) }))
    .sort((a, b) => compare(a.key, b.key))
    .map(({ item }) => item);
}

/** An order behind that of all records, also where some were deleted since and their number is lower. */
export function orderAfter(records: readonly { order: number }[]): number {
  return records.reduce((next, { order }) => (order >= next ? order + 1 : next), records.length);
}
