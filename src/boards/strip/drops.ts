import { recordById } from '#foundation/records.ts';
import { type DragItem, isDraggedFrom } from '#foundation/ui/drag.ts';
import { bindDropTarget, bindSortableDrop, hasPointerLeft, wouldMove } from '#foundation/ui/drop-targets.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';
import { onlyOwnOrderDecides, ownOrderAfterDrop } from '#plan/boards/board-order.ts';
import { columnDrop, groupingOn } from '#plan/boards/column-groupings.ts';
import { columnRules, laneTakesTasks, taskFitsColumnRule } from '#plan/boards/column-rules.ts';
import { keepsWhatIsPutIn } from '#plan/boards/lane-placement.ts';
import { swimlaneSlotOf } from '#plan/boards/lanes.ts';
import { keepsColumn, keepsColumnText } from '#plan/boards/own-columns.ts';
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

/** Brings a task from elsewhere to the board. A list gives it its own pillars. */
export function bringToBoard({ store, board: { kind, id } }: Strip, taskId: string): void {
  const task = recordById(store.data.tasks, taskId);
  if (!task || taskOnBoard(store.data, task, kind, id)) return;
  if (kind === 'list') store.moveTaskToList(taskId, id);
  else store.fileTaskUnder(taskId, kind, id);
}

