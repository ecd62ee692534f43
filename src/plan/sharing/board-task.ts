import { compareKeys } from '#foundation/ordering.ts';
import { taskLaneFinder } from '#plan/boards/lane-placement.ts';
import { mainSlot, sortLanes } from '#plan/boards/lanes.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { LaneSummary, SharedTask } from './share-state.ts';

/** A shared task in the form in which boards group and sort tasks. What only the owner knows is as in a new task. */
export function sharedRecordToBoardTask({ record_id: id, data, updated_at }: SharedTask): Task {
  const { title, status, note, order, laneId, repeat, starred, impact } = data;
  return {
    id,
    title,
    status,
    note,
    order,
    laneId,
    doneAt: data.doneAt ?? null,
    scheduledFor: data.scheduledFor ?? null,
    scheduledStart: data.scheduledStart ?? null,
    deadline: data.deadline ?? null,
    ...(repeat && { repeat: { unit: 'day', n: 1, from: 'scheduled' } }),
    ...(starred && { starred }),
    ...(impact && { impact }),
    createdAt: updated_at,
    kind: 'action',
    listId: '',
    goalId: null,
    pillarId: null,
    estimateMin: 0,
    shortlisted: false,
    releasedAt: null,
    releasedReason: null,
    context: 'anytime',
  };
}

/** The columns of a share, in their order, in the form that boards use. */
export function sharedBoardLanes(lanes: readonly LaneSummary[] = []): Lane[] {
  return sortLanes(
    lanes.map(({ done, ...lane }) => ({ ...lane, slot: mainSlot, ...(done && { done: true as const }) })),
  );
}

/**
 * The columns of a board on a shared view, and a function that tells in which of them a task is. A board without
 * columns has a single one, `undefined`, that holds everything.
 */
export function sharedLaneInfo(summaries: readonly LaneSummary[]): {
  cols: readonly (Lane | undefined)[];
  laneOf: (task: SharedTask) => string | undefined;
} {
  const lanes = sharedBoardLanes(summaries);
  const [first] = lanes;
  if (!first) return { cols: [undefined], laneOf: () => undefined };
  const laneOf = taskLaneFinder(lanes);
  return {
    cols: lanes,
    laneOf: (task) => {
      const laneId = laneOf(sharedRecordToBoardTask(task));
      return lanes.some(({ id }) => id === laneId) ? laneId : first.id;
    },
  };
}

/** Records of a share in their order; those without one go last. */
export function inSharedOrder<Item extends { data: { order?: number } }>(records: readonly Item[]): Item[] {
  const placeOf = ({ data }: Item) => data.order ?? Number.POSITIVE_INFINITY;
  return records.toSorted((a, b) => compareKeys(placeOf(a), placeOf(b)));
}
