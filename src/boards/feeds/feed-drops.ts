import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { DragItem } from '#foundation/ui/drag.ts';
import { deadlineDropMove, dueDropMove, timeOrImpactDropMove } from '#plan/boards/board-drops.ts';
import type { FeedKind } from '#plan/feeds/feed-item.ts';
import { defaultFeedColumns, type FeedOwnColumn } from '#plan/feeds/feed-spec.ts';
import { categoryStatus, goalCategoryOrder } from '#plan/goals/goal-categories.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';
import { boardKindOf } from '#plan/lists/board-reads.ts';
import { columnDropPatch } from '#plan/rules/column-rules.ts';
import { impactLevels } from '#plan/tasks/impact.ts';
import type { TaskMove } from '#plan/tasks/task-move.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Whether a column or section stands for a value that things can have, not for those without one. */
export function isRealKey(key: string): boolean {
  return key !== '' && !key.startsWith('~');
}

/** Makes a thing belong to the value that a column or section stands for. */
type Drop = (store: PlanStore, id: string, key: string, own: readonly FeedOwnColumn[]) => void;
type Drops = Partial<Record<FeedKind, Drop>>;

const moveTask =
  (moveOf: (key: string) => TaskMove | null): Drop =>
  (store, id, key) => {
    const move = moveOf(key);
    if (move) store.applyMove(id, move);
  };

const timeMove = (key: string) => timeOrImpactDropMove('time', key);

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

/** Puts a pillar in the place of the main one. */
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
  day: { task: moveTask(dueDropMove) },
  deadline: { task: moveTask(deadlineDropMove) },
  timeOfDay: {
    task: moveTask(timeMove),
    habit: (store, id, key) => store.updateHabit(id, { at: timeMove(key)?.startTime ?? null }),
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
  stage: { task: (store, id, key) => store.setTaskStage(id, key) },
  starred: {
    task: (store, id, key) => store.setStarred('task', id, key === 'yes'),
    note: (store, id, key) => store.setStarred('note', id, key === 'yes'),
    habit: (store, id, key) => store.setHabitPinned(id, key === 'yes'),
  },
  impact: {
    task(store, id, key) {
      store.updateTask(id, { impact: impactLevels.find((level) => level.id === key)?.id ?? null });
    },
  },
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
  const drop = isRealKey(key) && dropsOfGroup[group]?.[kind as FeedKind];
  if (drop) store.batch('Moved', () => drop(store, id, key, own));
}
