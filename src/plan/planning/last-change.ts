import type { IsoTime } from '#foundation/basic-types.ts';
import { dateKeyOf, daysBetween, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { ChangeEntry } from '#plan/document/change-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';

interface Stamped {
  readonly id: string;
  readonly updatedAt?: IsoTime;
}

/** The collections in which reviews look for what nobody has changed for a while. */
const reviewed: ReadonlySet<string> = new Set(['tasks', 'projects', 'goals', 'habits', 'pillars']);

/** No section of a review asks for a longer time without changes. */
const longestStaleDays = 90;

const never: IsoTime = new Date(0).toISOString();

/**
 * What is undone gets a new stamp, because syncing needs one, although nobody has looked at it again. Under this key,
 * `reviewedAt` has the time of the change before.
 */
const undoneKey = ({ id, updatedAt }: Stamped) => `${id}@${updatedAt}`;

/** When somebody last changed a record. Undoing a change leaves the time of the one before. */
export function lastChangedAt({ reviewedAt }: PlanDocument, record: Stamped): IsoTime | undefined {
  return reviewedAt?.[undoneKey(record)] ?? record.updatedAt;
}

/** When the records were last changed that an undo brings back, by their ids. To be asked before the undo. */
export function changedBeforeUndo(
  plan: PlanDocument,
  changes: readonly ChangeEntry[],
): ReadonlyMap<string, IsoTime> {
  const times = new Map<string, IsoTime>();
  for (const change of changes) {
    if (change.k !== 'item' || !change.before || !reviewed.has(change.key)) continue;
    const { key, id, before, after } = change;
    const now = recordById(plan[key as keyof PlanDocument] as Stamped[] | undefined, id);
    const current = now && lastChangedAt(plan, now);
    const isLast = !now || current === (after as Stamped | undefined)?.updatedAt;
    times.set(id, (isLast ? lastChangedAt(plan, before as Stamped) : current) ?? never);
  }
  return times;
}

/** Keeps when records were last changed that an undo has brought back and stamped anew. */
export function keepLastChanges(
  { reviewedAt }: PlanDocument,
  records: readonly Stamped[],
  times: ReadonlyMap<string, IsoTime>,
): void {
  for (const record of records) {
    const time = times.get(record.id);
    if (time) reviewedAt[undoneKey(record)] = time;
  }
  const today = todayKey();
  for (const [key, time] of Object.entries(reviewedAt)) {
    const stamp = key.split('@')[1];
    if (!stamp) continue;
    const day = dateKeyOf(stamp);
    // Only steps of this day still look at times of the same day.
    const isSpent = day === dateKeyOf(time) && day !== today;
    if (isSpent || daysBetween(day, today) > longestStaleDays) delete reviewedAt[key];
  }
}
