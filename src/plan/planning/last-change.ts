import type { IsoTime } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import type { ChangeEntry } from '#plan/document/change-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

interface Stamped {
  readonly id: string;
  readonly updatedAt?: IsoTime;
}

/**
 * What is undone gets a new stamp, because syncing needs one, although nobody has looked at it again. For as long as
 * the page is open, this has the time of the change before, by the id and the new stamp of the record.
 */
const changedBefore = new Map<string, IsoTime | undefined>();

const keyOf = ({ id, updatedAt }: Stamped) => `${id}@${updatedAt}`;

/** When somebody last changed a record. Undoing a change leaves the time of the one before. */
export function lastChangedAt(record: Stamped): IsoTime | undefined {
  const key = keyOf(record);
  return changedBefore.has(key) ? changedBefore.get(key) : record.updatedAt;
}

/**
 * Finds out when the records were last changed that an undo is about to bring back. The function that it returns is to
 * be called after the undo, and remembers that.
 */
export function keepLastChanges(plan: PlanDocument, changes: readonly ChangeEntry[]): () => void {
  const items = changes.filter((change) => change.k === 'item').filter(({ before }) => before);
  const found = items.map(({ key, id, before, after }) => {
    const find = () => recordById(plan[key as keyof PlanDocument] as Stamped[] | undefined, id);
    const now = find();
    const current = now && lastChangedAt(now);
    const isLast = !now || current === (after as Stamped | undefined)?.updatedAt;
    return { find, at: isLast ? lastChangedAt(before as Stamped) : current };
  });
  return () => {
    for (const { find, at } of found) {
      const record = find();
      if (record) changedBefore.set(keyOf(record), at);
    }
  };
}