/** Puts tasks into the column of a lane: on the board, in the band and in the lane. */
export function laneTaker(
  strip: Strip,
  lane: Lane,
  band: Band | undefined,
  taskIds: () => readonly string[],
): ColumnTaker {
  const { store } = strip;
  return {
    takes: (id) => taskIds().includes(id) || laneTakesTasks(lane),
    put: (id) => {
      bringToBoard(strip, id);
      putInBand(strip, id, band);
      const moved = recordById(store.data.tasks, id);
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
 * How a person arranges the tasks of a column, or of a section in it. `held` returns their ids in the order on the
 * screen, and `zone` has their rows.
 */
function ownOrder({ store, view, today }: Strip, zone: HTMLElement, held: () => readonly string[]) {
  const at = () => ({ plan: store.data, today });
  const tasksNow = (ids: readonly string[]) => ids.flatMap((id) => recordById(store.data.tasks, id) ?? []);
  return {
    // `index` only counts rows that are drawn, but a long column doesn't draw all of them. So the position is found by
    // the task below the gap.
    gapOf(index: number): number {
      const ids = held();
      const below = [...zone.querySelectorAll<HTMLElement>('.task')].slice(index);
      const next = below.find(({ dataset }) => ids.includes(dataset.task ?? ''));
      return next ? ids.indexOf(next.dataset.task ?? '') : ids.length;
    },
    /** One of the tasks only passes others if nothing but the person's own order decides which one comes first. */
    moves(id: string, gap: number): boolean {
      const task = recordById(store.data.tasks, id);
      const passed = tasksNow(passedItems(held(), held().indexOf(id), gap));
      return task !== undefined && passed.some(onlyOwnOrderDecides(task, view, at()));
    },
    /** Returns the function that puts a task into a gap, after it has been changed so that it belongs here. */
    placing(id: string, gap: number): () => void {
      const from = held().indexOf(id);
      const others = held().filter((other) => other !== id);
      const ids = others.toSpliced(dropIndex(from, gap, from >= 0), 0, id);
      return () => store.sequenceTasks(ownOrderAfterDrop(tasksNow(ids), id, view, at()));
    },
  };
}

/** Lets the tasks of a section be arranged among each other. */
export function bindSectionOrder(strip: Strip, section: HTMLElement, ids: readonly string[]): void {
  const { gapOf, moves, placing } = ownOrder(strip, section, () => ids);
  bindSortableDrop(section, '.task', {
    kind: 'task',
    accepts: ({ id }) => ids.includes(id),
    moves: ({ id }, index) => moves(id, gapOf(index)),
    drop: ({ id }, index) => strip.store.batch(moveHere, placing(id, gapOf(index))),
  });
}

/** Whether a gap between the rows of a column is in the section of the dragged task, if there are sections. */
function isInOwnSection(zone: HTMLElement, index: number): boolean {
  const next = zone.querySelectorAll('.task')[index];
  const section = next ? next.closest('.bcol-split') : [...zone.querySelectorAll('.bcol-split')].at(-1);
  return !section || isDraggedFrom(section);
}

/** The column in which a task of the board stands by its rules, if the board isn't grouped by something else. */
function ownColumnOf({ store, board, lanes, isByColumn, laneOfTask }: Strip, taskId: string) {
  const task = recordById(store.data.tasks, taskId);
  if (!isByColumn || !task || !taskOnBoard(store.data, task, board.kind, board.id)) return undefined;
  return recordById(lanes, laneOfTask(task));
}

/** Says where a task is that was put into a column with a rule, but fits an earlier one, too, and so stands there. */
function tellEarlierColumn(strip: Strip, taskId: string, lane: Lane, before: Lane | undefined): void {
  const rule = columnRules.find(({ id }) => id === lane.rule);
  const now = ownColumnOf(strip, taskId);
  if (!rule || !now || now.id === lane.id) return;
  const stands = now.id === before?.id ? 'stays in' : 'goes to';
  showPlainToast(`${rule.name}. It ${stands} ${now.name}, which comes first.`);
}

/** Whether a task that was put into a lane stands in another one, because it keeps its own. */
function staysElsewhere({ store, laneOfTask }: Strip, taskId: string, lane: Lane): boolean {
  const task = recordById(store.data.tasks, taskId);
  const isElsewhere = task !== undefined && laneOfTask(task) !== lane.id;
  return isElsewhere && keepsWhatIsPutIn(lane) && keepsColumn(store.data, task, lane.id);
}

/** Puts an item into a lane, as one step to undo, and says so if it has left a goal or stands in another lane. */
export function putAndTell(strip: Strip, { kind, id }: DragItem, lane: Lane, put: () => void): void {
  const { store } = strip;
  const before = ownColumnOf(strip, id);
  if (tellLostGoals(store, [id], 'Moved', () => store.batch(moveHere, put))) return;
  if (kind === 'task' && staysElsewhere(strip, id, lane)) showPlainToast(keepsColumnText);
  else tellEarlierColumn(strip, id, lane, before);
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
    cardIds,
    taker,
  }: {
    lane: Lane;
    band: Band | undefined;
    /** The ids of the tasks that the column has now, in the order on the screen. */
    taskIds: () => readonly string[];
    /** The ids of the habits and notes that the column has now. */
    cardIds: () => readonly string[];
    taker: ColumnTaker;
  },
): void {
  const { store } = strip;
  const { gapOf, moves, placing } = ownOrder(strip, zone, taskIds);
  const accepts = (item: DragItem) =>
    item.kind === 'task'
      ? taker.takes(item.id)
      : !cardIds().includes(item.id) && holdsCard(strip, lane, item);
  const take = (item: DragItem, gap: number) => {
    const { kind, id } = item;
    const place = placing(id, gap);
    putAndTell(strip, item, lane, () => {
      ensureLanes(strip, lane, band);
      if (kind === 'note') putNoteInLane(strip, id, lane, band);
      else if (kind === 'habit') putHabitInLane(strip, id, lane, band);
      else if (kind === 'task') {
        taker.put(id);
        if (!staysElsewhere(strip, id, lane)) place();
      }
    });
  };

  // One that stands in an earlier column, and already fits this one, can't get here.
  const fitsInVain = (taskId: string) => {
    const task = recordById(store.data.tasks, taskId);
    const now = ownColumnOf(strip, taskId);
    const isPulled = task && now && !keepsWhatIsPutIn(now) && !now.done;
    return isPulled && taskFitsColumnRule(lane.rule ?? '', task, strip.today);
  };
  takeByKeys(column, (item) => {
    if (!accepts(item) || fitsInVain(item.id)) return false;
    take(item, 0);
    return staysElsewhere(strip, item.id, lane) ? 'refused' : true;
  });
  bindSortableDrop(zone, '.task', {
    area: column,
    kind: ['task', 'note', 'habit'],
    accepts,
    moves: ({ id }, index) =>
      !taskIds().includes(id) || (isInOwnSection(zone, index) && moves(id, gapOf(index))),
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
