/** Sorts names in the alphabetical order of the person's language. */
export const compareNames = new Intl.Collator().compare;

/** Sorts ids, days and times by character code, and numbers by size. */
export function compareKeys(a: string | number, b: string | number): number {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}

/** Returns a sorted copy. The key of each item is computed only once, and items with equal keys keep their order. */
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

/**
 * An order number that comes after all records. It is based on the highest number, because records may have been
 * deleted.
 */
export function orderAfter(records: readonly { order: number }[]): number {
  return records.reduce((next, { order }) => (order >= next ? order + 1 : next), records.length);
}
