import type { ColumnAdd } from '#boards/column-adders.ts';
import type { BoardRef, DayKey } from '#foundation/basic-types.ts';
import { longDateLabel, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { makeButton } from '#foundation/ui/element.ts';
import { openRowMenu } from '#foundation/ui/row-menu.ts';
import { columnDrop, groupingOn, groupings, isValueKey } from '#plan/boards/column-groupings.ts';
import { columnDropPatch } from '#plan/boards/column-rules.ts';
import { goneKey } from '#plan/boards/item-groups.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { evaluateFeed } from '#plan/feeds/feed.ts';
import { nofitKey } from '#plan/feeds/feed-columns.ts';
import { feedBoardOf, feedNewItemDefaults } from '#plan/feeds/feed-defaults.ts';
import { type FeedItem, type FeedKind, feedItemTitle } from '#plan/feeds/feed-item.ts';
import {
  categoryStatus,
  type GoalCategory,
  goalCategoryOrder,
  goalKindLabels,
} from '#plan/goals/goal-categories.ts';
import { pillarFields, uniqueIds } from '#plan/links/record-links.ts';
import { boardKindOf, boardTitleOf } from '#plan/lists/board-reads.ts';
import { listIdOfBoard } from '#plan/lists/owned-lists.ts';
import { boardOfItem } from '#plan/rules/rule-values.ts';
import { defaultNewTaskDay } from '#plan/tasks/new-task-day.ts';
import { hasQuickAddHost, openQuickAdd } from '#tasks/capture/quick-add.ts';
import type { DrawnFeed } from './drawn-feed.ts';
import { applyFeedDrop, boardGroups, type FeedPlace, feedItemNow } from './feed-drops.ts';
import { sayInFeed } from './feed-notices.ts';

const keyIn = (place: FeedPlace, ...groups: string[]): string | undefined =>
  place.find(({ group, key }) => groups.includes(group) && isValueKey(key))?.key;

/**
 * The board for new items in a place: the one that the place stands for, else the one that the rules of the box
 * require.
 */
function boardOfPlace({ store, spec }: DrawnFeed, place: FeedPlace): BoardRef | undefined {
  const id = keyIn(place, ...boardGroups) ?? feedBoardOf(spec);
  return id ? { kind: boardKindOf(store.data, id), id } : undefined;
}

/** The day for new tasks in a place: null for no day, or undefined if the place doesn't say. */
function dayOfPlace({ store, spec, own }: DrawnFeed, place: FeedPlace): DayKey | null | undefined {
  const column = recordById(own, keyIn(place, 'columns'));
  const at = { plan: store.data, today: todayKey() };
  const move = columnDrop(groupings.due, keyIn(place, 'day') ?? '', at);
  const patch = column && columnDropPatch(column.rule, { scheduledFor: null });
  const day = (move ?? patch)?.scheduledFor;
  // Null is a valid answer: a task without a day.
  return day === undefined ? feedNewItemDefaults(spec).task.scheduledFor : day;
}

function createTask(feed: DrawnFeed, place: FeedPlace, title: string): string {
  const { store, spec, own } = feed;
  const { task: fields, stageId } = feedNewItemDefaults(spec);
  const board = boardOfPlace(feed, place);
  const { id } = store.addTask(title, { ...fields, tags: tagsFor(place, fields.tags) });
  if (board?.kind === 'list') store.moveTaskToList(id, board.id);
  else if (board) store.fileTaskUnder(id, board.kind, board.id);
  if (fields.scheduledFor === undefined) {
    const day = defaultNewTaskDay(store.data, recordById(store.data.tasks, id)?.listId);
    if (day) store.scheduleTask(id, day);
  }
  if (stageId) store.setTaskStage(id, stageId);
  const put = (group: string, key: string) => applyFeedDrop(store, group, key, { kind: 'task', id }, own);
  if (fields.pillarId && !keyIn(place, 'pillar')) put('pillar', fields.pillarId);
  for (const { group, key } of place) if (!boardGroups.includes(group)) put(group, key);
  return id;
}

const tagsFor = (place: FeedPlace, tags: readonly string[] = []): string[] | undefined => {
  const all = uniqueIds([...tags, keyIn(place, 'tag')]);
  return all.length > 0 ? all : undefined;
};

function createNote(feed: DrawnFeed, place: FeedPlace, title: string, body?: string): string {
  const { store, spec } = feed;
  const { note: fields } = feedNewItemDefaults(spec);
  const board = boardOfPlace(feed, place);
  const pillar = keyIn(place, 'pillar');
  const { id } = store.addNote({
    ...fields,
    ...(board && { attachedToType: board.kind, attachedToId: board.id }),
    ...(pillar && pillarFields([pillar])),
    tags: tagsFor(place, fields.tags),
    title,
    ...(body && { body }),
  });
  if (keyIn(place, 'starred') === 'yes') store.setStarred('note', id, true);
  return id;
}

function createHabit(feed: DrawnFeed, place: FeedPlace, title: string): string {
  const { store, spec } = feed;
  const { habit: fields } = feedNewItemDefaults(spec);
  const board = boardOfPlace(feed, place);
  const { id } = store.addHabit(title, { ...fields, tags: tagsFor(place, fields.tags) });
  if (board) store.moveHabitToBoard(id, board.kind, board.id);
  // This comes after moving it to the board, which changes the pillars.
  for (const { group, key } of place) {
    if (!boardGroups.includes(group)) applyFeedDrop(store, group, key, { kind: 'habit', id });
  }
  return id;
}

const stageOfPlace = (place: FeedPlace): GoalCategory | undefined =>
  goalCategoryOrder.find((category) => category === keyIn(place, 'visionStage'));

function createGoal({ store, spec }: DrawnFeed, place: FeedPlace, title: string): string | undefined {
  const { vision: fields } = feedNewItemDefaults(spec);
  const { pillars } = store.data;
  const pillarId =
    keyIn(place, 'pillar') ??
    fields.pillarId ??
    (pillars.find(({ system }) => system === 'unassigned') ?? pillars[0])?.id;
  if (!pillarId) return undefined;
  const stage = stageOfPlace(place);
  const { status = 'dormant' } = stage ? categoryStatus(stage) : fields;
  return store.addGoal({
    why: '',
    measure: { kind: 'binary', done: false },
    ...fields,
    status,
    ...(status === 'achieved' && { achievedAt: todayKey() }),
    title,
    pillarId,
  }).id;
}

const createOfKind = { task: createTask, note: createNote, habit: createHabit, vision: createGoal };

const homes: Readonly<Record<FeedKind, string>> = {
  task: 'your Inbox',
  note: 'your notes',
  habit: 'your habits',
  vision: 'your goals',
};

/** The name of the place where an item is stored, to tell the person. */
export function feedPlaceName(plan: PlanDocument, item: FeedItem): string {
  const board = item.kind !== 'vision' && boardOfItem(plan, item);
  return board ? boardTitleOf(plan, board) : homes[item.kind];
}

/** Whether an item is among those that the box shows now, with its limit and all else that it leaves out. */
function isShown({ store, spec, lens, done, place }: DrawnFeed, { kind, id }: FeedItem): boolean {
  const { columns } = evaluateFeed(store.data, spec, { wrap: lens, done, place });
  return columns.some(({ items }) => items.some((item) => item.kind === kind && item.id === id));
}

/** If the box doesn't show a new item, makes it say where the item went. */
function sayWhenNotShown(feed: DrawnFeed, kind: FeedKind, id: string): void {
  const { store, blockId } = feed;
  const item = feedItemNow(store.data, kind, id);
  if (!item || isShown(feed, item)) return;
  const day = item.kind === 'task' && item.task.scheduledFor;
  const where = feedPlaceName(store.data, item) + (day ? ` for ${longDateLabel(day)}` : '');
  sayInFeed(blockId, `“${feedItemTitle(item)}” was added to ${where}. It isn’t shown here.`);
}

const addLabels = { task: 'Task', note: 'Note', habit: 'Habit' };

function addOfKind(feed: DrawnFeed, place: FeedPlace, kind: FeedKind): ColumnAdd {
  const { store } = feed;
  const stage = stageOfPlace(place);
  const label = kind === 'vision' ? goalKindLabels[stage ?? 'goal'] : addLabels[kind];
  const board = boardOfPlace(feed, place);
  return {
    label,
    placeholder: kind === 'note' ? 'Take a note…' : 'Title',
    compose: kind === 'note',
    defaults: {
      board,
      ...(kind === 'task' && {
        listId: board && listIdOfBoard(store.data, board),
        day: dayOfPlace(feed, place),
      }),
    },
    onAdd: (title, body) => {
      const id = store.batch(`Added a ${label.toLowerCase()}`, () =>
        createOfKind[kind](feed, place, title, body),
      );
      if (!id) return;
      // The sheet for new items first applies its own choices to the item.
      setTimeout(() => sayWhenNotShown(feed, kind, id));
    },
  };
}

const kindOrder: readonly FeedKind[] = ['task', 'note', 'habit', 'vision'];

/** Whether no new task can get into a column or section, such as "Overdue". */
function refusesTasks({ store, own }: DrawnFeed, { group, key }: FeedPlace[number]): boolean {
  const column = group === 'columns' && recordById(own, key);
  if (column) return columnDropPatch(column.rule, { scheduledFor: null }) === null;
  const at = { plan: store.data, today: todayKey() };
  const drop = isValueKey(key) && groupingOn('feed', group)?.drop;
  return drop ? drop(key, at) === undefined : false;
}

/** The kinds of items that can be added in a place. */
function kindsFor(feed: DrawnFeed, place: FeedPlace): FeedKind[] {
  if (place.some(({ key }) => key === goneKey || key === nofitKey)) return [];
  const only = keyIn(place, 'type');
  const canHold = (kind: FeedKind) =>
    only ? kind === only : kind !== 'task' || !place.some((each) => refusesTasks(feed, each));
  return kindOrder.filter((kind) => feed.spec.kinds.includes(kind) && canHold(kind));
}

/**
 * The buttons that add items to a column or section of a Feed Box, so that they belong there. Without a place, they add
 * to the whole box.
 */
export function feedAdds(feed: DrawnFeed, place: FeedPlace = []): ColumnAdd[] {
  return kindsFor(feed, place).map((kind) => addOfKind(feed, place, kind));
}

/** The "+" button in the head of a section. If several kinds of items are possible, it asks for one. */
export function sectionAddButton(
  feed: DrawnFeed,
  place: FeedPlace,
  label: string,
): HTMLButtonElement | undefined {
  const kinds = kindsFor(feed, place).filter((kind) => kind !== 'vision');
  const [first] = kinds;
  if (!first || !hasQuickAddHost()) return undefined;
  const add = (kind: typeof first) => {
    const { defaults = {}, onAdd = () => {} } = addOfKind(feed, place, kind);
    openQuickAdd({ kind, defaults, onAdd });
  };
  const button = makeButton(
    'bcol-split-add',
    () => {
      if (kinds.length === 1) add(first);
      else {
        const items = kinds.map((kind) => ({ label: addLabels[kind], run: () => add(kind) }));
        openRowMenu({ anchor: button, items });
      }
    },
    '+',
  );
  const what = kinds.length > 1 ? 'a task or note' : `a ${addLabels[first].toLowerCase()}`;
  button.title = label ? `Add ${what} to ${label}` : `Add ${what}`;
  button.ariaLabel = button.title;
  return button;
}
