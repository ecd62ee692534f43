import type { DayKey } from '#foundation/basic-types.ts';
import { currentTimeZone, todayKey, weekStartDay } from '#foundation/dates.ts';
import { itemSorting, type SortKey } from '#plan/boards/item-sorting.ts';
import { derivedInOrder } from '#plan/document/derived.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { RecordGroups } from '#plan/document/record-groups.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import { goalCategory, sortedGoals } from '#plan/goals/goal-categories.ts';
import { isHabitTracking } from '#plan/habits/habit-rules.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { currentSpace } from '#plan/lists/current-space.ts';
import { hiddenIdsInPlace, isArchivedItem, isSecludedItem } from '#plan/lists/lists-on-pages.ts';
import { thingInSpace } from '#plan/lists/spaces.ts';
import { isBlankNotebookPage } from '#plan/notes/blank-page.ts';
import { viewScopeNow } from '#plan/pages/page-dates.ts';
import { isRuleGroup, type RuleNode, ruleValues } from '#plan/rules/rule-nodes.ts';
import { boardOfItem, homeOfItem } from '#plan/rules/rule-values.ts';
import { compileRule, isEmptyRule, type RuleTest } from '#plan/rules/rules.ts';
import {
  habitMatchesFilter,
  isEmptyFilter,
  noteMatchesFilter,
  taskFilterTest,
} from '#plan/rules/task-filter.ts';
import { type CompletedDisplay, shownWithDoneTest } from '#plan/tasks/completed-display.ts';
import { type FeedColumn, feedColumnFinder, feedColumns } from './feed-columns.ts';
import { type FeedItem, type FeedKind, habitItem, noteItem, taskItem } from './feed-item.ts';
import { type FeedSource, type FeedSpec, repairFeedSpec } from './feed-spec.ts';

/** What the content of a Feed Box depends on besides its spec. */
export interface FeedOptions {
  /** The day that its rules take for today; absent: the present day. */
  when?: DayKey | undefined;
  /** The lens of the page it stands on. */
  wrap?: TaskLens | null | undefined;
  /** Which done tasks it shows; absent: none. */
  done?: CompletedDisplay | undefined;
  /** The page it stands on, when lists can be kept out of that page. */
  place?: string | undefined;
}

/** What a Feed Box shows. */
export interface FeedResult {
  columns: FeedColumn[];
  /** How many items its rules let through. */
  total: number;
  /** How many of them are shown. */
  shown: number;
  /** Its rules don't mention the status, so only open tasks are pulled. */
  openOnly: boolean;
}

const kindOrder: readonly FeedKind[] = ['task', 'note', 'habit', 'vision'];

/** The records of each kind. */
const sources = {
  task: { recordsOf: (plan: PlanDocument) => plan.tasks, itemOf: taskItem },
  note: { recordsOf: (plan: PlanDocument) => plan.notes, itemOf: noteItem },
  habit: { recordsOf: (plan: PlanDocument) => plan.habits, itemOf: habitItem },
  vision: {
    recordsOf: sortedGoals,
    itemOf: (vision: Goal): FeedItem => ({ kind: 'vision', id: vision.id, vision }),
  },
} satisfies Record<FeedKind, unknown>;

/** Whether a rule tree has a condition on a field that is filled in. */
export function rulesMention(node: RuleNode, field: string): boolean {
  if (isRuleGroup(node)) return node.rules.some((rule) => rulesMention(rule, field));
  return node.field === field && !isEmptyRule(node);
}

/** The lists, goals and projects that the conditions of a rule tree name. */
function boardsNamedIn(node: RuleNode): string[] {
  if (isRuleGroup(node)) return node.rules.flatMap(boardsNamedIn);
  return node.field === 'board' ? ruleValues(node.value) : [];
}

function sourceOf(item: FeedItem, board: string | null): FeedSource {
  if (board) return 'board';
  const filed =
    (item.kind === 'task' && item.task.pillarId) ||
    (item.kind === 'habit' && item.habit.pillarId) ||
    (item.kind === 'vision' && item.vision.pillarId) ||
    (item.kind === 'note' && pillarIdsOf(item.note).length > 0);
  return filed ? 'pillar' : 'nowhere';
}

/** The source of an item, as Feed Boxes distinguish them. */
export function itemSource(plan: PlanDocument, item: FeedItem): FeedSource {
  return sourceOf(item, boardOfItem(plan, item));
}

/** Whether a Feed Box pulls from a source. */
export function pullsFrom(spec: Pick<FeedSpec, 'pullFrom'>, source: FeedSource): boolean {
  return spec.pullFrom?.[source] !== false;
}

