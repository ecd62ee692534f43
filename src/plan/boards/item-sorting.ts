import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { compareKeys, compareNames, sortedBy } from '#foundation/ordering.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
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
import { quadrantOf, quadrantRank } from '#plan/tasks/quadrants.ts';
import { taskKind } from '#plan/tasks/task-queries.ts';
import type { PlanToday } from './column-groupings.ts';
import { type GroupingPage, storedSortings } from './stored-names.ts';

/** What an item is sorted by: a value, and then its place in the person's own order if that decides next. */
export type SortKey = readonly [value: string | number, order: number];

/** One way of sorting items. */
interface Sorting {
  by: (item: FeedItem, at: PlanToday) => string | number;
  /** How the values are compared, if not by character code and size. */
  compare?: (a: string, b: string) => number;
  /** Feed Boxes put equal items in the person's own order, and reverse that, too. */
  ownOrderNext?: true;
  /** Items without a value stay last when the order is reversed. */
  lastStays?: true;
}

// Sorts after every day and every id.
const last = '\uffff';

const feedOrderOf = (item: FeedItem): number => {
  const record = feedItemRecord(item);
  return ('order' in record && record.order) || 0;
};

/** When an item is planned, as a text that sorts by time. */
export function feedTimeKey(item: FeedItem, today: DayKey): string {
  return `${dayOfItem(item, today) ?? last} ${startOfItem(item) ?? last}`;
}

/** Makes a `by` for values that only tasks have. */
const ofTasks =
  (read: (task: Task, at: PlanToday) => string | null | undefined): Sorting['by'] =>
  (item, at) =>
    (item.kind === 'task' && read(item.task, at)) || last;

const taskPillar = ofTasks((task, { plan }) => resolveTaskPillar(plan, task));

const sortings = {
  none: { by: () => 0 },
  manual: { by: feedOrderOf },
  starred: { by: (item) => (isPinnedItem(item) ? 0 : 1), ownOrderNext: true },
  impact: {
    by: (item) => (item.kind === 'task' ? impactRank(item.task) : impactLevels.length),
    ownOrderNext: true,
  },
  due: { by: (item, { today }) => feedTimeKey(item, today), ownOrderNext: true },
  day: { by: ofTasks(({ scheduledFor }) => scheduledFor), lastStays: true },
  time: { by: (item) => startOfItem(item) ?? last, ownOrderNext: true },
  deadline: { by: ofTasks(({ deadline }) => deadline) },
  target: { by: (item) => (item.kind === 'vision' && item.vision.targetDate) || last },
  title: { by: feedItemTitle, compare: compareNames },
  /** The newest first. An item with only a day counts as added at its end, and one without a date as the oldest. */
  created: {
    by(item) {
      const { createdAt = '' } = feedItemRecord(item);
      return !createdAt || createdAt.includes('T') ? createdAt : `${createdAt}T23:59:59Z`;
    },
    compare: (a, b) => compareKeys(b, a),
  },
  estimate: { by: (item) => (item.kind === 'task' ? -(item.task.estimateMin || 0) : 0) },
  /** Goals in the order of their pillars, tasks only next to others of the same one. */
  pillar: {
    by(item, at) {
      if (item.kind !== 'vision') return taskPillar(item, at);
      const pillars = pillarsInOrder(at.plan);
      const place = pillars.findIndex(({ id }) => id === item.vision.pillarId);
      return place < 0 ? pillars.length : place;
    },
    ownOrderNext: true,
  },
  goal: { by: ofTasks((task, { plan }) => goalOfTask(plan, task)) },
  quadrant: {
    by: (item, { plan, today }) =>
      item.kind === 'task' ? quadrantRank(quadrantOf(plan, item.task, today)) : last,
  },
  status: { by: ofTasks(taskKind) },
  tag: { by: ofTasks(({ tags = [] }) => [...tags].sort()[0]) },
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
  const usual = page === 'board' ? sortings.none : sortings.manual;
  const { by, compare, ownOrderNext, lastStays }: Sorting = Object.hasOwn(sortings, id)
    ? sortings[id as keyof typeof sortings]
    : usual;
  const sign = (id === name) === descending ? -1 : 1;
  const isOrderNext = page === 'feed' && ownOrderNext;
  return {
    keyOf: (item) => [by(item, at), isOrderNext ? feedOrderOf(item) : 0],
    compare([a, aOrder], [b, bOrder]) {
      if (a === b) return sign * compareKeys(aOrder, bOrder);
      if (lastStays && (a === last || b === last)) return compareKeys(a, b);
      return sign * (compare ? compare(String(a), String(b)) : compareKeys(a, b));
    },
  };
}

/** The tasks of a block in one of its orders. Equal ones stay in the order in which they are given. */
export function sortLensTasks(
  plan: PlanDocument,
  tasks: readonly Task[],
  sort = 'manual',
  descending = false,
  today: DayKey = todayKey(),
): Task[] {
  const { keyOf, compare } = itemSorting('tasks', sort, descending, { plan, today });
  return sortedBy(tasks, (task) => keyOf(taskItem(task)), compare);
}
