import { todayKey } from '#foundation/dates.ts';
import { groupingOn, isValueKey, type PlanToday } from '#plan/boards/column-groupings.ts';
import { columnDropPatch, firstMatchingColumn } from '#plan/boards/column-rules.ts';
import {
  type GroupOrder,
  groupFinder,
  groupOrderOf,
  groupsOf,
  type HeldItems,
  type ItemGroup,
  orderGroups,
} from '#plan/boards/item-groups.ts';
import { timeKeyOf } from '#plan/boards/item-sorting.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { RecordGroups } from '#plan/document/record-groups.ts';
import { type FeedItem, isPinnedItem } from './feed-item.ts';
import { defaultFeedColumns, type FeedGroupOrder, type FeedOwnColumn } from './feed-spec.ts';

/** A column of a Feed Box. */
export interface FeedColumn extends ItemGroup<FeedItem> {
  /** Whether an item can be dropped on it, which files the item there. */
  droppable: boolean;
}

/** The only column of a box that is not grouped. */
const wholeId = 'all';
/** The column of tasks that fit none of the box's own columns. */
export const nofitId = '~nofit';

/** Makes a function that tells which columns an item is in. An item with two values is in both. */
export function feedColumnFinder(
  plan: PlanDocument,
  group: string,
  own: readonly FeedOwnColumn[] = [],
): (item: FeedItem) => readonly string[] {
  const today = todayKey();
  if (group === 'columns') {
    const columns = own.length > 0 ? own : defaultFeedColumns;
    const fallback = columns.find((column) => column.rule === 'default');
    return (item) =>
      item.kind === 'task'
        ? [(firstMatchingColumn(columns, item.task, { plan, today }) ?? fallback)?.id ?? nofitId]
        : [];
  }
  const by = groupingOn('feed', group);
  return by ? groupFinder('feed', by, { plan, today }) : () => [wholeId];
}

function ownColumns(
  held: HeldItems<FeedItem>,
  order: GroupOrder<FeedItem> | undefined,
  own: readonly FeedOwnColumn[],
): FeedColumn[] {
  const today = todayKey();
  const columns = own.map(({ id, name, rule }) => ({
    id,
    label: name,
    items: held.get(id) ?? [],
    droppable: rule !== 'default' && columnDropPatch(rule, { scheduledFor: null }, today) !== null,
  }));
  const unfit = held.get(nofitId);
  return [
    ...orderGroups(columns, order),
    ...(unfit ? [{ id: nofitId, label: "Doesn't fit", items: unfit, droppable: false }] : []),
  ];
}

/** The orders that only Feed Boxes have, for columns that aren't known beforehand. */
function orderOfFound(
  order: FeedGroupOrder | undefined,
  { today }: PlanToday,
): GroupOrder<FeedItem> | undefined {
  if (order === 'stars') return { keyOf: ({ items }) => -items.filter(isPinnedItem).length };
  if (order !== 'time') return undefined;
  return {
    keyOf: ({ items }) => items.map((item) => timeKeyOf(item, today)).sort()[0] ?? '',
  };
}

/** The columns of a Feed Box, given the items in each of them. Columns by date are relative to today. */
export function feedColumns(
  plan: PlanDocument,
  held: HeldItems<FeedItem>,
  group: string,
  groupOrder?: FeedGroupOrder,
  own: readonly FeedOwnColumn[] = [],
): FeedColumn[] {
  const order = groupOrder && groupOrderOf(groupOrder);
  if (group === 'columns') return ownColumns(held, order, own.length > 0 ? own : defaultFeedColumns);
  const by = groupingOn('feed', group);
  if (!by) return [{ id: wholeId, label: '', items: held.get(wholeId) ?? [], droppable: false }];
  const at = { plan, today: todayKey() };
  const columns = groupsOf('feed', by, held, plan).map((column) => ({
    ...column,
    droppable:
      !by.feed?.isFixed && isValueKey(column.id) && (!by.drop || by.drop(column.id, at) !== undefined),
  }));
  if (!by.columns) return orderGroups(columns, order ?? orderOfFound(groupOrder, at));
  return by.feed?.showsAll ? orderGroups(columns, order) : columns;
}

/** Groups items into the columns of a grouping. */
export function groupFeedItems(
  plan: PlanDocument,
  items: readonly FeedItem[],
  group: string,
  groupOrder?: FeedGroupOrder,
): FeedColumn[] {
  return feedColumns(plan, new RecordGroups(items, feedColumnFinder(plan, group)), group, groupOrder);
}
