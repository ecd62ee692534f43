import { compareKeys, sortedBy } from '#foundation/ordering.ts';

/** Items sorted by a saved order of their keys. Those that are not in it follow in their old order. */
export function applySequence<Item>(
  items: readonly Item[],
  saved: readonly string[] | undefined,
  keyOf: (item: Item) => string,
): Item[] {
  if (!saved?.length) return [...items];
  const places = new Map(saved.map((key, place) => [key, place]));
  return sortedBy(items, (item) => places.get(keyOf(item)) ?? saved.length, compareKeys);
}

/** Keys with one of them moved before another, or to the end. */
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
