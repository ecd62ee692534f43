import { todayKey } from '#foundation/dates.ts';
import { groupingOn, isValueKey, type PlanToday } from '#plan/boards/column-groupings.ts';
import { columnDropPatch, firstMatchingColumn } from '#plan/boards/column-rules.ts';
import {
  type GroupOrder,
  groupFinder,
  groupOrderOf,
  groupsOf,
  type HeldItems,
  orderGroups,
} from '#plan/boards/item-groups.ts';
import { feedTimeKey } from '#plan/boards/item-sorting.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { RecordGroups } from '#plan/document/record-groups.ts';
import { type FeedItem, isPinnedItem } from './feed-item.ts';
import {
  defaultFeedColumns,
  type FeedGroupOrder,
  type FeedOwnColumn,
  feedOrderedGroups,
} from './feed-spec.ts';

/** A column of a Feed Box. */
export interface FeedColumn {
  key: string;
  label: string;
  items: readonly FeedItem[];
  /** Holds the items without a value, and comes last. */
  empty?: true;
  /** Whether an item can be dropped on it, which files the item there. */
  droppable: boolean;
}

/** The only column of a box that is not grouped. */
const wholeKey = 'all';
/** The column of tasks that fit none of the box's own columns. */
export const nofitKey = '~nofit';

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
        ? [(firstMatchingColumn(columns, item.task, today) ?? fallback)?.id ?? nofitKey]
        : [];
  }
  const by = groupingOn('feed', group);
  return by?.feed ? groupFinder('feed', by, { plan, today }) : () => [wholeKey];
}

function ownColumns(
  held: HeldItems<FeedItem>,
  order: GroupOrder<FeedColumn> | undefined,
  own: readonly FeedOwnColumn[],
): FeedColumn[] {
  const today = todayKey();
  const columns = own.map(({ id, name, rule }) => ({
    key: id,
    label: name,
    items: held.get(id) ?? [],
    droppable: rule !== 'default' && columnDropPatch(rule, { scheduledFor: null }, today) !== null,
  }));
  const unfit = held.get(nofitKey);
  return [
    ...orderGroups(columns, order),
    ...(unfit ? [{ key: nofitKey, label: "Doesn't fit", items: unfit, droppable: false }] : []),
  ];
}

/** The orders that only Feed Boxes have, for columns that aren't known beforehand. */
function orderOfFound(
  order: FeedGroupOrder | 'yours' | undefined,
  { today }: PlanToday,
): GroupOrder<FeedColumn> | undefined {
  if (order === 'stars') return { keyOf: ({ items }) => -items.filter(isPinnedItem).length };
  if (order !== 'time') return undefined;
  return {
    keyOf: ({ items }) => items.map((item) => feedTimeKey(item, today)).sort()[0] ?? '',
  };
}

/** The columns of a Feed Box, given the items in each of them. Columns by date are relative to today. */
export function feedColumns(
  plan: PlanDocument,
  held: HeldItems<FeedItem>,
  group: string,
  groupOrder?: FeedGroupOrder | 'yours',
  own: readonly FeedOwnColumn[] = [],
): FeedColumn[] {
  const order = groupOrder && groupOrderOf(groupOrder);
  if (group === 'columns') return ownColumns(held, order, own.length > 0 ? own : defaultFeedColumns);
  const by = groupingOn('feed', group);
  if (!by?.feed) return [{ key: wholeKey, label: '', items: held.get(wholeKey) ?? [], droppable: false }];
  const { isFixed, showsAll } = by.feed;
  const at = { plan, today: todayKey() };
  const columns = groupsOf('feed', by, held, plan).map(({ id: key, ...column }) => ({
    key,
    ...column,
    droppable: !isFixed && isValueKey(key) && (!by.drop || by.drop(key, at) !== undefined),
  }));
  if (feedOrderedGroups.includes(group)) return orderGroups(columns, order ?? orderOfFound(groupOrder, at));
  return showsAll ? orderGroups(columns, order) : columns;
}

/** Groups items into the columns of a grouping, or into the box's own. */
export function groupFeedItems(
  plan: PlanDocument,
  items: readonly FeedItem[],
  group: string,
  groupOrder?: FeedGroupOrder | 'yours',
  own?: readonly FeedOwnColumn[],
): FeedColumn[] {
  const held = new RecordGroups(items, feedColumnFinder(plan, group, own));
  return feedColumns(plan, held, group, groupOrder, own);
}
