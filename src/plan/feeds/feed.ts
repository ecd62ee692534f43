import type { DayKey } from '#foundation/basic-types.ts';
import { currentTimeZone, todayKey, weekStartDay } from '#foundation/dates.ts';
import { derived, derivedOfEach } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import { sortedGoals } from '#plan/goals/goal-categories.ts';
import { isHabitTracking } from '#plan/habits/habit-rules.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { currentSpace } from '#plan/lists/current-space.ts';
import { hiddenIdsInPlace } from '#plan/lists/placement.ts';
import { thingInSpace } from '#plan/lists/spaces.ts';
import { isBlankNotebookPage } from '#plan/notes/blank-page.ts';
import { viewScopeNow } from '#plan/pages/view-scope.ts';
import { habitMatchesFilter, isEmptyFilter, noteMatchesFilter, taskFilterTest } from '#plan/rules/lens.ts';
import { isRuleGroup, type RuleNode } from '#plan/rules/rule-nodes.ts';
import { boardOfItem } from '#plan/rules/rule-values.ts';
import { compileRule, isEmptyRule, type RuleTest } from '#plan/rules/rules.ts';
import {
  type CompletedDisplay,
  type CompletedKeep,
  doneLast,
  shownWithDoneTest,
} from '#plan/tasks/completed-display.ts';
import { type FeedColumn, groupFeedItems } from './feed-columns.ts';
import { type FeedItem, type FeedKind, feedItemRecord, habitItem, noteItem, taskItem } from './feed-item.ts';
import { sortFeedItems } from './feed-sorting.ts';
import { type FeedSource, type FeedSpec, repairFeedSpec } from './feed-spec.ts';

/** What surrounds a Feed Box while it is worked out. */
export interface FeedOptions {
  /** The day on which its rules are judged; absent: today. */
  when?: DayKey | undefined;
  /** The lens of the page it stands on. */
  wrap?: TaskLens | null | undefined;
  /** How long its done tasks stay in sight; absent: not at all. */
  done?: CompletedDisplay | undefined;
  /** The page it stands on, when lists can be kept out of that page. */
  place?: string | undefined;
}

/** What a Feed Box shows. */
export interface FeedResult {
  columns: FeedColumn[];
  /** How many things its rules let through. */
  total: number;
  /** How many of them are shown. */
  shown: number;
  /** Its rules say nothing of the status, so that only open tasks are pulled. */
  openOnly: boolean;
}

/** Everything in the plan but its tasks, by kind. */
const itemsByKind = derived(
  (plan): Readonly<Record<Exclude<FeedKind, 'task'>, readonly FeedItem[]>> => ({
    note: plan.notes.filter((note) => !isBlankNotebookPage(note)).map(noteItem),
    habit: plan.habits.map(habitItem),
    vision: sortedGoals(plan).map((vision) => ({ kind: 'vision', id: vision.id, vision })),
  }),
);

/** The tasks in sight on a day, with the done ones that are kept then if any are, or all tasks: boxes share them. */
const taskItems = derived((plan, day: DayKey | undefined, keep: CompletedKeep | undefined): FeedItem[] => {
  const isShown = day && shownWithDoneTest({ show: keep !== undefined, keep: keep ?? 'day' }, day);
  return (isShown ? plan.tasks.filter(isShown) : plan.tasks).map(taskItem);
});

const kindOrder: readonly FeedKind[] = ['task', 'note', 'habit', 'vision'];

/** Everything in the plan of these kinds; no kinds count as tasks. */
function gatherFeedItems(
  plan: PlanDocument,
  kinds: readonly FeedKind[],
  inSight?: { done: CompletedDisplay; day: DayKey },
): FeedItem[] {
  const asked = kinds.length > 0 ? kinds : ['task'];
  const none: FeedItem[] = [];
  return none.concat(
    ...kindOrder
      .filter((kind) => asked.includes(kind))
      .map((kind) =>
        kind === 'task'
          ? taskItems(plan, inSight?.day, inSight?.done.show ? inSight.done.keep : undefined)
          : itemsByKind(plan)[kind],
      ),
  );
}

/** Whether a rule tree asks anything of a field. */
export function rulesMention(node: RuleNode, field: string): boolean {
  if (isRuleGroup(node)) return node.rules.some((rule) => rulesMention(rule, field));
  return node.field === field && !isEmptyRule(node);
}

function sourceOf(item: FeedItem, board: string | null): FeedSource {
  if (board) return 'board';
  const filed =
    (item.kind === 'task' && item.task.pillarId) ||
    (item.kind === 'habit' && item.habit.pillarId) ||
    (item.kind === 'note' && pillarIdsOf(item.note).length > 0);
  return filed ? 'pillar' : 'nowhere';
}

/** Where an item comes from, as the sources of a Feed Box tell them apart. */
export function itemSource(plan: PlanDocument, item: FeedItem): FeedSource {
  return sourceOf(item, boardOfItem(plan, item));
}

