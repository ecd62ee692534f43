import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { groupBy, groupByEach } from '#foundation/grouping.ts';
import { compareKeys, compareNames } from '#foundation/ordering.ts';
import {
  columnNamer,
  type Grouping,
  groupingById,
  type groupings,
  type PlanToday,
} from '#plan/boards/column-groupings.ts';
import { columnDropPatch, firstMatchingColumn } from '#plan/boards/column-rules.ts';
import { derivedOfEach } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { type FeedItem, feedItemRecord } from './feed-item.ts';
import { feedTimeKey, isPinnedItem, pillarPlaces } from './feed-sorting.ts';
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
  items: FeedItem[];
  /** A drop on it can file a thing there. */
  droppable: boolean;
}

/** The column of things without a value. */
const noKey = '~';
/** The column of things whose pillar no longer exists. */
export const goneKey = '~gone';
/** The column of tasks that fit none of the box's own columns. */
export const nofitKey = '~nofit';

type Order = FeedGroupOrder | 'yours';

function orderFeedColumns(columns: readonly FeedColumn[], order: Order): FeedColumn[] {
  if (order === 'az') return [...columns].sort((a, b) => compareNames(a.label, b.label));
  return order === 'count' ? [...columns].sort((a, b) => b.items.length - a.items.length) : [...columns];
}

function ownColumns(items: readonly FeedItem[], order: Order, own: readonly FeedOwnColumn[]): FeedColumn[] {
  const today = todayKey();
  const fallback = own.find((column) => column.rule === 'default');
  const byKey = groupBy(
    items.filter((item) => item.kind === 'task'),
    (item) => (firstMatchingColumn(own, item.task, today) ?? fallback)?.id ?? nofitKey,
  );
  const columns = own.map(({ id, name, rule }) => ({
    key: id,
    label: name,
    items: byKey.get(id) ?? [],
    droppable: rule !== 'default' && columnDropPatch(rule, { scheduledFor: null }, today) !== null,
  }));
  const unfit = byKey.get(nofitKey);
  return [
    ...orderFeedColumns(columns, order),
    ...(unfit ? [{ key: nofitKey, label: "Doesn't fit", items: unfit, droppable: false }] : []),
  ];
}

/** The values of a grouping that each thing has. */
const valuesOfEach = derivedOfEach(feedItemRecord, (plan, group: string, today: DayKey) => {
  const grouping = groupingById(group);
  return (item) => grouping?.valuesOf(item, { plan, today }) ?? [];
});

/** Columns that are all there, whatever they hold; things that no column is for are left out. */
function standingColumns(
  items: readonly FeedItem[],
  values: readonly (readonly string[])[],
  { columns, drop }: Grouping,
  at: PlanToday,
  order: Order,
): FeedColumn[] {
  const byKey = groupByEach(items, (_item, place) => values[place] ?? []);
  const headings = columns?.(at.plan) ?? [];
  return orderFeedColumns(
    headings.map(({ id, label }) => ({
      key: id,
      label,
      items: byKey.get(id) ?? [],
      droppable: drop?.(id, at) !== undefined,
    })),
    order,
  );
}

type Compare = (a: FeedColumn, b: FeedColumn) => number;

// What the catalog calls the groupings that have another name in stored boxes.
const catalogNames: Readonly<Record<string, keyof typeof groupings>> = {
  boardOnly: 'board',
  day: 'due',
  timeOfDay: 'time',
  type: 'itemKind',
  visionStage: 'goalCategory',
};

/** The places of the columns among those of their grouping. */
function columnPlaces(plan: PlanDocument, group: string, { columns }: Grouping): (key: string) => number {
  if (group === 'pillar') return pillarPlaces(plan);
  const isByBoard = group === 'board' || group === 'boardOnly';
  const inOrder = isByBoard ? listBoards(plan, { includeHidden: true }) : (columns?.(plan) ?? []);
  const places = new Map(inOrder.map(({ id }, place) => [id, place]));
  // Things that are no goals go before the goals.
  const others = group === 'visionStage' ? -1 : places.size;
  return (key) => places.get(key) ?? others;
}

/** Ordinary columns, then things without a value, then things whose value has gone. */
function keyClass(key: string): number {
  return [noKey, goneKey].indexOf(key) + 1;
}

/** What the columns are sorted by in an order that is not the person's own. */
function orderKey(column: FeedColumn, order: Order, today: string): string | number {
  switch (order) {
    case 'count':
      return -column.items.length;
    case 'stars':
      return -column.items.filter(isPinnedItem).length;
    case 'time':
      return column.items.map((item) => feedTimeKey(item, today)).sort()[0] ?? '';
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

/** Columns made as things need them; a thing with two values stands in both. */
function foundColumns(
  plan: PlanDocument,
  items: readonly FeedItem[],
  valuesOfItems: readonly (readonly string[])[],
  { id: group, droppable }: FeedGroupOption,
  grouping: Grouping,
  order: Order | undefined,
): FeedColumn[] {
  const nameOf = columnNamer(grouping, plan);
  // Stored under this key, and things can be put there.
  const withoutKey = group === 'impact' ? 'none' : noKey;
  const byKey = groupByEach(items, (_item, place) => {
    const values = valuesOfItems[place] ?? [];
    if (values.length === 0) return [withoutKey];
    return group === 'pillar'
      ? new Set(values.map((id) => (nameOf(id) === undefined ? goneKey : id)))
      : values;
  });
  const columns = [...byKey].map(([key, held]) => ({
    key,
    label: (key === withoutKey ? grouping.none : (nameOf(key) ?? grouping.gone)) ?? '',
    items: held,
    droppable: droppable && keyClass(key) === 0,
  }));
  const placeOf = columnPlaces(plan, group, grouping);
  const natural: Compare = (a, b) =>
    compareKeys(placeOf(a.key), placeOf(b.key)) || compareNames(a.label, b.label);
  if (!order) return columns.sort(natural);
  const chosen = chosenOrder(columns, order);
  return columns.sort(
    (a, b) => compareKeys(keyClass(a.key), keyClass(b.key)) || chosen(a, b) || natural(a, b),
  );
}

/** The columns of a Feed Box; the columns of dates are those of today. */
export function groupFeedItems(
  plan: PlanDocument,
  items: readonly FeedItem[],
  group: string,
  groupOrder: Order = 'yours',
  own: readonly FeedOwnColumn[] = [],
): FeedColumn[] {
  if (group === 'columns') return ownColumns(items, groupOrder, own.length > 0 ? own : defaultFeedColumns);
  const option = feedGroupOptions.find(({ id }) => id === group);
  const name = catalogNames[group] ?? group;
  const grouping = option && groupingById(name);
  if (!grouping) return [{ key: 'all', label: '', items: [...items], droppable: false }];
  const today = todayKey();
  const values = valuesOfEach(plan, items, name, today);
  if (['day', 'deadline', 'timeOfDay'].includes(group)) {
    return standingColumns(items, values, grouping, { plan, today }, groupOrder);
  }
  const order = feedOrderedGroups.includes(group) ? groupOrder : undefined;
  return foundColumns(plan, items, values, option, grouping, order);
}
