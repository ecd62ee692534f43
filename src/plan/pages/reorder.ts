interface Ordered {
  id: string;
  order: number;
}

/**
 * Where an item lands that is dropped before the item at `to`. Taking it out of the same list first moves
 * everything behind it up by one.
 */
export function dropIndex(from: number, to: number, sameList = true): number {
  return Math.max(0, sameList && to > from ? to - 1 : to);
}

/** The items that the one at `from` passes when it is dropped before the item at `to`. */
export function passedItems<T>(list: readonly T[], from: number, to: number): readonly T[] {
  return to > from ? list.slice(from + 1, to) : list.slice(to, from);
}

/** A list with one of its items at another place; a list without that item is given back as it is. */
export function moveInList<T>(list: readonly T[], item: T, index: number): readonly T[] {
  const from = list.indexOf(item);
  if (from < 0) return list;
  const moved = list.toSpliced(from, 1);
  moved.splice(Math.max(0, index), 0, item);
  return moved;
}

/**
 * The `order` of each record after arranging them in the sequence of `ids`; those missing there come last. The records
 * only exchange the values that they have, so a part of a list can be rearranged without touching the rest.
 */
export function orderValuesFor(records: readonly Ordered[], ids: readonly string[]): Map<string, number> {
  const values = records.map(({ order }) => order).sort((a, b) => a - b);
  const known = new Set(records.map(({ id }) => id));
  const sequence = new Set([...ids.filter((id) => known.has(id)), ...known]);
  return new Map([...sequence].map((id, index) => [id, values[index] ?? index]));
}

/** The `order` of each record after one of them was dropped before the record at `index`. */
export function reorderValues(records: readonly Ordered[], id: string, index: number): Map<string, number> {
  const ids = records.map((record) => record.id);
  const from = ids.indexOf(id);
  if (from < 0) return new Map();
  return orderValuesFor(records, moveInList(ids, id, dropIndex(from, index)));
}