/** Turns a page's lens into a test for all kinds of item. An empty lens lets everything through. */
export function itemLensTest(
  plan: PlanDocument,
  lens: TaskLens | null | undefined,
  day: DayKey = todayKey(),
): RuleTest {
  if (!lens || isEmptyFilter(lens)) return () => true;
  const passesTask = taskFilterTest(plan, lens, day);
  return (item) => {
    if (item.kind === 'task') return passesTask(item.task);
    if (item.kind === 'note') return noteMatchesFilter(plan, item.note, lens);
    return item.kind !== 'habit' || habitMatchesFilter(plan, item.habit, lens);
  };
}

/**
 * Makes a test for where an item belongs. It rejects items on closed boards, on secluded lists that nobody names, on
 * lists kept out of the page, in other spaces, and from sources that are off.
 */
function placeTest(plan: PlanDocument, asked: Asked): RuleTest {
  const asksBoard = rulesMention(asked.rules, 'board');
  const asksDay = rulesMention(asked.rules, 'day');
  const lensLists = new Set(asked.wrap?.lists);
  const named = new Set([...boardsNamedIn(asked.rules), ...lensLists]);
  const activeGoals = plan.goals.filter((goal) => goalCategory(goal) === 'goal');
  const openBoards = new Set(
    [...listBoards(plan, { includeHidden: true }), ...activeGoals].map(({ id }) => id),
  );
  const someday = new Set(asksBoard ? [] : plan.lists.filter((list) => list.someday).map((list) => list.id));
  const hidden = (place: string): ReadonlySet<string> =>
    asksBoard ? new Set() : hiddenIdsInPlace(plan, asked.place ?? place);
  const hiddenForTasks = hidden('tasks');
  const hiddenForNotes = asked.place === undefined ? hidden('notes') : hiddenForTasks;
  const seesAll = currentSpace() === 'all';

  /** Whether an item is put away with what it belongs to. A habit goes on until somebody archives its list or goal. */
  function isClosed(item: FeedItem, home: string | null): boolean {
    if (item.kind === 'habit') return isArchivedItem(plan, item.habit);
    return (!!home && !openBoards.has(home)) || (item.kind === 'task' && isArchivedItem(plan, item.task));
  }

  function isKeptOut(item: FeedItem, board: string | null, chosenByLens: boolean): boolean {
    const ids = item.kind === 'note' ? hiddenForNotes : hiddenForTasks;
    if (ids.size === 0) return false;
    if (item.kind === 'note' && item.note.notebookId && ids.has(item.note.notebookId)) return true;
    const isHidden = (!!board && ids.has(board)) || (item.kind === 'task' && ids.has(item.task.listId));
    if (!isHidden || chosenByLens) return false;
    // A box with a condition on the day shows planned tasks of all lists.
    return asked.place !== undefined || !asksDay || item.kind !== 'task' || !item.task.scheduledFor;
  }

  return (item) => {
    const board = boardOfItem(plan, item);
    const home = homeOfItem(plan, item);
    const chosenByLens = (!!board && lensLists.has(board)) || (!!home && lensLists.has(home));
    if (!asked.putAway && isClosed(item, home)) return false;
    if (home && someday.has(home) && !chosenByLens) return false;
    if (isSecludedItem(plan, item, named) || isKeptOut(item, board, chosenByLens)) return false;
    return (seesAll || chosenByLens || thingInSpace(plan, item)) && pullsFrom(asked, sourceOf(item, board));
  };
}

function goesFirst(item: FeedItem, { pinnedFirst }: Asked): boolean {
  if (item.kind === 'note') return !!item.note.pinned;
  if (!pinnedFirst) return false;
  if (item.kind === 'task') return !!item.task.starred && item.task.status === 'open';
  return item.kind === 'habit' && !!item.habit.pinned;
}

/** The parts of a spec and its options that decide which items are found, and in which order. */
interface Asked
  extends Pick<FeedSpec, 'rules' | 'pullFrom' | 'sort' | 'desc' | 'group' | 'cols'>,
    Pick<FeedOptions, 'wrap' | 'place'> {
  putAway: boolean;
  pinnedFirst: boolean;
  /** Which done tasks are shown if the rules don't mention the status. */
  done: CompletedDisplay | undefined;
}

/** What date conditions depend on, apart from the day for which rules are tested. */
const clockNow = () => [todayKey(), currentTimeZone(), weekStartDay(), viewScopeNow()] as const;

