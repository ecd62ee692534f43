import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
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

/** The group of items without a value. Saved orders of columns know it by this id. */
export const noValueId = '~';
/** The same on boards. */
export const noBoardValueId = '~none';
/** The group of items whose value was deleted, where these have one group together. */
export const goneKey = '~gone';

/** What the pages do differently with the same grouping. */
interface Manner {
  /** The group of items without a value. */
  noValue: string;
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
  board: { noValue: noBoardValueId, showsAll: () => true, orderOf: ({ columns }) => columns },
  feed: {
    noValue: noValueId,
    showsAll: ({ feed }) => feed?.showsAll === true,
    orderOf: ({ feed, columns }) => feed?.inOrder ?? columns,
  },
  tasks: {
    noValue: noValueId,
    showsAll: () => false,
    orderOf: ({ keepsOrder, columns }) => (keepsOrder ? columns : undefined),
    othersById: true,
    leavesOutGone: true,
  },
  grid: { noValue: noValueId, showsAll: () => false, orderOf: () => undefined, gone: 'Gone' },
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
  const { noValue, leavesOutGone } = manners[page];
  return (item) => {
    if (closed && item.kind === 'task' && item.task.status !== 'open') return [closed];
    let values = by.valuesOf(item, at);
    if (leavesOutGone) values = values.filter((id) => !isGone(id));
    if (gathersGone) values = uniqueIds(values.map((id) => (isGone(id) ? goneKey : id)));
    if (values.length > 0) return values;
    // Where all columns are known beforehand, there is none for what fits none of them.
    return page === 'feed' && by.feed?.showsAll ? [] : [noValue];
  };
}

/** The groups of a page in their usual order, given the items of each. */
export function groupsOf<Item>(
  page: GroupingPage,
  by: Grouping,
  held: HeldItems<Item>,
  plan: PlanDocument,
): ItemGroup<Item>[] {
  const { noValue, showsAll, orderOf, othersById } = manners[page];
  const nameOf = columnNamer(by, plan);
  const gone = (page === 'board' && by.board?.gone) || manners[page].gone || by.gone;
  const known = showsAll(by) ? (by.columns?.(plan) ?? []) : [];
  const empty = [noValue, goneKey];
  if (page === 'board') empty.unshift(...known.flatMap((heading) => (heading.empty ? heading.id : [])));
  const valued = (orderOf(by)?.(plan) ?? []).flatMap(({ id }) => (empty.includes(id) ? [] : id));
  // Groups that are not in the order stand where the null is.
  const order = [...valued, null, ...empty];
  if (page === 'feed' && by.feed?.noneFirst) order.unshift(noValue);
  const placeOf = (id: string) => order.indexOf(order.includes(id) ? id : null);
  return [...new Set([...known.map(({ id }) => id), ...held.keys()])]
    .map((id) => ({
      id,
      label: (id === noValue ? by.none : (nameOf(id) ?? gone)) ?? '',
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

/**
 * Tasks in the groups of a page, or in none if the page doesn't know the grouping. Groups whose ids are `needed` are
 * there even without a task.
 */
export function groupTasks(
  page: GroupingPage,
  tasks: readonly Task[],
  stored: string,
  at: PlanToday,
  needed: readonly string[] = [],
): ItemGroup<Task>[] {
  const by = groupingOn(page, stored);
  if (!by) return [];
  const idsOf = groupFinder(page, by, at);
  const held = groupByEach(tasks, (task) => idsOf(taskItem(task)));
  for (const id of needed) if (!held.has(id)) held.set(id, []);
  return groupsOf(page, by, held, at.plan);
}

/** Tasks under one heading of a block. */
interface LensGroup {
  key: string;
  label: string;
  tasks: readonly Task[];
}

/** The tasks of a block under headings. A task with two tags or pillars is under both. */
export function groupLensTasks(
  plan: PlanDocument,
  tasks: readonly Task[],
  grouping = 'none',
  today: DayKey = todayKey(),
): LensGroup[] {
  if (grouping === 'none') return [{ key: 'all', label: '', tasks }];
  return groupTasks('tasks', tasks, grouping, { plan, today }).map(({ id, label, items }) => ({
    key: id,
    label,
    tasks: items,
  }));
}

/** What is looked at when groups are sorted, whatever a page calls the things in them. */
interface Heading {
  label: string;
  empty?: true;
  items?: readonly unknown[];
  tasks?: readonly unknown[];
}

const sizeOf = ({ items, tasks }: Heading): number => (items ?? tasks ?? []).length;

/** What groups can be sorted by in place of their usual order. */
export interface GroupOrder<Group> {
  keyOf: (group: Group) => string | number;
  /** How the keys are compared, if not by character code and size. */
  compare?: (a: string, b: string) => number;
}

const groupOrders = {
  name: { keyOf: ({ label }) => label, compare: compareNames },
  fullest: { keyOf: (group) => -sizeOf(group) },
  emptiest: { keyOf: sizeOf },
} satisfies Record<string, GroupOrder<Heading>>;

/** The order that stored plans have under a name. Undefined for the usual order and the person's own. */
export function groupOrderOf(stored: string): GroupOrder<Heading> | undefined {
  const name = storedGroupOrders.get(stored);
  return name && groupOrders[name];
}

/** Sorts groups, or leaves them in their order. Those without a value are last in any case. */
export function orderGroups<Group extends Heading>(
  groups: readonly Group[],
  order: GroupOrder<Group> | undefined,
  descending = false,
): Group[] {
  const valued = groups.filter(({ empty }) => !empty);
  const { keyOf, compare }: GroupOrder<Group> = order ?? { keyOf: () => 0 };
  const sign = descending ? -1 : 1;
  return [
    ...sortedBy(
      valued,
      keyOf,
      (a, b) => sign * (compare ? compare(String(a), String(b)) : compareKeys(a, b)),
    ),
    ...groups.filter(({ empty }) => empty),
  ];
}
