/**
 * The records of a collection, grouped by key and in the collection's order. After a change, only changed records are
 * moved.
 */
export class RecordGroups<Key, Item> {
  readonly #keysOf: (record: Item) => readonly Key[];
  readonly #keys = new Map<Item, readonly Key[]>();
  // Groups are replaced, never changed in place, so that callers can keep a group they were given.
  readonly #groups = new Map<Key, readonly Item[]>();
  /** The keys that belong to more than one record. */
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

  /** The records with this key, or undefined if there are none. */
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

  /** Regroups the records that have changed; `all` is the collection as it is now. */
  move(records: Iterable<Item>, all: readonly Item[]): void {
    // All of them are taken out first, because deleted records have no place to compare the others with.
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

/** A group with a record inserted where it belongs in the collection's order. */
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
