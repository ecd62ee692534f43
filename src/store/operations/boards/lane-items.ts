import type { BoardKind } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import { columnDropPatch } from '#plan/boards/column-rules.ts';
import { keepsWhatIsPutIn, taskLaneFinder } from '#plan/boards/lane-placement.ts';
import { keepsColumn } from '#plan/boards/own-columns.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { boardRecord, rootOfTask } from '#plan/lists/board-reads.ts';
import { captureList } from '#plan/lists/inbox.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * The lanes of the board that the given lane belongs to. A task that serves a goal is on two boards, the goal's and its
 * list's, and each of them has its own lanes.
 */
function lanesAround({ data }: PlanStore, task: Task, laneId: string): readonly Lane[] {
  const root = boardRecord(data, rootOfTask(data, task)) ?? captureList(data);
  const boards = [root, recordById(data.lists, task.listId)];
  const board = boards.find((each) => each?.lanes?.some((lane) => lane.id === laneId)) ?? root;
  return board?.lanes ?? [];
}

/** What happens to the tasks of a lane that is deleted: they are deleted too, or move to another lane. */
export type LaneTasksChoice = { remove: true } | { move: string };

/** What lies in the lanes of boards. */
export const laneItemReads = {
  /** The tasks that were put into a lane and show there, and not by now in another one because of its rule. */
  laneTasks(this: PlanStore, kind: BoardKind, boardId: string, laneId: string): Task[] {
    const board = boardRecord(this.data, { kind, id: boardId });
    if (!board) return [];
    const laneOf = taskLaneFinder(this.laneBase(board, laneId));
    return this.data.tasks.filter((task) => task.laneId === laneId && laneOf(task) === laneId);
  },
};

/** Putting tasks and notes into the lanes of their boards. */
export const laneItemOperations = {
  /**
   * Puts a task into a lane of its board. A column with a rule changes the task so that it fits, or refuses it. The
   * done column marks the task done, and leaving the done column reopens it. A task that keeps its column on its list
   * gets only what the rule of a lane changes.
   */
  setTaskLane(this: PlanStore, taskId: string, laneId: string): void {
    const task = recordById(this.data.tasks, taskId);
    if (!task) return;
    const lanes = lanesAround(this, task, laneId);
    const lane = lanes.find((each) => each.id === laneId);
    if (lane?.done) {
      if (task.status === 'open') this.toggleTaskDone(taskId);
      return;
    }
    const stays = keepsColumn(this.data, task, laneId);
    const drop = lane?.rule ? columnDropPatch(lane.rule, task) : {};
    if (!drop || (stays && (!lane || keepsWhatIsPutIn(lane)))) return;
    const { scheduledFor, starred } = drop;
    const changes = { ...(!stays && { laneId, doneFromLaneId: null }), ...(starred && { starred }) };
    const reopens = task.status === 'done' && lanes.some(({ done }) => done);
    if (!lane?.rule && !reopens) {
      this.updateTask(taskId, changes);
      return;
    }
    this.batch('Moved', () => {
      if (task.status === 'done') this.toggleTaskDone(taskId);
      if (scheduledFor !== undefined) this.moveToDay([taskId], scheduledFor);
      this.updateTask(taskId, changes);
    });
  },

  setTaskBand(this: PlanStore, taskId: string, bandId: string): void {
    this.updateTask(taskId, { bandId });
  },

  setNoteBand(this: PlanStore, noteId: string, bandId: string): void {
    this.updateNote(noteId, { bandId });
  },

  /** Deletes a lane, after deleting its tasks or moving them to another lane. */
  deleteLaneWith(
    this: PlanStore,
    kind: BoardKind,
    boardId: string,
    laneId: string,
    choice: LaneTasksChoice,
  ): void {
    const tasks = this.laneTasks(kind, boardId, laneId);
    const removes = 'remove' in choice && tasks.length > 0;
    this.batch(removes ? 'Deleted the column and its tasks' : 'Deleted the column', () => {
      for (const { id, status } of tasks) {
        if ('remove' in choice) this.deleteTask(id);
        // Done tasks stay done, even when the done column is the one that is deleted.
        else if (status === 'done') this.updateTask(id, { laneId: choice.move, doneFromLaneId: null });
        else this.setTaskLane(id, choice.move);
      }
      this.keepMovedApart(tasks.map(({ id }) => id));
      this.deleteLane(kind, boardId, laneId);
    });
  },
};
