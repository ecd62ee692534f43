import { groupings } from '#plan/boards/column-groupings.ts';
import { applySequence } from '#plan/boards/saved-order.ts';
import type { FeedColumn } from './feed-columns.ts';
import type { FeedSpec } from './feed-spec.ts';

/** The columns that a grouping shows even when they are empty. */
function standingColumns({ group, kinds }: Pick<FeedSpec, 'group' | 'kinds'>): FeedColumn[] {
  const { itemKind, goalCategory } = groupings;
  if (group === 'type') {
    return itemKind
      .columns()
      .filter(({ id }) => id !== 'vision' && kinds.includes(id))
      .map(({ id, label }) => ({ key: id, label, items: [], droppable: false }));
  }
  if (group !== 'visionStage') return [];
  return goalCategory.columns().map(({ id, label }) => ({ key: id, label, items: [], droppable: true }));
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
  const standing = standingColumns(spec);
  const shown = standing.map((column) => columns.find(({ key }) => key === column.key) ?? column);
  shown.push(...columns.filter(({ key }) => standing.every((column) => column.key !== key)));
  return groupOrder || group === 'columns' ? shown : applySequence(shown, seqs?.[group], ({ key }) => key);
}
