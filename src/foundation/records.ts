interface Identified {
  id: string;
}

const positions = new WeakMap<readonly Identified[], Map<string, number>>();

/** By how many places a record may have moved before the positions of all records are determined again. */
const nearby = 32;

/** The position of a record that has moved a little from `place`; -1 if it isn't found there. */
function positionNear(records: readonly Identified[], place: number, id: string): number {
  for (let away = 0; away <= nearby; away++) {
    if (records[place + away]?.id === id) return place + away;
    if (away <= place && records[place - away]?.id === id) return place - away;
  }
  return -1;
}

/**
 * The position of the record with an id; -1 if there is none.
 *
 * Positions are cached for each array and checked before use, so the array may change in any way. Only a record that
 * has moved far, and an unknown id, cost a search through the array.
 */
export function placeOfId(records: readonly Identified[], id: string): number {
  const known = positions.get(records);
  // A record without a known position is probably new, and new records are mostly put first.
  const place = known?.get(id) ?? 0;
  const near = positionNear(records, place, id);
  if (near >= 0) {
    if (near !== place) known?.set(id, near);
    return near;
  }
  const found = records.findIndex((record) => record.id === id);
  if (found >= 0) positions.set(records, new Map(records.map((record, index) => [record.id, index])));
  return found;
}

/** Finds a record by its id. */
export function recordById<T extends Identified>(
  records: readonly T[] | undefined,
  id: string | null | undefined,
): T | undefined {
  return records && id ? records[placeOfId(records, id)] : undefined;
}

/**
 * A record as it is now, for functions that run later than it was read, such as at a press. If it is gone, it is given
 * back as it was.
 */
export const latest = <T extends Identified>(records: readonly T[] | undefined, record: T): T =>
  recordById(records, record.id) ?? record;
