/** A list with one of its items changed for the one `step` places away; none when there is nothing to change. */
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

/** Gives records the order in which they stand, without gaps. */
export function numberRecords(records: readonly { order: number }[]): void {
  records.forEach((record, position) => {
    record.order = position;
  });
}

/** Moves a record `step` places in the order of its neighbours and numbers them; false when it can't go there. */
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
