import { groupings } from '#plan/boards/column-groupings.ts';
import { applySequence } from '#plan/boards/saved-order.ts';
import type { FeedColumn } from './feed-columns.ts';
import type { FeedSpec } from './feed-spec.ts';

/** The columns that a box shows without items, too, though sections by the same grouping are left out then. */
function standingColumns({ group, kinds }: Pick<FeedSpec, 'group' | 'kinds'>) {
  const { itemKind, goalCategory } = groupings;
  if (group === 'visionStage') return goalCategory.columns();
  return group === 'type' ? itemKind.columns().filter(({ id }) => id !== 'vision' && kinds.includes(id)) : [];
}

/**
 * The columns as a Feed Box shows them: in the person's own order, and with those that are shown even when they are
 * empty.
 */
export function shownFeedColumns(
  columns: readonly FeedColumn[],
  spec: Pick<FeedSpec, 'group' | 'kinds' | 'groupOrder' | 'seqs'>,
): FeedColumn[] {
  const { group, groupOrder, seqs } = spec;
  const standing = standingColumns(spec).map(
    ({ id, label }) =>
      columns.find(({ key }) => key === id) ?? {
        key: id,
        label,
        items: [],
        droppable: group === 'visionStage',
      },
  );
  const shown = [...standing, ...columns.filter((column) => !standing.includes(column))];
  return groupOrder || group === 'columns' ? shown : applySequence(shown, seqs?.[group], ({ key }) => key);
}
