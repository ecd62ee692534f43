interface Identified {
  id: string;
}

const positions = new WeakMap<readonly Identified[], Map<string, number>>();

/**
 * Finds a record by its id.
 *
 * Positions are cached for each array and checked before use, so the array may change in any way. Only a changed
 * position or an unknown id costs a search through the array.
 */
export function recordById<T extends Identified>(
  records: readonly T[] | undefined,
  id: string | null | undefined,
): T | undefined {
  if (!records || !id) return undefined;
  const position = positions.get(records)?.get(id);
  if (position !== undefined) {
    // A record before this one may have been added or removed since.
    for (const near of [position, position + 1, position - 1])
      if (records[near]?.id === id) return records[near];
  }
  const found = records.findIndex((record) => record.id === id);
  if (found < 0) return undefined;
  positions.set(records, new Map(records.map((record, index) => [record.id, index])));
  return records[found];
}
