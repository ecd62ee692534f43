interface Identified {
  id: string;
}

const positions = new WeakMap<readonly Identified[], Map<string, number>>();

/**
 * The record with an id, or none.
 *
 * Positions are remembered per array and tested on use, so the array may change in any way; only an id that is
 * not there costs a walk through the array.
 */
export function recordById<T extends Identified>(
  records: readonly T[] | undefined,
  id: string | null | undefined,
): T | undefined {
  if (!records || !id) return undefined;
  const position = positions.get(records)?.get(id);
  if (position !== undefined) {
    // One record may have come or gone before it since.
    for (const near of [position, position + 1, position - 1])
      if (records[near]?.id === id) return records[near];
  }
  const found = records.findIndex((record) => record.id === id);
  if (found < 0) return undefined;
  positions.set(records, new Map(records.map((record, index) => [record.id, index])));
  return records[found];
}
