import { boardTasksShown } from '#boards/board-queries.ts';
import type { BoardRef, DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { groupBy } from '#foundation/grouping.ts';
import { splitColumn } from '#plan/boards/board-columns.ts';
import { type BoardView, normalizeBoardView, splitOf } from '#plan/boards/board-view.ts';
import { groupingOn } from '#plan/boards/column-groupings.ts';
import type { HabitFacts } from '#plan/boards/column-rules.ts';
import { noBoardValueId } from '#plan/boards/item-groups.ts';
import { besideLaneOfHabit, laneOfHabit, taskLaneFinder } from '#plan/boards/lane-placement.ts';
import {
  bandSlot,
  defaultLaneId,
  laneSlot,
  mainSlot,
  slotOfImpliedLane,
  swimlaneSlotOf,
} from '#plan/boards/lanes.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { BlockConfig } from '#plan/document/layout-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { itemLensTest } from '#plan/feeds/feed.ts';
import { habitItem, noteItem, taskItem } from '#plan/feeds/feed-item.ts';
import { habitTime } from '#plan/habits/habit-day-plan.ts';
import { habitsUnder, pillarOfHabit } from '#plan/habits/habit-owners.ts';
import { isHabitDue } from '#plan/habits/habit-rules.ts';
import { listIdOfBoard } from '#plan/lists/owned-lists.ts';
import { type ItemBoxShape, itemBoxShapeOf, splitsBothWays } from '#plan/pages/item-box-shapes.ts';
import { withDone } from '#plan/rules/task-filter.ts';
import { completedDisplayFor, listCompletedDisplay } from '#plan/tasks/completed-display.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Which parts of a board are shown by the boxes on its page. */
export interface SlotFilter {
  slots: ReadonlySet<string>;
  /** Whether the page has a block for notes without a column. */
  looseNotes: boolean;
}

/** The settings for drawing a strip. */
export interface StripRequest {
  store: PlanStore;
  board: BoardRef;
  /** By default the main slot. */
  slot?: string;
  /** By default the shape from `config`. */
  shape?: ItemBoxShape;
  /** The settings of the box that contains the strip. */
  config?: BlockConfig;
  slotFilter?: SlotFilter;
  /** The filter of the page. */
  lens?: TaskLens | undefined;
  /** Changes these settings. Without this function, the view can't be rearranged. */
  setView?: (changes: BlockConfig) => void;
}

/** Everything that a strip is drawn from. It is computed once for all columns. */
export interface Strip extends StripRequest {
  slot: string;
  shape: ItemBoxShape;
  config: BlockConfig;
  /** The list for new tasks. */
  listId: string | undefined;
  /** Whether the strip is the main content of a list's page. */
  isListPage: boolean;
  today: DayKey;
  view: BoardView;
  isByColumn: boolean;
  /** The grouping that splits the columns into sections, or "none", and the ids of all sections in order. */
  split: string;
  sectionIds: readonly string[];
  /** All lanes that items can be assigned to, and those that this strip shows. */
  lanes: Lane[];
  slotLanes: Lane[];
  /** Rows that cross the columns. */
  bands: Lane[];
  tasks: Task[];
  notes: ReadonlyMap<string, readonly Note[]>;
  showsHabits: boolean;
  habits: readonly Habit[];
  takesPictures: boolean;
  laneOfTask: (task: Task) => string;
  /**
   * The column of a habit. In a grouped strip, only if the habit is in one of the board's own columns beside the
   * groups.
   */
  laneOfHabit: (habit: Habit) => string | undefined;
}

/**
 * The lanes that items can be assigned to. Items can refer to default lanes that aren't stored yet, so their slots are
 * included.
 */
function lanesTakingPart(
  { store, board, slot, shape, slotFilter }: Pick<Strip, keyof StripRequest>,
  holders: readonly { laneId?: string | null }[],
): Lane[] {
  const { kind, id: boardId } = board;
  const bands = swimlaneSlotOf(slot);
  const known = new Set(store.lanes(kind, boardId).map(({ id }) => id));
  const slots = new Set([slot]);
  for (const { laneId } of holders) {
    const implied = laneId && !known.has(laneId) ? slotOfImpliedLane(boardId, laneId) : null;
    if (implied) slots.add(implied);
  }
  if (splitsBothWays(shape)) slots.add(bands);
  for (const shown of [bandSlot, mainSlot]) if (slotFilter?.slots.has(shown)) slots.add(shown);
  return store.allLanes(kind, boardId, [...slots]).filter((lane) => {
    const at = laneSlot(lane);
    return at === slot || (at !== bands && (slotFilter?.slots.has(at) ?? true));
  });
}

/** The value of a habit for a grouping, which decides its column. */
export function habitGroupValue({ store, view, today }: Strip, habit: Habit): string | undefined {
  switch (view.group) {
    case 'due':
    case 'deadline':
      return isHabitDue(store.data, habit, today) ? 'today' : 'none';
    case 'pillar':
      // On a board, a habit also counts for the pillar of what it is filed under.
      return pillarOfHabit(store.data, habit) ?? noBoardValueId;
    default:
      return groupingOn('board', view.group)?.valuesOf(habitItem(habit), { plan: store.data, today })[0];
  }
}

const catchAll = ['none', noBoardValueId, 'any'];

/**
 * The column of a habit in a grouped strip: one of the board's own columns beside the groups, or the group of the
 * habit. If there is no such group, it is the column for items without a value.
 */
export function groupColumnOfHabit(
  strip: Strip,
  habit: Habit,
  columnIds: readonly string[],
): string | undefined {
  const beside = strip.laneOfHabit(habit);
  if (beside) return beside;
  const value = habitGroupValue(strip, habit);
  if (value !== undefined && columnIds.includes(value)) return value;
  return columnIds.find((id) => catchAll.includes(id)) ?? columnIds[0];
}

/** Determines what a strip shows, and in which columns. */
export function gatherStrip(request: StripRequest): Strip {
  const { store, board, slot = mainSlot, config = {}, slotFilter, lens } = request;
  const { shape = itemBoxShapeOf(config) } = request;
  const asked = { ...request, slot, config, shape };
  const { kind, id: boardId } = board;
  const { data } = store;
  const today = todayKey();
  const isListPage = kind === 'list' && slot === mainSlot;
  const view = normalizeBoardView(config);
  const isByColumn = view.group === 'column';

  const completed = isListPage
    ? listCompletedDisplay(data, boardId, config)
    : completedDisplayFor(data, config);
  const passes = itemLensTest(data, lens && withDone(lens), today);
  const tasks = boardTasksShown(store, kind, boardId, completed, today).filter((task) =>
    passes(taskItem(task)),
  );
  const attached = data.notes.filter(
    (note) => note.attachedToType === kind && note.attachedToId === boardId && passes(noteItem(note)),
  );
  const lanes = lanesTakingPart(asked, [...tasks, ...attached]);

  const laneOfNote = ({ laneId }: Note): string => {
    if (!slotFilter || lanes.some(({ id }) => id === laneId)) return laneId ?? '';
    return !laneId && slotFilter.looseNotes ? '' : defaultLaneId(lanes);
  };
  const notes = groupBy(isListPage ? [] : attached, laneOfNote);
  notes.delete('');

  const showsHabits = isListPage ? config.holdsHabits !== false : config.holdsHabits === true && isByColumn;
  const split = splitOf(config, view.group);
  const factsOf = (habit: Habit): HabitFacts => ({
    dueToday: isHabitDue(data, habit, today),
    at: habitTime(habit),
    pinned: habit.pinned === true,
  });
  return {
    ...asked,
    listId: listIdOfBoard(data, board),
    isListPage,
    today,
    view,
    isByColumn,
    split,
    sectionIds: split === 'none' ? [] : splitColumn(data, tasks, split, view, today).map(({ id }) => id),
    lanes,
    slotLanes: store.lanesIn(kind, boardId, slot),
    bands: splitsBothWays(shape) ? store.lanesIn(kind, boardId, swimlaneSlotOf(slot)) : [],
    tasks,
    notes,
    showsHabits,
    habits: showsHabits ? habitsUnder(data, kind, boardId).filter((habit) => passes(habitItem(habit))) : [],
    takesPictures: config.holdsPictures === true,
    laneOfTask: taskLaneFinder(lanes, today),
    laneOfHabit: (habit) => (isByColumn ? laneOfHabit : besideLaneOfHabit)(habit, factsOf(habit), lanes),
  };
}
