import { recordById } from '#foundation/records.ts';
import type { DragItem } from '#foundation/ui/drag.ts';
import { bindDropTarget, bindSortableDrop, hasPointerLeft, wouldMove } from '#foundation/ui/drop-targets.ts';
import { onlyOwnOrderDecides, ownOrderAfterDrop } from '#plan/boards/board-order.ts';
import { columnDrop, groupingOn } from '#plan/boards/column-groupings.ts';
import { laneTakesTasks } from '#plan/boards/column-rules.ts';
import { swimlaneSlotOf } from '#plan/boards/lanes.ts';
import type { Lane } from '#plan/document/board-types.ts';
import { taskOnBoard } from '#plan/lists/board-tasks.ts';
import { dropIndex, passedItems } from '#plan/pages/reorder.ts';
import type { TaskMove } from '#plan/tasks/task-move.ts';
import { tellLostGoals } from '#shell/move-to-list.ts';
import type { Strip } from './content.ts';
import { takeByKeys } from './keys.ts';

/** A row that crosses the columns. It is either a lane, or a group with the change that makes a task belong to it. */
export type Band = { key: string } & (
  | { lane: Lane; move?: undefined }
  | { lane?: undefined; move: TaskMove | undefined }
);

/** The name of the undo step for a drop into a column or section. */
export const moveHere = 'Move it here';

/**
 * Stores the lanes of a column and its band if they are defaults that aren't stored yet. Items can then refer to them.
 */
export function ensureLanes({ store, board, slot }: Strip, lane: Lane, band: Band | undefined): void {
  store.ensureLane(board.kind, board.id, lane.id, slot);
  if (band?.lane) store.ensureLane(board.kind, board.id, band.lane.id, swimlaneSlotOf(slot));
}

/** Puts a task into a band. */
export function putInBand({ store }: Strip, taskId: string, band: Band | undefined): void {
  if (band?.lane) store.setTaskBand(taskId, band.lane.id);
  else if (band?.move) store.applyMove(taskId, band.move);
}

/** What a drop on a column of a grouping changes in a task, if it is possible. */
export function groupColumnDrop(
  { store, today }: Strip,
  group: string,
  columnId: string,
): TaskMove | undefined {
  return columnDrop(groupingOn('board', group), columnId, { plan: store.data, today });
}

/** How tasks are put into a column. The caller wraps this in a batch. */
export interface ColumnTaker {
  takes: (taskId: string) => boolean;
  put: (taskId: string) => void;
}

/** Puts tasks into the column of a lane: on the board, in the band and in the lane. */
export function laneTaker(
  strip: Strip,
  lane: Lane,
  band: Band | undefined,
  taskIds: () => readonly string[],
): ColumnTaker {
  const { store, board } = strip;
  const taskNow = (id: string) => recordById(store.data.tasks, id);
  return {
    takes: (id) => taskIds().includes(id) || laneTakesTasks(lane),
    put: (id) => {
      const task = taskNow(id);
      if (!task) return;
      if (!taskOnBoard(store.data, task, board.kind, board.id)) {
        if (board.kind === 'list') store.moveTaskToList(id, board.id);
        else store.fileTaskUnder(id, board.kind, board.id);
      }
      putInBand(strip, id, band);
      const moved = taskNow(id);
      if (moved && strip.laneOfTask(moved) !== lane.id) store.setTaskLane(id, lane.id);
    },
  };
}

/** Puts tasks into a column of a grouping, by changing the value that they are grouped by. */
export function groupTaker({ store, lanes }: Strip, move: TaskMove, band: Band | undefined): ColumnTaker {
  return {
    takes: () => true,
    put: (id) => {
      store.applyMove(id, move);
      if (band?.move) store.applyMove(id, band.move);
      // A task in one of the board's own columns would stay there, so it is removed from it.
      const laneId = recordById(store.data.tasks, id)?.laneId;
      if (lanes.some((lane) => lane.beside && lane.id === laneId)) {
        store.updateTask(id, { laneId: null, doneFromLaneId: null });
      }
    },
  };
}

/**
 * Whether a habit or note would stand in a lane after it was put there. Not every strip shows them, a note stays on its
 * board, and habits follow the rules of the columns.
 */
function holdsCard(strip: Strip, lane: Lane, { kind, id }: DragItem): boolean {
  const { store, board, isListPage, showsHabits, laneOfHabit } = strip;
  if (kind === 'note') {
    const note = recordById(store.data.notes, id);
    return !isListPage && note?.attachedToType === board.kind && note.attachedToId === board.id;
  }
  const habit = recordById(store.data.habits, id);
  if (!habit || !showsHabits) return false;
  const pinned = habit.pinned || lane.rule === 'pinned';
  return laneOfHabit({ ...habit, pinned, laneId: lane.id }) === lane.id;
}

function putNoteInLane({ store }: Strip, id: string, lane: Lane, band: Band | undefined): void {
  if (band?.lane) store.setNoteBand(id, band.lane.id);
  store.setNoteLane(id, lane.id);
}

