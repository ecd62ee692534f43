import { recordById } from '#foundation/records.ts';
import type { LaneSummary } from './share-state.ts';
import { stableHash } from './stable-hash.ts';

/** A fingerprint of a column without its position. */
const fingerprintOf = ({ name, done, rule }: LaneSummary) => stableHash({ name, done: Boolean(done), rule });

/**
 * Merges the columns of a list after the owner and a co-owner have both changed them, starting from the same ones. The
 * order is the co-owner's, with new columns of the owner at the end. If both have changed a column, the co-owner's
 * version is kept.
 */
export function mergeSharedLanes(
  base: readonly LaneSummary[],
  mine: readonly LaneSummary[],
  theirs: readonly LaneSummary[],
): LaneSummary[] {
  const arranged = theirs.toSorted((a, b) => a.order - b.order);
  const kept = arranged.flatMap((lane) => {
    const before = recordById(base, lane.id);
    return before && fingerprintOf(before) === fingerprintOf(lane) ? (recordById(mine, lane.id) ?? []) : lane;
  });
  const added = mine.filter(({ id }) => !recordById(base, id) && !recordById(theirs, id));
  return [...kept, ...added].map((lane, order) => ({ ...lane, order }));
}
