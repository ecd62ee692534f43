import type { BoardKind } from '#foundation/basic-types.ts';
import {
  appendLane,
  ensureImpliedLane,
  type LaneOwner,
  laneSlot,
  lanesInSlot,
  lanesOf,
  lanesOverSlots,
  mainSlot,
  placeLaneIn,
  removeLaneFrom,
  renameLaneIn,
  renumberLanes,
  setLaneSlotIn,
  slotOfImpliedLane,
  stepLaneIn,
} from '#plan/boards/lanes.ts';
import type { Lane } from '#plan/document/board-types.ts';
import { boardRecord } from '#plan/lists/board-reads.ts';
import { keepListShape } from '#store/list-shape.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * Changes the lanes of a board in one undo step. A lane that was only implied is stored with them. If the edit changes
 * nothing, as when the only lane is moved, there is nothing to undo.
 */
function editLanes(
  store: PlanStore,
  kind: BoardKind,
  boardId: string,
  laneId: string,
  label: string,
  edit: (lanes: Lane[]) => Lane[],
): void {
  const board = store.edit(boardRecord(store.data, { kind, id: boardId }));
  if (!board) return;
  const before = store.laneBase(board, laneId);
  const lanes = renumberLanes(edit(before));
  const isOther = lanes.length !== before.length;
  if (!isOther && lanes.every((lane, at) => lane === before[at])) return;
  store.checkpoint(label);
  if (isOther) keepListShape(store, { kind, id: boardId });
  board.lanes = lanes;
}

/** What is known of the columns and bands of boards. */
export const boardLaneReads = {
  /** The lanes of a board in their order. */
  lanes(this: PlanStore, kind: BoardKind, boardId: string): Lane[] {
    return lanesOf(boardRecord(this.data, { kind, id: boardId }));
  },

  /** The lanes of a board, with an implied one for each requested strip that has none stored. */
  allLanes(this: PlanStore, kind: BoardKind, boardId: string, slots?: readonly string[]): Lane[] {
    return lanesOverSlots(boardRecord(this.data, { kind, id: boardId }), slots);
  },

  /** The lanes of one strip of a board. */
  lanesIn(this: PlanStore, kind: BoardKind, boardId: string, slot: string): Lane[] {
    return lanesInSlot(boardRecord(this.data, { kind, id: boardId }), slot);
  },

  /**
   * The lanes that an edit of a board starts from: the stored ones, and the implied one of the edited strip. That strip
   * is the given one, or else the strip of the given lane, or else the main one.
   */
  laneBase(this: PlanStore, board: LaneOwner, laneId?: string, slot?: string): Lane[] {
    const lane = board.lanes?.find((each) => each.id === laneId);
    const ofLane = lane ? laneSlot(lane) : laneId && slotOfImpliedLane(board.id, laneId);
    return renumberLanes(lanesOverSlots(board, [slot || ofLane || mainSlot]));
  },
};

/** The columns and bands of boards. */
export const boardLaneOperations = {
  /** Stores the implied lane of a strip, so that things can be put into it. */
  ensureLane(this: PlanStore, kind: BoardKind, boardId: string, laneId: string, slot: string): void {
    const board = this.edit(boardRecord(this.data, { kind, id: boardId }));
    if (!board) return;
    const stored = board.lanes ?? [];
    const lanes = ensureImpliedLane(stored, boardId, laneId, slot);
    if (lanes.length === stored.length) return;
    board.lanes = lanes;
  },

  /** Adds a lane at the end and returns its id. */
  addLane(
    this: PlanStore,
    kind: BoardKind,
    boardId: string,
    name: string,
    slot: string = mainSlot,
  ): string | undefined {
    const board = this.edit(boardRecord(this.data, { kind, id: boardId }));
    if (!board) return undefined;
    const id = this.id('ln');
    this.checkpoint('Added a column');
    keepListShape(this, { kind, id: boardId });
    board.lanes = appendLane(this.laneBase(board, undefined, slot), id, name, slot);
    return id;
  },

  renameLane(this: PlanStore, kind: BoardKind, boardId: string, laneId: string, name: string): void {
    editLanes(this, kind, boardId, laneId, 'Renamed the column', (lanes) =>
      renameLaneIn(lanes, laneId, name),
    );
  },

  /** Deletes a lane; the only one of a board stays. */
  deleteLane(this: PlanStore, kind: BoardKind, boardId: string, laneId: string): void {
    editLanes(this, kind, boardId, laneId, 'Deleted the column', (lanes) => removeLaneFrom(lanes, laneId));
  },

  /** Puts a lane before another, or after it. */
  placeLane(
    this: PlanStore,
    kind: BoardKind,
    boardId: string,
    laneId: string,
    otherId: string,
    after: boolean,
  ): void {
    editLanes(this, kind, boardId, laneId, 'Moved the column', (lanes) =>
      placeLaneIn(lanes, laneId, otherId, after),
    );
  },

  /** Swaps a lane with the one `step` places away. */
  moveLane(this: PlanStore, kind: BoardKind, boardId: string, laneId: string, step: number): void {
    editLanes(this, kind, boardId, laneId, 'Moved the column', (lanes) => stepLaneIn(lanes, laneId, step));
  },

  /** Moves a lane to another strip of its board. */
  moveLaneToSlot(this: PlanStore, kind: BoardKind, boardId: string, laneId: string, slot: string): void {
    const board = this.edit(boardRecord(this.data, { kind, id: boardId }));
    if (!board) return;
    board.lanes = setLaneSlotIn(this.laneBase(board, laneId), laneId, slot);
  },

  /** Shows a lane folded or open. */
  setLaneFolded(this: PlanStore, laneId: string, folded: boolean): void {
    const others = (this.data.settings.foldedLanes ?? []).filter((id) => id !== laneId);
    this.updateSettings({ foldedLanes: folded ? [...others, laneId] : others });
  },
};
