import { applySequence } from '#plan/boards/sequences.ts';
import { goalCategoryOrder, goalCategoryPlurals } from '#plan/goals/goal-categories.ts';
import type { FeedColumn } from './feed-columns.ts';
import { type FeedKind, feedKindLabels } from './feed-item.ts';
import type { FeedSpec } from './feed-spec.ts';

const kindsInOrder: readonly FeedKind[] = ['task', 'habit', 'note', 'vision'];

/** The columns that a grouping shows even with nothing in them. */
function standingColumns({ group, kinds }: Pick<FeedSpec, 'group' | 'kinds'>): FeedColumn[] {
  if (group === 'type') {
    return kindsInOrder
      .filter((kind) => kind !== 'vision' && kinds.includes(kind))
      .map((kind) => ({ key: kind, label: feedKindLabels[kind], items: [], droppable: false }));
  }
  if (group !== 'visionStage') return [];
  return goalCategoryOrder.map((key) => ({
    key,
    label: goalCategoryPlurals[key],
    items: [],
    droppable: true,
  }));
}

/** The columns of a Feed Box as it shows them: those that are always there included, in the person's own order. */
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
