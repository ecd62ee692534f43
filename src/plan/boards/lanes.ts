import type { Lane } from '#plan/document/board-types.ts';
import { swapWithNeighbour } from '#plan/document/neighbours.ts';

/** The strip of a board's columns. */
export const mainSlot = 'main';
/** The strip in the header part of a board's page. */
export const bandSlot = 'band';
/** The strip in the footer part of a board's page. */
export const notesSlot = 'notes';

/** The column of tasks that are in no column; it is never stored. */
export const unassignedLaneId = '~unassigned';
/** Explains the column of tasks that are in no column. */
export const unassignedLaneHint = 'This column will disappear once all tasks are assigned to a column';

/** The lanes a new list starts with when it is made with lanes. */
export const defaultLaneNames = ['Inbox', 'Key Projects', 'Scheduled', 'Someday'] as const;

/** Anything that carries lanes: a list, a goal or a project. */
export interface LaneOwner {
  id: string;
  lanes?: readonly Lane[];
}

/** What a lane is called to the person: a board shown as a list has segments, any other has columns. */
export function laneWord(shape: string | undefined): 'segment' | 'column' {
  return shape === 'list' ? 'segment' : 'column';
}

/** `laneWord` at the start of a sentence or heading. */
export function laneWordTitle(shape: string | undefined): 'Segment' | 'Column' {
  return shape === 'list' ? 'Segment' : 'Column';
}

/** The strip a lane belongs to. */
export function laneSlot(lane: Lane): string {
  return lane.slot ?? mainSlot;
}

/** The slot of the swimlane rows that cross the columns of a strip. */
export function swimlaneSlotOf(slot: string): string {
  return `${slot}~band`;
}

/** The id of the implied lane: a board shows it in a strip for which it has stored no lanes. */
export function impliedLaneId(boardId: string, slot: string = mainSlot): string {
  return `lane-${slot === mainSlot ? 'first' : slot}-${boardId}`;
}

/** The strip that an implied lane id of this board stands for, or null for any other id. */
export function slotOfImpliedLane(boardId: string, laneId: string): string | null {
  if (laneId === impliedLaneId(boardId)) return mainSlot;
  const start = 'lane-';
  const end = `-${boardId}`;
  if (!laneId.startsWith(start) || !laneId.endsWith(end)) return null;
  return laneId.slice(start.length, -end.length) || null;
}

function storedNameFor(slot: string): string {
  if (slot === bandSlot) return 'Header';
  return slot === notesSlot ? 'Notes' : 'Tasks';
}

function impliedLane(boardId: string, slot: string): Lane {
  return { id: impliedLaneId(boardId, slot), name: storedNameFor(slot), order: 0, slot };
}

/** Lanes numbered by their position; a lane that is numbered right already stays the same object. */
export function renumberLanes(lanes: readonly Lane[]): Lane[] {
  return lanes.map((lane, order) => (lane.order === order ? lane : { ...lane, order }));
}

/** Lanes in their order, numbered from 0. */
export function sortLanes(lanes: readonly Lane[]): Lane[] {
  return renumberLanes([...lanes].sort((a, b) => a.order - b.order));
}

/** A board's lanes in their order; a board without any has one column for all its tasks. */
export function lanesOf(board: LaneOwner | null | undefined): Lane[] {
  if (!board?.lanes?.length) return [impliedLane(board?.id ?? 'board', mainSlot)];
  return [...board.lanes].sort((a, b) => a.order - b.order);
}

/** The lanes of one strip of a board. There is always at least one. */
export function lanesInSlot(board: LaneOwner | null | undefined, slot: string): Lane[] {
  const lanes = lanesOf(board).filter((lane) => laneSlot(lane) === slot);
  if (lanes.length > 0) return lanes;
  const lane = impliedLane(board?.id ?? 'board', slot);
  return [slot.endsWith(swimlaneSlotOf('')) ? { ...lane, name: 'All' } : lane];
}

/** All lanes of a board, with an implied lane at the end for each of `slots` that has none. */
export function lanesOverSlots(
  board: LaneOwner | null | undefined,
  slots: readonly string[] = [mainSlot],
): Lane[] {
  const lanes = lanesOf(board);
  const taken = new Set(lanes.map(laneSlot));
  for (const slot of slots) {
    if (taken.has(slot)) continue;
    taken.add(slot);
    lanes.push({ ...impliedLane(board?.id ?? 'board', slot), order: lanes.length });
  }
  return lanes;
}

/** Where a task without a lane shows: in the only column, or apart when there are several to choose from. */
export function defaultLaneId(lanes: readonly Lane[]): string {
  const columns = lanes.filter((lane) => laneSlot(lane) === mainSlot);
  if (columns.length > 1) return unassignedLaneId;
  return (columns[0] ?? lanes[0])?.id ?? '';
}

/** The id of a band, or of the default one if that band no longer exists. */
export function bandOrDefault(bandId: string | null | undefined, bands: readonly Lane[]): string {
  return bandId && bands.some((band) => band.id === bandId) ? bandId : defaultLaneId(bands);
}

/** The lanes with a new one at the end. */
export function appendLane(
  lanes: readonly Lane[],
  id: string,
  name: string,
  slot: string = mainSlot,
): Lane[] {
  return [...sortLanes(lanes), { id, name: name.trim() || 'Untitled', order: lanes.length, slot }];
}

/** The lanes, with the implied lane of a strip added in front if `laneId` is its id and it is not stored yet. */
export function ensureImpliedLane(
  lanes: readonly Lane[],
  boardId: string,
  laneId: string,
  slot: string,
): Lane[] {
  const sorted = sortLanes(lanes);
  if (sorted.some((lane) => lane.id === laneId) || laneId !== impliedLaneId(boardId, slot)) return sorted;
  return renumberLanes([{ id: laneId, name: storedNameFor(slot), order: 0, slot }, ...sorted]);
}

/** The lanes with one of them renamed; a blank name changes nothing. */
export function renameLaneIn(lanes: readonly Lane[], id: string, name: string): Lane[] {
  const trimmed = name.trim();
  return sortLanes(lanes).map((lane) => (lane.id === id && trimmed ? { ...lane, name: trimmed } : lane));
}

/** The lanes without one of them; the last lane stays. */
export function removeLaneFrom(lanes: readonly Lane[], id: string): Lane[] {
  if (lanes.length <= 1) return [...lanes];
  return sortLanes(lanes.filter((lane) => lane.id !== id));
}

/** The lanes with one of them in another strip. */
export function setLaneSlotIn(lanes: readonly Lane[], id: string, slot: string): Lane[] {
  return sortLanes(lanes).map((lane) => (lane.id === id ? { ...lane, slot } : lane));
}

/** The lanes after one has changed places with the one `step` places away, if there is one. */
export function stepLaneIn(lanes: readonly Lane[], id: string, step: number): Lane[] {
  const sorted = sortLanes(lanes);
  return renumberLanes(swapWithNeighbour(sorted, id, step) ?? sorted);
}

/** The lanes with one of them moved before another, or after it. */
export function placeLaneIn(lanes: readonly Lane[], id: string, targetId: string, after: boolean): Lane[] {
  const sorted = sortLanes(lanes);
  const lane = sorted.find((each) => each.id === id);
  const others = sorted.filter((each) => each.id !== id);
  const target = others.findIndex((each) => each.id === targetId);
  if (!lane || target < 0) return sorted;
  others.splice(after ? target + 1 : target, 0, lane);
  return renumberLanes(others);
}
