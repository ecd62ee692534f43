/**
 * A copy of a list in which an item has changed places with the one `step` places away; undefined if there is none
 * there.
 */
export function swapWithNeighbour<T extends { id: string }>(
  list: readonly T[],
  id: string,
  step: number,
): T[] | undefined {
  const from = list.findIndex((item) => item.id === id);
  const item = list[from];
  const other = list[from + step];
  if (!item || !other || item === other) return undefined;
  return list.with(from, other).with(from + step, item);
}

/** Numbers records from 0 by their position in the array. */
export function numberRecords(records: readonly { order: number }[]): void {
  records.forEach((record, position) => {
    record.order = position;
  });
}

/** Swaps a record with the one `step` places away in their order, and renumbers them; false if there is none there. */
export function stepRecord(
  records: readonly { id: string; order: number }[],
  id: string,
  step: number,
): boolean {
  const moved = swapWithNeighbour(
    records.toSorted((a, b) => a.order - b.order),
    id,
    step,
  );
  if (moved) numberRecords(moved);
  return Boolean(moved);
}
