/** Groups items that can have several keys. Keys and items are in the order in which they first appear. */
export function groupByEach<Item, Key>(
  items: Iterable<Item>,
  keysOf: (item: Item, place: number) => Iterable<Key>,
): Map<Key, Item[]> {
  const groups = new Map<Key, Item[]>();
  let place = 0;
  for (const item of items) {
    for (const key of keysOf(item, place++)) {
      const group = groups.get(key);
      if (group) group.push(item);
      else groups.set(key, [item]);
    }
  }
  return groups;
}

/** Groups items by their key. Keys and items are in the order in which they first appear. */
export function groupBy<Item, Key>(items: Iterable<Item>, keyOf: (item: Item) => Key): Map<Key, Item[]> {
  return groupByEach(items, (item) => [keyOf(item)]);
}