/** Whether a Feed Box pulls from a source. */
export function pullsFrom(spec: Pick<FeedSpec, 'pullFrom'>, source: FeedSource): boolean {
  return spec.pullFrom?.[source] !== false;
}

/** Makes the test of a page's lens for all kinds of item; a lens that narrows nothing lets everything through. */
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

/** Makes the test of where an item lives: open boards, lists kept out of the page, the current space, sources. */
function placeTest(plan: PlanDocument, asked: Asked): RuleTest {
  const asksBoard = rulesMention(asked.rules, 'board');
  const asksDay = rulesMention(asked.rules, 'day');
  const lensLists = new Set(asked.wrap?.lists);
  const openBoards = new Set(listBoards(plan, { includeHidden: true }).map((board) => board.id));
  const someday = new Set(
    asksBoard ? [] : (plan.lists ?? []).filter((list) => list.someday).map((list) => list.id),
  );
  const hidden = (place: string): ReadonlySet<string> =>
    asksBoard ? new Set() : hiddenIdsInPlace(plan, asked.place ?? place);
  const hiddenForTasks = hidden('tasks');
  const hiddenForNotes = asked.place === undefined ? hidden('notes') : hiddenForTasks;
  const seesAll = currentSpace() === 'all';

  function isKeptOut(item: FeedItem, board: string | null): boolean {
    const ids = item.kind === 'note' ? hiddenForNotes : hiddenForTasks;
    if (ids.size === 0) return false;
    if (item.kind === 'note' && item.note.notebookId && ids.has(item.note.notebookId)) return true;
    const isHidden = (!!board && ids.has(board)) || (item.kind === 'task' && ids.has(item.task.listId));
    if (!isHidden || (board && lensLists.has(board))) return false;
    // A box that asks for days shows what is planned, wherever it lives.
    return asked.place !== undefined || !asksDay || item.kind !== 'task' || !item.task.scheduledFor;
  }

  return (item) => {
    const board = boardOfItem(plan, item);
    const chosenByLens = !!board && lensLists.has(board);
    if (board && !asked.putAway && !openBoards.has(board)) return false;
    if (board && someday.has(board) && !chosenByLens) return false;
    if (isKeptOut(item, board)) return false;
    return (seesAll || chosenByLens || thingInSpace(plan, item)) && pullsFrom(asked, sourceOf(item, board));
  };
}

function goesFirst(item: FeedItem, spec: FeedSpec): boolean {
  if (item.kind === 'note') return !!item.note.pinned;
  if (spec.pinnedFirst === false) return false;
  if (item.kind === 'task') return !!item.task.starred && item.task.status === 'open';
  return item.kind === 'habit' && !!item.habit.pinned;
}

/** What of a Feed Box and its surroundings decides whether it lets something through. */
interface Asked extends Pick<FeedSpec, 'rules' | 'pullFrom'>, Pick<FeedOptions, 'wrap' | 'place'> {
  putAway: boolean;
}

/** What dates are read by, beside the day that rules are judged on. */
const clockNow = () => [todayKey(), currentTimeZone(), weekStartDay(), viewScopeNow()] as const;

const passing = derivedOfEach(
  feedItemRecord,
  (plan, asked: Asked, day: DayKey, ..._clock: ReturnType<typeof clockNow>): RuleTest => {
    const trackedOnly = !rulesMention(asked.rules, 'habitStatus');
    const tests: RuleTest[] = [
      (item) => item.kind !== 'habit' || !trackedOnly || isHabitTracking(item.habit),
      compileRule(plan, asked.rules, day),
      placeTest(plan, asked),
      itemLensTest(plan, asked.wrap, day),
    ];
    return (item) => tests.every((test) => test(item));
  },
);

/** Works out what a Feed Box shows. */
export function evaluateFeed(plan: PlanDocument, asked: FeedSpec, options: FeedOptions = {}): FeedResult {
  const { spec } = repairFeedSpec(asked);
  const day = options.when ?? todayKey();
  const openOnly = !rulesMention(spec.rules, 'status');
  const inSight = openOnly ? { done: options.done ?? { show: false, keep: 'day' }, day } : undefined;
  const items = gatherFeedItems(plan, spec.kinds, inSight);
  const { rules, putAway = false, pullFrom = {} } = spec;
  const { wrap, place } = options;
  const passes = passing(plan, items, { rules, putAway, pullFrom, wrap, place }, day, ...clockNow());
  const found = items.filter((_item, at) => passes[at]);
  const sorted = doneLast(sortFeedItems(found, spec.sort, spec.desc, plan), (item) =>
    item.kind === 'task' ? item.task : undefined,
  );
  const ordered = [
    ...sorted.filter((item) => goesFirst(item, spec)),
    ...sorted.filter((item) => !goesFirst(item, spec)),
  ];
  const shown = spec.limit > 0 ? ordered.slice(0, spec.limit) : ordered;
  const columns = groupFeedItems(plan, shown, spec.group, spec.groupOrder, spec.cols);
  return { columns, total: found.length, shown: shown.length, openOnly };
}

/** Whether the rules of a Feed Box and the lens of its page let one item through, wherever it lives. */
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
