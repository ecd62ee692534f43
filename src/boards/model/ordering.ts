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

/** Items in a saved order of their keys; those that it does not name follow as they were. */
export function applySequence<Item>(
  items: readonly Item[],
  saved: readonly string[] | undefined,
  keyOf: (item: Item) => string,
): Item[] {
  if (!saved?.length) return [...items];
  const places = new Map(saved.map((key, place) => [key, place]));
  return sortedBy(items, (item) => places.get(keyOf(item)) ?? saved.length, compareKeys);
}

/** Keys with one of them put before another, or at the end. */
export function moveInSequence(
  keys: readonly string[],
  key: string,
  before: string | null | undefined,
): string[] {
  const moved = keys.filter((each) => each !== key);
  const place = before ? moved.indexOf(before) : -1;
  moved.splice(place < 0 ? moved.length : place, 0, key);
  return moved;
}