function askedTest(plan: PlanDocument, asked: Asked, day: DayKey): RuleTest {
  const trackedOnly = !rulesMention(asked.rules, 'habitStatus');
  const isInSight = asked.done ? shownWithDoneTest(asked.done, day) : () => true;
  // The fastest tests come first.
  const tests: RuleTest[] = [
    (item) => item.kind !== 'task' || isInSight(item.task),
    (item) => item.kind !== 'note' || !isBlankNotebookPage(item.note),
    (item) => item.kind !== 'habit' || !trackedOnly || isHabitTracking(item.habit),
    compileRule(plan, asked.rules, day),
    placeTest(plan, asked),
    itemLensTest(plan, asked.wrap, day),
  ];
  return (item) => tests.every((test) => test(item));
}

/** An item with what it is sorted by, and the columns that it is in. */
type SortedItem = FeedItem & {
  /** Items that go first have a lower rank than others, and in both groups done tasks come last. */
  rank: number;
  key: SortKey;
  columns: readonly string[];
};

const columnsOf = ({ columns }: SortedItem): readonly string[] => columns;

function feedOrder(plan: PlanDocument, asked: Asked, today: DayKey) {
  const { keyOf, compare } = itemSorting('feed', asked.sort, asked.desc, { plan, today });
  const columnsOfItem = feedColumnFinder(plan, asked.group, asked.cols);
  return {
    sorted: (item: FeedItem): SortedItem => {
      const isDone = item.kind === 'task' && item.task.status === 'done';
      const rank = (goesFirst(item, asked) ? 0 : 2) + (isDone ? 1 : 0);
      return { ...item, rank, key: keyOf(item), columns: columnsOfItem(item) };
    },
    compare: (a: SortedItem, b: SortedItem) => a.rank - b.rank || compare(a.key, b.key),
  };
}

const foundOfKind = derivedInOrder(
  (plan, kind: FeedKind, asked: Asked, day: DayKey, ...[today]: ReturnType<typeof clockNow>) => {
    const passes = askedTest(plan, asked, day);
    const { sorted, compare } = feedOrder(plan, asked, today);
    const itemOf = sources[kind].itemOf as (record: object) => FeedItem;
    const entryOf = (record: object) => {
      const item = itemOf(record);
      return passes(item) ? sorted(item) : undefined;
    };
    return { entryOf, compare, keysOf: columnsOf };
  },
);

/** Everything that a Feed Box finds, in its order. */
function findItems(
  plan: PlanDocument,
  kinds: readonly FeedKind[],
  asked: Asked,
  day: DayKey,
): ReturnType<typeof foundOfKind> {
  const clock = clockNow();
  const found = kindOrder
    .filter((kind) => kinds.includes(kind))
    .map((kind) => foundOfKind(plan, sources[kind].recordsOf(plan), kind, asked, day, ...clock))
    .filter(({ entries }) => entries.length > 0);
  const [first] = found;
  if (first && found.length === 1) return first;
  const entries = found.flatMap((each) => each.entries).sort(feedOrder(plan, asked, clock[0]).compare);
  return { entries, groups: new RecordGroups(entries, columnsOf) };
}

/** Works out what a Feed Box shows. */
export function evaluateFeed(plan: PlanDocument, wanted: FeedSpec, options: FeedOptions = {}): FeedResult {
  const { spec } = repairFeedSpec(wanted);
  const openOnly = !rulesMention(spec.rules, 'status');
  const {
    rules,
    sort,
    desc,
    group,
    cols = [],
    limit,
    putAway = false,
    pullFrom = {},
    pinnedFirst = true,
  } = spec;
  const { when = todayKey(), wrap, place, done = { show: false, keep: 'day' } } = options;
  const asked = { rules, sort, desc, group, cols, putAway, pullFrom, pinnedFirst, wrap, place };
  const kinds: readonly FeedKind[] = spec.kinds.length > 0 ? spec.kinds : ['task'];
  const { entries, groups } = findItems(plan, kinds, { ...asked, done: openOnly ? done : undefined }, when);
  const isCut = limit > 0 && limit < entries.length;
  const shown = isCut ? new RecordGroups(entries.slice(0, limit), columnsOf) : groups;
  const columns = feedColumns(plan, shown, group, spec.groupOrder, cols);
  return { columns, total: entries.length, shown: isCut ? limit : entries.length, openOnly };
}

/** Whether the rules of a Feed Box and the lens of its page let an item through, whatever board it is on. */
export function feedWouldShow(
  plan: PlanDocument,
  spec: FeedSpec,
  item: FeedItem,
  { when = todayKey(), wrap }: Pick<FeedOptions, 'when' | 'wrap'> = {},
): boolean {
  const kinds = spec.kinds.length > 0 ? spec.kinds : ['task'];
  if (!kinds.includes(item.kind)) return false;
  if (item.kind === 'task' && item.task.status !== 'open' && !rulesMention(spec.rules, 'status'))
    return false;
  return itemLensTest(plan, wrap, when)(item) && compileRule(plan, spec.rules, when)(item);
}
