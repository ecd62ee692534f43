import { groupByEach } from '#foundation/grouping.ts';
import { compareKeys, compareNames, sortedBy } from '#foundation/ordering.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { type FeedItem, taskItem } from '#plan/feeds/feed-item.ts';
import { uniqueIds } from '#plan/links/record-links.ts';
import { columnNamer, type Grouping, groupingOn, type PlanToday } from './column-groupings.ts';
import { type GroupingPage, storedGroupOrders } from './stored-names.ts';

/** Items under one heading: a column of a board, Feed Box or grid, or a section of one. */
export interface ItemGroup<Item> {
  /** The value that the items have in common. */
  id: string;
  label: string;
  items: readonly Item[];
  /** Holds the items without a value, and comes last. */
  empty?: true;
}

/** The items of each group. */
export interface HeldItems<Item> {
  get(id: string): readonly Item[] | undefined;
  keys(): Iterable<string>;
}

/** The group of items without a value. */
export const noValueId = '~';
/** The group of items whose value was deleted, where these have one group together. */
export const goneId = '~gone';

/** What the pages do differently with the same grouping. */
interface Manner {
  /** Whether groups that are known beforehand are shown without items, too. */
  showsAll: (by: Grouping) => boolean;
  /** The order of the groups. Those that are not in it follow by their headings. */
  orderOf: (by: Grouping) => ((plan: PlanDocument) => readonly { id: string }[]) | undefined;
  /** They follow by their ids instead, so that days are in order. */
  othersById?: true;
  /** A value whose record was deleted doesn't count. */
  leavesOutGone?: true;
  /** The heading for such a value, if it isn't the usual one of the grouping. */
  gone?: string;
}

const manners: Readonly<Record<GroupingPage, Manner>> = {
  board: { showsAll: () => true, orderOf: ({ columns }) => columns },
  feed: {
    showsAll: ({ feed }) => feed?.showsAll === true,
    orderOf: ({ feed, columns }) => feed?.inOrder ?? columns,
  },
  tasks: {
    showsAll: () => false,
    orderOf: ({ keepsOrder, columns }) => (keepsOrder ? columns : undefined),
    othersById: true,
    leavesOutGone: true,
  },
  grid: { showsAll: () => false, orderOf: () => undefined, gone: 'Gone' },
};

/** Makes a function that tells which groups an item is in. One with two values is in both. */
export function groupFinder(
  page: GroupingPage,
  by: Grouping,
  at: PlanToday,
): (item: FeedItem) => readonly string[] {
  const nameOf = columnNamer(by, at.plan);
  const isGone = (id: string) => nameOf(id) === undefined;
  const closed = page === 'board' && by.board?.closed;
  const gathersGone = page === 'feed' && by.feed?.gathersGone;
  return (item) => {
    if (closed && item.kind === 'task' && item.task.status !== 'open') return [closed];
    let values = by.valuesOf(item, at);
    if (manners[page].leavesOutGone) values = values.filter((id) => !isGone(id));
    if (gathersGone) values = uniqueIds(values.map((id) => (isGone(id) ? goneId : id)));
    return values.length > 0 ? values : [noValueId];
  };
}

/** The groups of a page in their usual order, given the items of each. */
export function groupsOf<Item>(
  page: GroupingPage,
  by: Grouping,
  held: HeldItems<Item>,
  plan: PlanDocument,
): ItemGroup<Item>[] {
  const { showsAll, orderOf, othersById } = manners[page];
  const nameOf = columnNamer(by, plan);
  const gone = (page === 'board' && by.board?.gone) || manners[page].gone || by.gone;
  const known = showsAll(by) ? (by.columns?.(plan) ?? []) : [];
  const empty = [noValueId, goneId];
  if (page === 'board') empty.unshift(...known.flatMap((heading) => (heading.empty ? heading.id : [])));
  const valued = (orderOf(by)?.(plan) ?? []).flatMap(({ id }) => (empty.includes(id) ? [] : id));
  // Groups that are not in the order stand where the null is.
  const order = [...valued, null, ...empty];
  const placeOf = (id: string) => order.indexOf(order.includes(id) ? id : null);
  return [...new Set([...known.map(({ id }) => id), ...held.keys()])]
    .map((id) => ({
      id,
      label: (id === noValueId ? by.none : (nameOf(id) ?? gone)) ?? '',
      items: held.get(id) ?? [],
      ...(empty.includes(id) && { empty: true as const }),
    }))
    .sort(
      (a, b) =>
        placeOf(a.id) - placeOf(b.id) ||
        (othersById ? 0 : compareNames(a.label, b.label)) ||
        compareKeys(a.id, b.id),
    );
}

/** Tasks in the groups of a page, or in none if the page doesn't know the grouping. */
export function groupTasks(
  page: GroupingPage,
  tasks: readonly Task[],
  stored: string,
  at: PlanToday,
): ItemGroup<Task>[] {
  const by = groupingOn(page, stored);
  if (!by) return [];
  const idsOf = groupFinder(page, by, at);
  return groupsOf(
    page,
    by,
    groupByEach(tasks, (task) => idsOf(taskItem(task))),
    at.plan,
  );
}

/** What groups can be sorted by in place of their usual order. */
export interface GroupOrder<Item> {
  keyOf: (group: ItemGroup<Item>) => string | number;
  /** How the keys are compared, if not by character code and size. */
  compare?: (a: string, b: string) => number;
}

const groupOrders = {
  name: { keyOf: ({ label }) => label, compare: compareNames },
  fullest: { keyOf: ({ items }) => -items.length },
  emptiest: { keyOf: ({ items }) => items.length },
} satisfies Record<string, GroupOrder<unknown>>;

/** The order that stored plans have under a name. Undefined for the usual order and the person's own. */
export function groupOrderOf(stored: string): GroupOrder<unknown> | undefined {
  const name = storedGroupOrders.get(stored);
  return name && groupOrders[name];
}

/** Sorts groups. Those without a value stay last. */
export function orderGroups<Item, Group extends ItemGroup<Item>>(
  groups: readonly Group[],
  order: GroupOrder<Item> | undefined,
  descending = false,
): Group[] {
  if (!order) return [...groups];
  const { keyOf, compare } = order;
  const sign = descending ? -1 : 1;
  const sorted = sortedBy(
    groups.filter(({ empty }) => !empty),
    keyOf,
    (a, b) => sign * (compare ? compare(String(a), String(b)) : compareKeys(a, b)),
  );
  return [...sorted, ...groups.filter(({ empty }) => empty)];
}
