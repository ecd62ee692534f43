import type { ElementKey } from '#plan/document/change-types.ts';

type Fields = Record<string, unknown>;

/** The text that identifies an element within its collection. */
export function identityOf(by: ElementKey, element: unknown): string {
  const fields = element as Fields;
  if (by === 'mark') return `${fields.habitId}|${fields.date}`;
  return String(by === 'week' ? fields.weekStart : fields.id);
}

/** Where two collections differ: nearly always, all records before and behind one place are the same. */
export function changedRange(was: readonly object[], is: readonly object[]) {
  let start = 0;
  while (start < is.length && was[start] === is[start]) start++;
  let [oldEnd, newEnd] = [was.length, is.length];
  while (oldEnd > start && newEnd > start && was[oldEnd - 1] === is[newEnd - 1]) {
    oldEnd--;
    newEnd--;
  }
  return { start, oldEnd, newEnd };
}

/** What happened to one record of a collection. */
interface RecordChange {
  readonly id: string;
  /** Missing when the record was added. */
  readonly was?: object;
  /** Missing when the record was removed. */
  readonly is?: object;
  /** Its position before; -1 when it was added. */
  readonly index: number;
  /** Its position now; -1 when it was removed. */
  readonly place: number;
}

/**
 * What happened to the records of a collection: first to those that are still there, then to the removed ones. A copy
 * in the place of a record counts as a change, even if it has the same content.
 */
export function changesOfList(by: ElementKey, was: readonly object[], is: readonly object[]): RecordChange[] {
  const { start, oldEnd, newEnd } = changedRange(was, is);
  const known = new Map(
    was
      .slice(start, oldEnd)
      .map((record, offset) => [identityOf(by, record), { record, index: start + offset, isGone: true }]),
  );
  const changes: RecordChange[] = [];
  is.slice(start, newEnd).forEach((record, offset) => {
    const id = identityOf(by, record);
    // In a damaged plan, several records can have one id. If one of them was there before, none counts as added.
    const old = known.get(id);
    if (old) old.isGone = false;
    if (old?.record === record) return;
    const index = old?.index ?? -1;
    changes.push({ id, is: record, place: start + offset, index, ...(old && { was: old.record }) });
  });
  for (const [id, { record, index, isGone }] of known) {
    if (isGone) changes.push({ id, was: record, index, place: -1 });
  }
  return changes;
}

/** Whether the records that are in both collections are still in the same order. */
export function keepsOrder(by: ElementKey, was: readonly object[], is: readonly object[]): boolean {
  const { start, oldEnd, newEnd } = changedRange(was, is);
  const [old, now] = [was.slice(start, oldEnd), is.slice(start, newEnd)].map((records) =>
    records.map((record) => identityOf(by, record)),
  );
  const [before, after] = [new Set(old), new Set(now)];
  const [stayed, kept] = [old?.filter((id) => after.has(id)), now?.filter((id) => before.has(id))];
  return stayed?.every((id, place) => id === kept?.[place]) ?? true;
}