function putHabitInLane({ store, board }: Strip, id: string, lane: Lane, band: Band | undefined): void {
  const habit = recordById(store.data.habits, id);
  if (!habit) return;
  const boardOfHabit = { goal: habit.goalId, project: habit.projectId, list: habit.listId }[board.kind];
  if (boardOfHabit !== board.id) store.moveHabitToBoard(id, board.kind, board.id);
  if (band?.lane) store.setHabitBand(id, band.lane.id);
  store.setHabitLane(id, lane.id);
  if (lane.rule === 'pinned' && !habit.pinned) store.updateHabit(id, { pinned: true });
}

/** Marks a column while one of its items is being dragged, and while it would accept what is dragged over it. */
export function markDrags(column: HTMLElement): void {
  // This uses classes, because `:has()` selectors would slow down each frame of a drag on a large board.
  column.addEventListener('dragstart', () => column.classList.add('is-source'));
  column.addEventListener('dragend', () => column.classList.remove('is-source'));
  column.addEventListener('dragover', (event) => column.classList.toggle('takes-drop', wouldMove(event)));
  column.addEventListener('dragleave', (event) => {
    if (hasPointerLeft(column, event)) column.classList.remove('takes-drop');
  });
}

/**
 * Lets items be dropped on the column of a lane, also on its head or when it is folded. Tasks go to the position where
 * they are dropped.
 */
export function bindLaneDrops(
  strip: Strip,
  column: HTMLElement,
  zone: HTMLElement,
  {
    lane,
    band,
    taskIds,
    tasksBeside,
    cardIds,
    taker,
  }: {
    lane: Lane;
    band: Band | undefined;
    /** The ids of the tasks that the column has now, in the order on the screen. */
    taskIds: () => readonly string[];
    /** Those among which a task can be moved. */
    tasksBeside: (id: string) => readonly string[];
    /** The ids of the habits and notes that the column has now. */
    cardIds: () => readonly string[];
    taker: ColumnTaker;
  },
): void {
  const { store, view } = strip;
  const at = () => ({ plan: store.data, today: strip.today });
  const accepts = (item: DragItem) =>
    item.kind === 'task'
      ? taker.takes(item.id)
      : !cardIds().includes(item.id) && holdsCard(strip, lane, item);
  const tasksNow = (ids: readonly string[]) => ids.flatMap((id) => recordById(store.data.tasks, id) ?? []);
  /** The tasks among which a drop into a gap of the column puts one, and the positions of both among them. */
  const placeOf = (id: string, gap: number) => {
    const held = tasksBeside(id);
    const above = gap - taskIds().indexOf(held[0] ?? '');
    return { held, from: held.indexOf(id), to: Math.max(0, Math.min(above, held.length)) };
  };
  /** In its column, a task only passes others if nothing but the person's own order decides which one comes first. */
  const moves = ({ id }: DragItem, gap: number) => {
    const { held, from, to } = placeOf(id, gap);
    const task = recordById(store.data.tasks, id);
    if (!task || from < 0) return true;
    return tasksNow(passedItems(held, from, to)).some(onlyOwnOrderDecides(task, view, at()));
  };
  const take = ({ kind, id }: DragItem, gap: number) => {
    const { held, from, to } = placeOf(id, gap);
    const newOrder = () => {
      const others = held.filter((other) => other !== id);
      const ids = others.toSpliced(dropIndex(from, to, from >= 0), 0, id);
      return ownOrderAfterDrop(tasksNow(ids), id, view, at());
    };
    const putHere = () => {
      ensureLanes(strip, lane, band);
      if (kind === 'note') putNoteInLane(strip, id, lane, band);
      else if (kind === 'habit') putHabitInLane(strip, id, lane, band);
      else if (kind === 'task') {
        taker.put(id);
        store.sequenceTasks(newOrder() ?? []);
      }
    };
    tellLostGoals(store, [id], 'Moved', () => store.batch(moveHere, putHere));
  };

  takeByKeys(column, (item) => {
    const isAccepted = accepts(item);
    if (isAccepted) take(item, 0);
    return isAccepted;
  });
  // `index` only counts rows that are drawn, but a long column doesn't draw all of them. So the position is found by
  // the task below the gap.
  const gapOf = (index: number) => {
    const held = taskIds();
    const below = [...zone.querySelectorAll<HTMLElement>('.task')].slice(index);
    const next = below.find(({ dataset }) => held.includes(dataset.task ?? ''));
    return next ? held.indexOf(next.dataset.task ?? '') : held.length;
  };
  bindSortableDrop(zone, '.task', {
    area: column,
    kind: ['task', 'note', 'habit'],
    accepts,
    moves: (item, index) => moves(item, gapOf(index)),
    drop: (item, index) => take(item, gapOf(index)),
  });
}

/** Lets tasks be dropped on a column of a grouping. `taskIds` returns the tasks that the column has now. */
export function bindGroupDrops(
  { store }: Strip,
  column: HTMLElement,
  { put }: ColumnTaker,
  taskIds: () => readonly string[],
): void {
  const accepts = ({ kind, id }: DragItem) => kind === 'task' && !taskIds().includes(id);
  const take = ({ id }: DragItem) => {
    tellLostGoals(store, [id], 'Moved', () => store.batch('Moved', () => put(id)));
  };
  takeByKeys(column, (item) => {
    if (accepts(item)) take(item);
    return accepts(item);
  });
  bindDropTarget(column, { accepts, drop: take });
}
