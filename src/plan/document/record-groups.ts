/** Records by their keys, in the order of their collection. After a change, only the records that changed are moved. */
export class RecordGroups<Key, Item> {
  readonly #keysOf: (record: Item) => readonly Key[];
  readonly #keys = new Map<Item, readonly Key[]>();
  // A group is replaced whole: whoever has been given one keeps it as it was.
  readonly #groups = new Map<Key, readonly Item[]>();
  /** The keys that more than one record has. */
  readonly #shared = new Set<Key>();

  constructor(all: readonly Item[], keysOf: (record: Item) => readonly Key[]) {
    this.#keysOf = keysOf;
    const groups = new Map<Key, Item[]>();
    for (const record of all) {
      const keys = keysOf(record);
      if (keys.length > 0) this.#keys.set(record, keys);
      for (const key of keys) {
        const group = groups.get(key);
        if (!group) groups.set(key, [record]);
        else if (group.push(record) === 2) this.#shared.add(key);
      }
    }
    this.#groups = groups;
  }

  /** The records that have a key; none have `undefined`. */
  get(key: Key): readonly Item[] | undefined {
    return this.#groups.get(key);
  }

  /** All keys that any record has. */
  keys(): Iterable<Key> {
    return this.#groups.keys();
  }

  /** All groups of more than one record. */
  get shared(): (readonly Item[])[] {
    return [...this.#shared].map((key) => this.#groups.get(key) ?? []);
  }

  /** Brings some records up to date; `all` is the collection as it is now. */
  move(records: Iterable<Item>, all: readonly Item[]): void {
    // First, because a record that has gone has no place among the others.
    for (const record of records) {
      for (const key of this.#keys.get(record) ?? []) {
        this.#put(key, this.#groups.get(key)?.filter((other) => other !== record) ?? []);
      }
      this.#keys.delete(record);
    }
    for (const record of records) {
      const place = all.indexOf(record);
      const keys = place < 0 ? [] : this.#keysOf(record);
      if (keys.length > 0) this.#keys.set(record, keys);
      for (const key of keys) this.#put(key, withRecord(this.#groups.get(key) ?? [], record, place, all));
    }
  }

  #put(key: Key, group: readonly Item[]): void {
    if (group.length > 0) this.#groups.set(key, group);
    else this.#groups.delete(key);
    if (group.length > 1) this.#shared.add(key);
    else this.#shared.delete(key);
  }
}

/** A group with a record at its place among those that stand in the order of a collection. */
function withRecord<Item>(
  group: readonly Item[],
  record: Item,
  place: number,
  all: readonly Item[],
): readonly Item[] {
  let [from, to] = [0, group.length];
  while (from < to) {
    const middle = (from + to) >> 1;
    if (place < all.indexOf(group[middle] as Item)) to = middle;
    else from = middle + 1;
  }
  return group.toSpliced(from, 0, record);
}
