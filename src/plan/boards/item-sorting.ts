import type { DayKey } from '#foundation/basic-types.ts';
import { compareKeys, compareNames, sortedBy } from '#foundation/ordering.ts';
import type { Task } from '#plan/document/task-types.ts';
import {
  dayOfItem,
  type FeedItem,
  feedItemRecord,
  feedItemTitle,
  isPinnedItem,
  startOfItem,
  taskItem,
} from '#plan/feeds/feed-item.ts';
import { goalOfTask, pillarsInOrder, resolveTaskPillar } from '#plan/goals/pillars.ts';
import { impactLevels, impactRank } from '#plan/tasks/impact.ts';
import { quadrantIds, quadrantOf } from '#plan/tasks/quadrants.ts';
import { taskKind } from '#plan/tasks/task-queries.ts';
import type { PlanToday } from './column-groupings.ts';
import { type GroupingPage, storedSortings } from './stored-names.ts';

/** What an item is sorted by. The first part that differs decides. */
export type SortKey = readonly (string | number)[];

/** One way of sorting items. */
interface Sorting {
  keyOf: (item: FeedItem, at: PlanToday) => SortKey;
  /** How parts are compared, if not by character code and size. */
  compare?: (a: string, b: string) => number;
  /** Feed Boxes put equal items in the person's own order, and reverse that, too. */
  ownOrderNext?: true;
  /** Items without a value stay last when the order is reversed. */
  lastStays?: true;
}

// Sorts after every day and every id.
const last = '\uffff';

const ownOrder = (item: FeedItem): number => {
  const record = feedItemRecord(item);
  return ('order' in record && record.order) || 0;
};

/** When an item is planned, as a text that sorts by time. */
export function timeKeyOf(item: FeedItem, today: DayKey): string {
  return `${dayOfItem(item, today) ?? last} ${startOfItem(item) ?? last}`;
}

/** Makes a `keyOf` for values that only tasks have. */
const ofTasks =
  (read: (task: Task, at: PlanToday) => string | null | undefined): Sorting['keyOf'] =>
  (item, at) => [(item.kind === 'task' && read(item.task, at)) || last];

const sortings = {
  none: { keyOf: () => [] },
  manual: { keyOf: (item) => [ownOrder(item)] },
  starred: { keyOf: (item) => [isPinnedItem(item) ? 0 : 1], ownOrderNext: true },
  impact: {
    keyOf: (item) => [item.kind === 'task' ? impactRank(item.task) : impactLevels.length],
    ownOrderNext: true,
  },
  due: { keyOf: (item, { today }) => [timeKeyOf(item, today)], ownOrderNext: true },
  day: { keyOf: ofTasks(({ scheduledFor }) => scheduledFor), lastStays: true },
  time: { keyOf: (item) => [startOfItem(item) ?? last], ownOrderNext: true },
  deadline: { keyOf: ofTasks(({ deadline }) => deadline) },
  target: { keyOf: (item) => [(item.kind === 'vision' && item.vision.targetDate) || last] },
  title: { keyOf: (item) => [feedItemTitle(item)], compare: compareNames },
  /** The newest first. An item with only a day counts as added at its end, and one without a date as the oldest. */
  created: {
    keyOf(item) {
      const { createdAt = '' } = feedItemRecord(item);
      return [!createdAt || createdAt.includes('T') ? createdAt : `${createdAt}T23:59:59Z`];
    },
    compare: (a, b) => compareKeys(b, a),
  },
  estimate: { keyOf: (item) => [item.kind === 'task' ? -(item.task.estimateMin || 0) : 0] },
  /** Goals by the place of their pillar, tasks only together with others of the same one. */
  pillar: {
    keyOf(item, { plan }) {
      if (item.kind !== 'vision')
        return [(item.kind === 'task' && resolveTaskPillar(plan, item.task)) || last];
      const pillars = pillarsInOrder(plan);
      const place = pillars.findIndex(({ id }) => id === item.vision.pillarId);
      return [place < 0 ? pillars.length : place];
    },
    ownOrderNext: true,
  },
  goal: { keyOf: ofTasks((task, { plan }) => goalOfTask(plan, task)) },
  quadrant: {
    keyOf: (item, { plan, today }) => [
      item.kind === 'task' ? quadrantIds.indexOf(quadrantOf(plan, item.task, today)) : last,
    ],
  },
  status: { keyOf: ofTasks(taskKind) },
  tag: { keyOf: ofTasks(({ tags = [] }) => [...tags].sort()[0]) },
} satisfies Record<string, Sorting>;

/** What items are sorted by in one of a page's orders, and how these keys are compared. */
export function itemSorting(
  page: GroupingPage,
  stored: string,
  descending: boolean,
  at: PlanToday,
): { keyOf: (item: FeedItem) => SortKey; compare: (a: SortKey, b: SortKey) => number } {
  const name = storedSortings[page].get(stored) ?? stored;
  const id = name.replace(/^-/, '');
  const { keyOf, compare, ownOrderNext, lastStays }: Sorting = Object.hasOwn(sortings, id)
    ? sortings[id as keyof typeof sortings]
    : sortings.manual;
  const sign = (id === name) === descending ? -1 : 1;
  return {
    keyOf: (item) =>
      page === 'feed' && ownOrderNext ? [...keyOf(item, at), ownOrder(item)] : keyOf(item, at),
    compare(a, b) {
      const place = a.findIndex((part, index) => part !== b[index]);
      const [one, other] = [a[place], b[place]];
      if (one === undefined || other === undefined) return 0;
      if (lastStays && (one === last || other === last)) return compareKeys(one, other);
      return sign * (compare ? compare(String(one), String(other)) : compareKeys(one, other));
    },
  };
}

/** Tasks in one of a page's orders. Equal ones stay in the order in which they are given. */
export function sortTasks(
  page: GroupingPage,
  tasks: readonly Task[],
  sort: string,
  descending: boolean,
  at: PlanToday,
): Task[] {
  const { keyOf, compare } = itemSorting(page, sort, descending, at);
  return sortedBy(tasks, (task) => keyOf(taskItem(task)), compare);
}
