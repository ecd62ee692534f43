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

/**
 * Sorts a list that changes a little at a time. It begins with the order that the list had last, in which nearly
 * everything is in its place; equal keys keep the order of the list.
 */
export class Resorter<Item extends { id: string }> {
  #ids: readonly string[] = [];
  /** The places in the list of what it gave last. */
  #order: readonly number[] = [];

  /** The items by their keys, which stand in the same places. */
  sortedBy<Key>(items: readonly Item[], keys: readonly Key[], compare: (a: Key, b: Key) => number): Item[] {
    const order = this.#lastOrder(items);
    order.sort((a, b) => compare(keys[a] as Key, keys[b] as Key) || a - b);
    this.#ids = items.map(({ id }) => id);
    this.#order = order;
    return order.map((at) => items[at] as Item);
  }

  /** The places of all items in the order of last time, those that are new at the end. */
  #lastOrder(items: readonly Item[]): number[] {
    const was = this.#ids;
    let same = 0;
    while (same < items.length && items[same]?.id === was[same]) same++;
    const shorter = Math.min(items.length, was.length);
    let sameEnd = 0;
    while (
      sameEnd < shorter - same &&
      items[items.length - 1 - sameEnd]?.id === was[was.length - 1 - sameEnd]
    ) {
      sameEnd++;
    }
    const moved = items.length - was.length;
    const order: number[] = [];
    for (const at of this.#order) {
      if (at < same) order.push(at);
      else if (at >= was.length - sameEnd) order.push(at + moved);
    }
    for (let at = same; at < items.length - sameEnd; at++) order.push(at);
    return order;
  }
}
