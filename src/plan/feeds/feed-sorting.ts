import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { compareKeys, compareNames } from '#foundation/ordering.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { sortedPillars } from '#plan/goals/pillars.ts';
import { habitTime } from '#plan/habits/habit-day-plan.ts';
import { impactLevels, impactRank } from '#plan/tasks/impact.ts';
import { taskAsOf } from '#plan/tasks/task-series.ts';
import { type FeedItem, feedItemRecord, feedItemTitle } from './feed-item.ts';

// Sorts after every text.
const last = '\uffff';
const noTime = '99:99';

/** The place of an item in the person's own order. */
export function feedOrderOf(item: FeedItem): number {
  switch (item.kind) {
    case 'task':
      return item.task.order ?? 0;
    case 'habit':
      return item.habit.order ?? 0;
    case 'vision':
      return item.vision.order ?? 0;
    case 'note':
      return 0;
  }
}

/** Whether an item carries the Priority Pin. */
export function isPinnedItem(item: FeedItem): boolean {
  switch (item.kind) {
    case 'task':
      return !!item.task.starred;
    case 'note':
      return !!item.note.starred;
    case 'habit':
      return !!item.habit.pinned;
    case 'vision':
      return false;
  }
}

/** The time of day at which an item is planned. */
export function feedStartOf(item: FeedItem): string | null {
  if (item.kind === 'task') return item.task.scheduledStart || null;
  return item.kind === 'habit' ? habitTime(item.habit) : null;
}

/** When an item is planned, as a text that sorts by time; a habit with a time is planned today. */
export function feedTimeKey(plan: PlanDocument, item: FeedItem, today: string = todayKey()): string {
  const start = feedStartOf(item) ?? noTime;
  if (item.kind === 'task') {
    const { scheduledFor: day } = taskAsOf(plan, item.task);
    return day ? `${day} ${start}` : last;
  }
  return start === noTime ? last : `${today} ${start}`;
}

/**
 * When an item was added. One with only a day counts as added at the end of that day, and one without a date as the
 * oldest.
 */
function feedAddedKey(item: FeedItem): string {
  const { createdAt = '' } = feedItemRecord(item);
  return !createdAt || createdAt.includes('T') ? createdAt : `${createdAt}T23:59:59Z`;
}

/** What an item is sorted by. The first part that differs decides. */
export type SortKey = readonly (string | number)[];

function compareSortKeys(a: SortKey, b: SortKey): number {
  for (let place = 0; place < a.length; place++) {
    const result = compareKeys(a[place] ?? 0, b[place] ?? 0);
    if (result !== 0) return result;
  }
  return 0;
}

/**
 * Makes a function that returns the place of a pillar. The pillar for unsorted items is next to last, and missing
 * pillars are last.
 */
export function pillarPlaces(plan: PlanDocument): (id: string | null | undefined) => number {
  const pillars = sortedPillars(plan);
  const places = new Map(
    pillars.map((pillar, place) => [pillar.id, pillar.system === 'unassigned' ? pillars.length : place]),
  );
  return (id) => places.get(id ?? '') ?? pillars.length + 1;
}

function sortKeyFor(plan: PlanDocument, sort: string, today: DayKey): (item: FeedItem) => SortKey {
  switch (sort) {
    case 'starred':
      return (item) => [isPinnedItem(item) ? 0 : 1, feedOrderOf(item)];
    case 'impact':
      return (item) => [
        item.kind === 'task' ? impactRank(item.task) : impactLevels.length,
        feedOrderOf(item),
      ];
    case 'time':
    case 'day':
      return (item) => [feedTimeKey(plan, item, today), feedOrderOf(item)];
    case 'timeOfDay':
      return (item) => [feedStartOf(item) ?? noTime, feedOrderOf(item)];
    case 'deadline':
      return (item) => [(item.kind === 'task' && item.task.deadline) || last];
    case 'target':
      return (item) => [(item.kind === 'vision' && item.vision.targetDate) || last];
    case 'estimate':
      return (item) => [item.kind === 'task' ? -(item.task.estimateMin || 0) : 0];
    case 'pillar': {
      const placeOf = pillarPlaces(plan);
      return (item) => [placeOf(item.kind === 'vision' ? item.vision.pillarId : null), feedOrderOf(item)];
    }
    default:
      return (item) => [feedOrderOf(item)];
  }
}

/** What items are sorted by in one of a Feed Box's orders, and how these keys are compared. */
export function feedSorting(
  plan: PlanDocument,
  sort: string,
  descending: boolean,
  today: DayKey,
): { keyOf: (item: FeedItem) => SortKey; compare: (a: SortKey, b: SortKey) => number } {
  const sign = descending ? -1 : 1;
  const compareFirst = (compare: (a: string, b: string) => number) => (a: SortKey, b: SortKey) =>
    sign * compare(String(a[0]), String(b[0]));
  if (sort === 'title')
    return { keyOf: (item) => [feedItemTitle(item)], compare: compareFirst(compareNames) };
  if (sort === 'added')
    return { keyOf: (item) => [feedAddedKey(item)], compare: compareFirst((a, b) => compareKeys(b, a)) };
  return { keyOf: sortKeyFor(plan, sort, today), compare: (a, b) => sign * compareSortKeys(a, b) };
}
