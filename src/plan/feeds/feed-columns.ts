import { todayKey } from '#foundation/dates.ts';
import { groupBy, groupByEach } from '#foundation/grouping.ts';
import { compareKeys, compareNames } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import {
  deadlineColumnOf,
  deadlineColumns,
  dueColumnOf,
  dueColumns,
  timeColumns,
  timeOfDayOf,
} from '#plan/boards/board-columns.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { goalCategory, goalCategoryOrder, goalCategoryPlurals } from '#plan/goals/goal-categories.ts';
import { pillarById, pillarsOfTask } from '#plan/goals/pillars.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { columnDropPatch, firstMatchingColumn } from '#plan/rules/column-rules.ts';
import { boardOfItem, pillarsOfNote } from '#plan/rules/rule-values.ts';
import { impactLevels, impactOf } from '#plan/tasks/impact.ts';
import { taskStage, taskStages } from '#plan/tasks/task-queries.ts';
import { type FeedItem, feedItemRecord, feedKindLabels } from './feed-item.ts';
import { feedStartOf, feedTimeKey, isPinnedItem, pillarPlaces } from './feed-sorting.ts';
import {
  defaultFeedColumns,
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

/** Columns that are all there, whatever they hold; items without a key are left out. */
function fixedColumns(
  items: readonly FeedItem[],
  order: Order,
  headings: readonly { id: string; label: string }[],
  keyOf: (item: FeedItem) => string | undefined,
): FeedColumn[] {
  const byKey = groupBy(items, keyOf);
  const columns = headings.map(({ id, label }) => ({
    key: id,
    label,
    items: byKey.get(id) ?? [],
    droppable: id !== 'overdue',
  }));
  return orderFeedColumns(columns, order);
}

type Heading = readonly [key: string, label: string];
type Compare = (a: FeedColumn, b: FeedColumn) => number;

/** A grouping whose columns are made as items need them. */
interface FoundGroup {
  headingsOf(item: FeedItem): readonly Heading[];
  /** The place of a column among those of the grouping. */
  placeOf(key: string): number;
}

function boardGroup(plan: PlanDocument): FoundGroup {
  const boards = listBoards(plan, { includeHidden: true });
  const places = new Map(boards.map((board, place) => [board.id, place]));
  const nameOf = (id: string): string =>
    boards[places.get(id) ?? -1]?.name ??
    recordById(plan.goals, id)?.title ??
    recordById(plan.projects, id)?.title ??
    recordById(plan.lists, id)?.name ??
    'A list that has gone';
  return {
    headingsOf: (item) => {
      const board = boardOfItem(plan, item);
      return [board ? [board, nameOf(board)] : [noKey, 'No list']];
    },
    placeOf: (key) => places.get(key) ?? boards.length,
  };
}

function pillarsOfItem(plan: PlanDocument, item: FeedItem): string[] {
  switch (item.kind) {
    case 'task':
      return pillarsOfTask(plan, item.task);
    case 'note':
      return pillarsOfNote(plan, item.note);
    case 'habit':
      return pillarIdsOf(item.habit);
    case 'vision':
      return item.vision.pillarId ? [item.vision.pillarId] : [];
  }
}

function pillarGroup(plan: PlanDocument): FoundGroup {
  return {
    headingsOf: (item) => {
      const ids = pillarsOfItem(plan, item);
      if (ids.length === 0) return [[noKey, 'No pillar']];
      return ids.map((id) => {
        const pillar = pillarById(plan, id);
        return pillar ? [id, pillar.name] : [goneKey, 'A pillar that has gone'];
      });
    },
    placeOf: pillarPlaces(plan),
  };
}

/** Columns in a fixed order of their keys; others go last. */
function placedBy(keys: readonly string[]): (key: string) => number {
  return (key) => (keys.includes(key) ? keys.indexOf(key) : keys.length);
}

function foundGroup(plan: PlanDocument, group: string): FoundGroup {
  switch (group) {
    case 'board':
    case 'boardOnly':
      return boardGroup(plan);
    case 'pillar':
      return pillarGroup(plan);
    case 'stage':
      return {
        headingsOf: (item) => {
          const stage = item.kind === 'task' ? taskStage(plan, item.task) : null;
          return [stage ? [stage.id, stage.label] : [noKey, 'No status']];
        },
        placeOf: placedBy(taskStages(plan).map((stage) => stage.id)),
      };
    case 'type':
      return {
        headingsOf: (item) => [[item.kind, feedKindLabels[item.kind]]],
        placeOf: placedBy(['task', 'habit', 'note', 'vision']),
      };
    case 'visionStage':
      return {
        headingsOf: (item) => {
          const category = item.kind === 'vision' ? goalCategory(item.vision) : null;
          return [category ? [category, goalCategoryPlurals[category]] : [noKey, 'Not a vision']];
        },
        placeOf: placedBy([noKey, ...goalCategoryOrder]),
      };
    case 'starred':
      return {
        headingsOf: (item) => [isPinnedItem(item) ? ['yes', 'Priority Pin'] : ['no', 'Everything else']],
        placeOf: placedBy(['yes', 'no']),
      };
    case 'impact':
      return {
        headingsOf: (item) => {
          const level = item.kind === 'task' && impactLevels.find(({ id }) => id === impactOf(item.task));
          return [level ? [level.id, level.label] : ['none', 'No impact set']];
        },
        placeOf: placedBy(impactLevels.map(({ id }) => id)),
      };
    default:
      return {
        headingsOf: (item) => {
          const { tags } = feedItemRecord(item);
          return tags?.length ? tags.map((tag) => [tag, tag]) : [[noKey, 'Untagged']];
        },
        placeOf: () => 0,
      };
  }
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

function foundColumns(
  items: readonly FeedItem[],
  { headingsOf, placeOf }: FoundGroup,
  droppable: boolean,
  order: Order | undefined,
): FeedColumn[] {
  const labels = new Map<string, string>();
  const byKey = groupByEach(items, (item) => {
    const headings = headingsOf(item);
    for (const [key, label] of headings) labels.set(key, label);
    return new Set(headings.map(([key]) => key));
  });
  const columns = [...byKey].map(([key, held]) => ({
    key,
    label: labels.get(key) ?? '',
    items: held,
    droppable: droppable && keyClass(key) === 0,
  }));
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
  const option = feedGroupOptions.find(({ id }) => id === group);
  const today = todayKey();
  switch (option?.id) {
    case undefined:
    case 'none':
      return [{ key: 'all', label: '', items: [...items], droppable: false }];
    case 'columns':
      return ownColumns(items, groupOrder, own.length > 0 ? own : defaultFeedColumns);
    case 'timeOfDay':
      return fixedColumns(items, groupOrder, timeColumns, (item) => timeOfDayOf(feedStartOf(item)));
    case 'day':
      return fixedColumns(items, groupOrder, dueColumns, (item) =>
        item.kind === 'task' ? dueColumnOf(item.task, today) : undefined,
      );
    case 'deadline':
      return fixedColumns(items, groupOrder, deadlineColumns, (item) =>
        item.kind === 'task' ? deadlineColumnOf(item.task, today) : undefined,
      );
    default: {
      const ordered = feedOrderedGroups.includes(group) ? groupOrder : undefined;
      return foundColumns(items, foundGroup(plan, group), option?.droppable ?? false, ordered);
    }
  }
}
