import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { DragItem } from '#foundation/ui/drag.ts';
import {
  columnDrop,
  type Grouping,
  groupingOn,
  groupings,
  isValueKey,
} from '#plan/boards/column-groupings.ts';
import { columnDropPatch } from '#plan/boards/column-rules.ts';
import { storedGroupings } from '#plan/boards/stored-names.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { feedColumnFinder } from '#plan/feeds/feed-columns.ts';
import { type FeedItem, type FeedKind, habitItem, noteItem, taskItem } from '#plan/feeds/feed-item.ts';
import { defaultFeedColumns, type FeedOwnColumn } from '#plan/feeds/feed-spec.ts';
import { categoryStatus, goalCategoryOrder } from '#plan/goals/goal-categories.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { boardKindOf } from '#plan/lists/board-reads.ts';
import { startWhenMoved } from '#plan/tasks/task-series.ts';
import { tellLostGoals } from '#shell/move-to-list.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A column, and possibly a section of it. For each, `group` is the grouping and `key` its value. */
export type FeedPlace = readonly { group: string; key: string }[];

/** The groupings whose columns are lists, goals and projects. */
export const boardGroups: readonly string[] = ['board', 'boardOnly'];

/** Changes an item so that it belongs to the value that a column or section stands for. */
type Drop = (store: PlanStore, id: string, key: string, own: readonly FeedOwnColumn[]) => void;
type Drops = Partial<Record<FeedKind, Drop>>;

const moveIn = ({ data }: PlanStore, by: Grouping, key: string) =>
  columnDrop(by, key, { plan: data, today: todayKey() });

/** Changes a task so that it matches the rule of a custom column of the box. */
const fitIntoColumn: Drop = (store, id, key, own) => {
  const task = recordById(store.data.tasks, id);
  const column = recordById(own.length > 0 ? own : defaultFeedColumns, key);
  const patch = task && column && columnDropPatch(column.rule, task);
  if (!patch || column.rule === 'default') return;
  const { done = false, scheduledFor, starred } = patch;
  if ((task.status === 'done') !== done) store.toggleTaskDone(id);
  if (scheduledFor !== undefined) store.scheduleTask(id, scheduledFor, startWhenMoved(task, scheduledFor));
  if (starred) store.setStarred('task', id, true);
};

/** Replaces the main pillar of an item and keeps its other pillars. */
const setMainPillar =
  (kind: 'task' | 'note' | 'habit'): Drop =>
  (store, id, key) => {
    const record = recordById<Task | Note | Habit>(store.data[`${kind}s`], id);
    store.setPillars(kind, id, [key, ...pillarIdsOf(record).slice(1)]);
  };

const toBoard: Drops = {
  task(store, id, key) {
    const kind = boardKindOf(store.data, key);
    if (kind === 'list') store.moveTaskToList(id, key);
    else store.fileTaskUnder(id, kind, key);
  },
  note(store, id, key) {
    const attachedToType = boardKindOf(store.data, key);
    store.updateNote(id, { attachedToType, attachedToId: key, laneId: null });
  },
  habit: (store, id, key) => store.moveHabitToBoard(id, boardKindOf(store.data, key), key),
};

// What happens to tasks otherwise is said by the grouping itself.
const dropsOfGroup: Readonly<Record<string, Drops>> = {
  time: {
    habit: (store, id, key) =>
      store.updateHabit(id, { at: moveIn(store, groupings.time, key)?.startTime ?? null }),
  },
  columns: { task: fitIntoColumn },
  board: toBoard,
  pillar: {
    task: setMainPillar('task'),
    note: setMainPillar('note'),
    habit: setMainPillar('habit'),
    vision: (store, id, key) => store.updateGoal(id, { pillarId: key }),
  },
  starred: {
    note: (store, id, key) => store.setStarred('note', id, key === 'yes'),
    habit: (store, id, key) => store.setHabitPinned(id, key === 'yes'),
  },
  goalCategory: {
    vision(store, id, key) {
      const category = goalCategoryOrder.find((each) => each === key);
      const reached = category === 'achieved' && {
        achievedAt: recordById(store.data.goals, id)?.achievedAt ?? todayKey(),
      };
      if (category) store.updateGoal(id, { ...categoryStatus(category), ...reached });
    },
  },
};

/** What a drop on the columns of a grouping does to an item of this kind, if it can be dropped there. */
function dropOf(group: string, kind: string): Drop | undefined {
  const own = dropsOfGroup[storedGroupings.feed.get(group) ?? group]?.[kind as FeedKind];
  const by = groupingOn('feed', group);
  if (own || kind !== 'task' || !by?.drop || by.feed?.isFixed) return own;
  // The same as on a column of any other page.
  return (store, id, key) => {
    const move = moveIn(store, by, key);
    if (move) store.applyMove(id, move);
  };
}

/** Whether an item of this kind can be dropped on the columns of a grouping. */
export function takesGroupDrop(group: string, kind: string): boolean {
  return dropOf(group, kind) !== undefined;
}

/**
 * Changes an item so that it belongs to the column or section with a key of a grouping, as one step to undo. `own` are
 * the box's own columns.
 */
export function applyFeedDrop(
  store: PlanStore,
  group: string,
  key: string,
  { kind, id }: DragItem,
  own: readonly FeedOwnColumn[] = [],
): void {
  const drop = isValueKey(key) && dropOf(group, kind);
  const says = 'Moved';
  if (drop) tellLostGoals(store, [id], says, () => store.batch(says, () => drop(store, id, key, own)));
}

/** The item of a kind and id as it is now. */
export function feedItemNow(plan: PlanDocument, kind: string, id: string): FeedItem | undefined {
  const task = kind === 'task' && recordById(plan.tasks, id);
  const note = kind === 'note' && recordById(plan.notes, id);
  const habit = kind === 'habit' && recordById(plan.habits, id);
  const vision = kind === 'vision' && recordById(plan.goals, id);
  if (task) return taskItem(task);
  if (note) return noteItem(note);
  if (habit) return habitItem(habit);
  return vision ? { kind: 'vision', id, vision } : undefined;
}

/**
 * Changes an item so that it belongs to all of a place, as one step to undo. Where it is already, it keeps what it has,
 * such as its exact time.
 */
export function dropInPlace(
  store: PlanStore,
  place: FeedPlace,
  dropped: DragItem,
  own?: readonly FeedOwnColumn[],
): void {
  // A list gives what comes to it its own pillars, so it comes first.
  const isBoard = ({ group }: FeedPlace[number]) => boardGroups.includes(group);
  const inOrder = place.toSorted((a, b) => Number(isBoard(b)) - Number(isBoard(a)));
  store.batch('Moved', () => {
    for (const { group, key } of inOrder) {
      const item = feedItemNow(store.data, dropped.kind, dropped.id);
      const isThere = item && feedColumnFinder(store.data, group, own)(item).includes(key);
      if (!isThere) applyFeedDrop(store, group, key, dropped, own);
    }
  });
}
