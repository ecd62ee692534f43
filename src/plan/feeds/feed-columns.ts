import { todayKey } from '#foundation/dates.ts';
import { compareKeys, compareNames } from '#foundation/ordering.ts';
import { columnNamer, type Grouping, type PlanToday } from '#plan/boards/column-groupings.ts';
import { columnDropPatch, firstMatchingColumn } from '#plan/boards/column-rules.ts';
import { timeKeyOf } from '#plan/boards/item-sorting.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { RecordGroups } from '#plan/document/record-groups.ts';
import { pillarsInOrder } from '#plan/goals/pillars.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { taskAsOf } from '#plan/tasks/task-series.ts';
import { type FeedItem, isPinnedItem } from './feed-item.ts';
import {
  defaultFeedColumns,
  type FeedGroupOption,
  type FeedGroupOrder,
  type FeedOwnColumn,
  feedGroupOptions,
  feedOrderedGroups,
} from './feed-spec.ts';

/** A column of a Feed Box. */
export interface FeedColumn {
  key: string;
  label: string;
  items: readonly FeedItem[];
  /** Whether an item can be dropped on it, which files the item there. */
  droppable: boolean;
}

/** The column of items without a value. */
const noKey = '~';
/** The only column of a box that is not grouped. */
const wholeKey = 'all';
/** The column of items whose pillar no longer exists. */
export const goneKey = '~gone';
/** The column of tasks that fit none of the box's own columns. */
export const nofitKey = '~nofit';

type Order = FeedGroupOrder | 'yours';

function orderFeedColumns(columns: readonly FeedColumn[], order: Order): FeedColumn[] {
  if (order === 'az') return [...columns].sort((a, b) => compareNames(a.label, b.label));
  return order === 'count' ? [...columns].sort((a, b) => b.items.length - a.items.length) : [...columns];
}

/** The items of each column. */
type ColumnItems = Pick<RecordGroups<string, FeedItem>, 'get' | 'keys'>;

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
        ? [(firstMatchingColumn(columns, taskAsOf(plan, item.task), today) ?? fallback)?.id ?? nofitKey]
        : [];
  }
  const grouping = feedGrouping(group);
  if (!grouping) return () => [wholeKey];
  const valuesOf = (item: FeedItem) => grouping.valuesOf(item, { plan, today });
  // Items that fit none of these columns are left out.
  if (standingGroups.includes(group)) return valuesOf;
  const nameOf = columnNamer(grouping, plan);
  return (item) => {
    const values = valuesOf(item);
    if (values.length === 0) return [withoutValueKey(group)];
    return group === 'pillar'
      ? [...new Set(values.map((id) => (nameOf(id) === undefined ? goneKey : id)))]
      : values;
  };
}

function ownColumns(held: ColumnItems, order: Order, own: readonly FeedOwnColumn[]): FeedColumn[] {
  const today = todayKey();
  const columns = own.map(({ id, name, rule }) => ({
    key: id,
    label: name,
    items: held.get(id) ?? [],
    droppable: rule !== 'default' && columnDropPatch(rule, { scheduledFor: null }, today) !== null,
  }));
  const unfit = held.get(nofitKey);
  return [
    ...orderFeedColumns(columns, order),
    ...(unfit ? [{ key: nofitKey, label: "Doesn't fit", items: unfit, droppable: false }] : []),
  ];
}

/** Columns that are always shown, even when they are empty. */
function standingColumns(
  held: ColumnItems,
  { columns, drop }: Grouping,
  at: PlanToday,
  order: Order,
): FeedColumn[] {
  const headings = columns?.(at.plan) ?? [];
  return orderFeedColumns(
    headings.map(({ id, label }) => ({
      key: id,
      label,
      items: held.get(id) ?? [],
      droppable: drop?.(id, at) !== undefined,
    })),
    order,
  );
}

type Compare = (a: FeedColumn, b: FeedColumn) => number;

/** The groupings whose columns are always shown, even when they are empty. */
const standingGroups: readonly string[] = ['day', 'deadline', 'timeOfDay'];

const feedGrouping = (group: string): Grouping | undefined =>
  feedGroupOptions.find(({ id }) => id === group)?.grouping;

