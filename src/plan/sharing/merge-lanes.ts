import { recordById } from '#foundation/records.ts';
import type { LaneSummary } from '#plan/sync/share-state.ts';
import { stableHash } from './stable-hash.ts';

/** All about a column but its place. */
const printOf = ({ name, done, rule }: LaneSummary) => stableHash({ name, done: Boolean(done), rule });

/**
 * The columns of a list that a co-owner has arranged, in their order, with what the owner did meanwhile, both going on
 * from the same columns: new ones of the owner stand last. Of a column that both changed, the co-owner's version stays.
 */
export function mergeSharedLanes(
  base: readonly LaneSummary[],
  mine: readonly LaneSummary[],
  theirs: readonly LaneSummary[],
): LaneSummary[] {
  const arranged = theirs.toSorted((a, b) => a.order - b.order);
  const kept = arranged.flatMap((lane) => {
    const before = recordById(base, lane.id);
    return before && printOf(before) === printOf(lane) ? (recordById(mine, lane.id) ?? []) : lane;
  });
  const added = mine.filter(({ id }) => !recordById(base, id) && !recordById(theirs, id));
  return [...kept, ...added].map((lane, order) => ({ ...lane, order }));
}
