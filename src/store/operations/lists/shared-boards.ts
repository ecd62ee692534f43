import type { BoardKind, DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { isColumnRule } from '#plan/boards/column-rules.ts';
import { laneSlot, lanesOf, mainSlot } from '#plan/boards/lanes.ts';
import { deletedOnShare, isDeletedByOther } from '#plan/changes/trash.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { Task } from '#plan/document/task-types.ts';
import { boardRecord, boardTitleOf } from '#plan/lists/board-reads.ts';
import { findHomes } from '#plan/lists/orphaned-items.ts';
import type { LaneSummary, SharedLook } from '#plan/sharing/share-state.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What others see of a board. */
export interface BoardInfo {
  name: string;
  lanes: Lane[];
  glyph: string | undefined;
  hue: number | undefined;
}

/** A column of a list as a co-owner has it. What co-owners don't see of a column stays. */
function takeLane(shared: LaneSummary, own: Lane | undefined, order: number): Lane {
  const { done: _done, rule: _rule, filter, ...kept } = own ?? {};
  const rule = shared.rule !== 'done' && isColumnRule(shared.rule) ? shared.rule : undefined;
  return {
    ...kept,
    id: shared.id,
    name: shared.name,
    order,
    slot: mainSlot,
    ...(shared.done && { done: true }),
    ...(rule && { rule }),
    ...(rule === 'filter' && filter && { filter }),
  };
}

/** What sharing needs to read from boards. */
export const sharedBoardReads = {
  boardInfo(this: PlanStore, kind: BoardKind, id: string): BoardInfo | undefined {
    const board = boardRecord(this.data, { kind, id });
    if (!board) return undefined;
    return { name: boardTitleOf(this.data, id), lanes: lanesOf(board), glyph: board.glyph, hue: board.hue };
  },

  /** Whether a task is set aside because it was deleted on a shared list. */
  isDeletedOnShare(this: PlanStore, id: string): boolean {
    const task = recordById(this.data.tasks, id);
    return task?.status === 'released' && task.releasedReason === deletedOnShare;
  },
};

/** What sharing needs to read from boards, and the changes by other people that it applies to them. */
export const sharedBoardOperations = {
  /**
   * Sets aside a task that was deleted on a shared list. If it repeats, the next one follows, from the day on which it
   * was deleted. Returns false if it was already set aside.
   */
  releaseSharedTask(this: PlanStore, id: string, deletedOn: DayKey = todayKey()): boolean {
    const { status } = recordById(this.data.tasks, id) ?? {};
    if (!status || status === 'released') return false;
    this.releaseTask(id, deletedOnShare);
    const task = status === 'open' && this.edit('tasks', id);
    if (task) this.spawnNext(task, deletedOn);
    return true;
  },

  /**
   * Brings a task back that was set aside because it had been deleted on a shared list or in Google Tasks; returns
   * whether it was. The next one of its series goes again, unless somebody has changed it.
   */
  returnSharedTask(this: PlanStore, id: string): boolean {
    const task = this.edit('tasks', id);
    if (!task || !isDeletedByOther(task)) return false;
    const status = task.doneAt ? 'done' : 'open';
    this.updateTask(id, { status, releasedAt: null, releasedReason: null });
    if (status === 'open') this.dropUntouchedNext(task);
    return true;
  },

  /**
   * Adds a task that somebody else made on a shared board, with the id that it has for everybody. With an empty id for
   * the board, or if that has been deleted meanwhile, the task goes to the Inbox.
   */
  adoptSharedTask(
    this: PlanStore,
    id: string,
    kind: BoardKind,
    boardId: string,
    { title = '', ...fields }: Changes<Task>,
  ): void {
    if (recordById(this.data.tasks, id)) return;
    const listId =
      kind === 'list'
        ? boardId
        : this.data.lists.find((list) => (kind === 'goal' ? list.goalId : list.projectId) === boardId)?.id;
    // A goal usually has no list of its own; its tasks are those that refer to it.
    const goalId = kind === 'goal' ? boardId : undefined;
    this.applying(() => {
      const task = this.addTask(title, {
        ...fields,
        id,
        ...(listId !== undefined && { listId }),
        ...(goalId && { goalId }),
      });
      findHomes(this.data, { tasks: [task], notes: [] });
    });
  },

  /**
   * Adds a note that somebody else wrote in a shared notebook, as the last page of a section. If the notebook has been
   * deleted meanwhile, it stays a note of its own.
   */
  adoptSharedNote(
    this: PlanStore,
    id: string,
    notebookId: string,
    sectionId: string | null,
    { title, body, html }: Pick<Changes<Note>, 'title' | 'body' | 'html'>,
  ): void {
    if (recordById(this.data.notes, id)) return;
    this.applying(() => {
      const note = this.addNote({ title, body, html });
      note.id = id;
      if (recordById(this.data.notepads, notebookId)) this.fileNote(id, notebookId, sectionId ?? undefined);
    });
  },

  /** Takes over how a co-owner arranged a board: its columns and how they are shown. */
  applySharedLook(
    this: PlanStore,
    kind: BoardKind,
    id: string,
    lanes: readonly LaneSummary[],
    look: SharedLook,
  ): void {
    const board = this.edit(boardRecord(this.data, { kind, id }));
    if (!board) return;
    this.batch(`A co-owner changed the ${kind}`, () => {
      const stored = this.laneBase(board);
      const others = stored.filter((lane) => laneSlot(lane) !== mainSlot);
      const own = new Map(
        stored.filter((lane) => laneSlot(lane) === mainSlot).map((lane) => [lane.id, lane] as const),
      );
      const shared = lanes.filter((lane) => !others.some((other) => other.id === lane.id));
      if (shared.length) {
        const main = shared
          .toSorted((a, b) => a.order - b.order)
          .map((lane, order) => takeLane(lane, own.get(lane.id), order));
        board.lanes = [...main, ...others];
      }
      const { shape, group, sort, dir = 'asc', pinnedFirst } = look;
      this.setMainBlockView(kind, id, {
        ...(group && { group }),
        ...(sort && { sort }),
        dir,
        pinnedFirst: pinnedFirst === false ? false : undefined,
        ...(shape && { shape }),
      });
    });
  },

  /** Removes columns whose id is also that of a lane in another strip; returns how many there were. */
  healRowCopies(this: PlanStore, kind: BoardKind, id: string): number {
    const board = this.edit(boardRecord(this.data, { kind, id }));
    const lanes = lanesOf(board);
    const elsewhere = new Set(lanes.filter((lane) => laneSlot(lane) !== mainSlot).map(({ id }) => id));
    const healed = lanes.filter((lane) => laneSlot(lane) !== mainSlot || !elsewhere.has(lane.id));
    if (!board || healed.length === lanes.length) return 0;
    let order = 0;
    board.lanes = healed.map((lane) => (laneSlot(lane) === mainSlot ? { ...lane, order: order++ } : lane));
    return lanes.length - healed.length;
  },
};
