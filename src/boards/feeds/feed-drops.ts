import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { DragItem } from '#foundation/ui/drag.ts';
import { columnDrop, type Grouping, groupings, isValueKey } from '#plan/boards/column-groupings.ts';
import { columnDropPatch } from '#plan/boards/column-rules.ts';
import type { FeedKind } from '#plan/feeds/feed-item.ts';
import { defaultFeedColumns, type FeedOwnColumn } from '#plan/feeds/feed-spec.ts';
import { categoryStatus, goalCategoryOrder } from '#plan/goals/goal-categories.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { boardKindOf } from '#plan/lists/board-reads.ts';
import { tellLostGoals } from '#shell/move-to-list.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Makes a thing belong to the value that a column or section stands for. */
type Drop = (store: PlanStore, id: string, key: string, own: readonly FeedOwnColumn[]) => void;
type Drops = Partial<Record<FeedKind, Drop>>;

const moveIn = ({ data }: PlanStore, grouping: Grouping, key: string) =>
  columnDrop(grouping, key, { plan: data, today: todayKey() }).move;

/** Changes a task as the columns of every view do. */
const moveTask =
  (grouping: Grouping): Drop =>
  (store, id, key) => {
    const move = moveIn(store, grouping, key);
    if (move) store.applyMove(id, move);
  };

/** Makes a task fit the rule of a column that the box has of its own. */
const fitIntoColumn: Drop = (store, id, key, own) => {
  const task = recordById(store.data.tasks, id);
  const column = recordById(own.length > 0 ? own : defaultFeedColumns, key);
  const patch = task && column && columnDropPatch(column.rule, task);
  if (!patch || column.rule === 'default') return;
  const { done = false, scheduledFor, starred } = patch;
  if ((task.status === 'done') !== done) store.toggleTaskDone(id);
  if (scheduledFor !== undefined) store.scheduleTask(id, scheduledFor, task.scheduledStart);
  if (starred) store.setStarred('task', id, true);
};

/** Puts a pillar in the place of the main one; on a board it comes before the others instead. */
const setMainPillar =
  (kind: 'task' | 'note' | 'habit'): Drop =>
  (store, id, key) => {
    const { tasks, notes, habits } = store.data;
    const records = { task: tasks, note: notes, habit: habits }[kind];
    const others = pillarIdsOf(records.find((record) => record.id === id)).slice(1);
    store.setPillars(kind, id, [key, ...others]);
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

// By the grouping and the kind of thing. What is not here cannot be dropped.
const dropsOfGroup: Readonly<Record<string, Drops>> = {
  day: { task: moveTask(groupings.due) },
  deadline: { task: moveTask(groupings.deadline) },
  timeOfDay: {
    task: moveTask(groupings.time),
    habit: (store, id, key) =>
      store.updateHabit(id, { at: moveIn(store, groupings.time, key)?.startTime ?? null }),
  },
  columns: { task: fitIntoColumn },
  board: toBoard,
  boardOnly: toBoard,
  pillar: {
    task: setMainPillar('task'),
    note: setMainPillar('note'),
    habit: setMainPillar('habit'),
    vision: (store, id, key) => store.updateGoal(id, { pillarId: key }),
  },
  stage: { task: moveTask(groupings.stage) },
  starred: {
    task: moveTask(groupings.starred),
    note: (store, id, key) => store.setStarred('note', id, key === 'yes'),
    habit: (store, id, key) => store.setHabitPinned(id, key === 'yes'),
  },
  impact: { task: moveTask(groupings.impact) },
  visionStage: {
    vision(store, id, key) {
      const category = goalCategoryOrder.find((each) => each === key);
      const reached = category === 'achieved' && {
        achievedAt: recordById(store.data.goals, id)?.achievedAt ?? todayKey(),
      };
      if (category) store.updateGoal(id, { ...categoryStatus(category), ...reached });
    },
  },
};

/** Whether a drop on the columns of a grouping can change this kind of thing. */
export function takesFeedDrop(group: string, kind: string): boolean {
  return dropsOfGroup[group]?.[kind as FeedKind] !== undefined;
}

/**
 * Changes something so that it belongs in the column or section that a key of a grouping stands for, in one step.
 * `own` are the columns that the box has of its own.
 */
export function applyFeedDrop(
  store: PlanStore,
  group: string,
  key: string,
  { kind, id }: DragItem,
  own: readonly FeedOwnColumn[] = [],
): void {
  const drop = isValueKey(key) && dropsOfGroup[group]?.[kind as FeedKind];
  const says = 'Moved';
  if (drop) tellLostGoals(store, [id], says, () => store.batch(says, () => drop(store, id, key, own)));
}