// For impact this column is called "none" in stored orders, and items can be dropped on it.
const withoutValueKey = (group: string): string => (group === 'impact' ? 'none' : noKey);

/** Makes a function that returns the place of a column in the usual order of its grouping. */
function columnPlaces(plan: PlanDocument, group: string, { columns }: Grouping): (key: string) => number {
  const isByBoard = group === 'board' || group === 'boardOnly';
  const inOrder =
    group === 'pillar'
      ? pillarsInOrder(plan)
      : isByBoard
        ? listBoards(plan, { includeHidden: true })
        : (columns?.(plan) ?? []);
  const places = new Map(inOrder.map(({ id }, place) => [id, place]));
  // Items that are not goals come before the goals.
  const others = group === 'visionStage' ? -1 : places.size;
  return (key) => places.get(key) ?? others;
}

/**
 * Sorts ordinary columns first, then the one for items without a value, then the one for items whose value was deleted.
 */
function keyClass(key: string): number {
  return [noKey, goneKey].indexOf(key) + 1;
}

/** What a column is sorted by in an order that is not the person's own. */
function orderKey(column: FeedColumn, order: Order, today: string): string | number {
  switch (order) {
    case 'count':
      return -column.items.length;
    case 'stars':
      return -column.items.filter(isPinnedItem).length;
    case 'time':
      return column.items.map((item) => timeKeyOf(item, today)).sort()[0] ?? '';
    default:
      return 0;
  }
}

function chosenOrder(columns: readonly FeedColumn[], order: Order): Compare {
  if (order === 'az') return (a, b) => compareNames(a.label, b.label);
  const today = todayKey();
  const keys = new Map(columns.map((column) => [column, orderKey(column, order, today)]));
  return (a, b) => compareKeys(keys.get(a) ?? 0, keys.get(b) ?? 0);
}

/** Columns that exist only when there are items for them. */
function foundColumns(
  plan: PlanDocument,
  held: ColumnItems,
  { id: group, droppable }: FeedGroupOption,
  grouping: Grouping,
  order: Order | undefined,
): FeedColumn[] {
  const nameOf = columnNamer(grouping, plan);
  const withoutKey = withoutValueKey(group);
  const columns = [...held.keys()].map((key) => ({
    key,
    label: (key === withoutKey ? grouping.none : (nameOf(key) ?? grouping.gone)) ?? '',
    items: held.get(key) ?? [],
    droppable: droppable && keyClass(key) === 0,
  }));
  const placeOf = columnPlaces(plan, group, grouping);
  const natural: Compare = (a, b) =>
    compareKeys(placeOf(a.key), placeOf(b.key)) ||
    compareNames(a.label, b.label) ||
    compareKeys(a.key, b.key);
  if (!order) return columns.sort(natural);
  const chosen = chosenOrder(columns, order);
  return columns.sort(
    (a, b) => compareKeys(keyClass(a.key), keyClass(b.key)) || chosen(a, b) || natural(a, b),
  );
}

/** The columns of a Feed Box, given the items in each of them. Columns by date are relative to today. */
export function feedColumns(
  plan: PlanDocument,
  held: ColumnItems,
  group: string,
  groupOrder: Order = 'yours',
  own: readonly FeedOwnColumn[] = [],
): FeedColumn[] {
  if (group === 'columns') return ownColumns(held, groupOrder, own.length > 0 ? own : defaultFeedColumns);
  const option = feedGroupOptions.find(({ id }) => id === group);
  const grouping = feedGrouping(group);
  if (!option || !grouping) {
    return [{ key: wholeKey, label: '', items: held.get(wholeKey) ?? [], droppable: false }];
  }
  if (standingGroups.includes(group)) {
    return standingColumns(held, grouping, { plan, today: todayKey() }, groupOrder);
  }
  const order = feedOrderedGroups.includes(group) ? groupOrder : undefined;
  return foundColumns(plan, held, option, grouping, order);
}

/** Groups items into the columns of a grouping. */
export function groupFeedItems(
  plan: PlanDocument,
  items: readonly FeedItem[],
  group: string,
  groupOrder?: Order,
): FeedColumn[] {
  return feedColumns(plan, new RecordGroups(items, feedColumnFinder(plan, group)), group, groupOrder);
}
