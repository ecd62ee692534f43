import { boardTasksShown } from '#boards/board-queries.ts';
import type { BoardRef, DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { groupBy } from '#foundation/grouping.ts';

import { splitColumn } from '#plan/boards/board-columns.ts';
import { type BoardView, normalizeBoardView, splitOf } from '#plan/boards/board-view.ts';
import { groupingById } from '#plan/boards/column-groupings.ts';
import type { HabitFacts } from '#plan/boards/column-rules.ts';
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
import { habitsUnder, pillarOfHabit } from '#plan/habits/habit-roots.ts';
import { isHabitOfDay } from '#plan/habits/habit-rules.ts';
import { listIdOfBoard } from '#plan/lists/owned-lists.ts';
import { type ItemBoxShape, itemBoxShapeOf, splitsBothWays } from '#plan/pages/item-box-shapes.ts';
import { withDone } from '#plan/rules/lens.ts';
import {
  type CompletedDisplay,
  completedDisplayFor,
  listCompletedDisplay,
} from '#plan/tasks/completed-display.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What of a board the boxes of its page show between them. */
export interface SlotFilter {
  slots: ReadonlySet<string>;
  /** The page has a place for notes that are in no column. */
  looseNotes: boolean;
}

/** What a strip is asked to show. */
export interface StripRequest {
  store: PlanStore;
  board: BoardRef;
  /** Absent: the main one. */
  slot?: string;
  /** Absent: the one that the settings say. */
  shape?: ItemBoxShape;
  /** The settings of the box that holds it. */
  config?: BlockConfig;
  slotFilter?: SlotFilter;
  /** The filter of the page. */
  lens?: TaskLens | undefined;
  /** Changes these settings; without it nothing of the view can be rearranged. */
  setView?: (changes: BlockConfig) => void;
}

/** Everything that a strip is drawn from, worked out once for all of its columns. */
export interface Strip extends StripRequest {
  slot: string;
  shape: ItemBoxShape;
  config: BlockConfig;
  /** The list that its tasks are made on. */
  listId: string | undefined;
  /** It is the body of a list's own page. */
  isListPage: boolean;
  today: DayKey;
  view: BoardView;
  isByColumn: boolean;
  /** By what its columns are split, or "none", and the ids of all sections in order. */
  split: string;
  sectionIds: readonly string[];
  /** All lanes that take part in placing things, and those that this strip shows. */
  lanes: Lane[];
  slotLanes: Lane[];
  /** Rows that cross the columns. */
  bands: Lane[];
  completed: CompletedDisplay;
  tasks: Task[];
  notes: ReadonlyMap<string, readonly Note[]>;
  showsHabits: boolean;
  habits: readonly Habit[];
  takesPictures: boolean;
  laneOfTask: (task: Task) => string;
  /** Its column; of a grouped strip, the one beside the groups that it is in, if any. */
  laneOfHabit: (habit: Habit) => string | undefined;
}

/** The lanes that things can be placed in, given the tasks and notes that may name further ones. */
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

/** In which of a grouping's columns a habit stands. */
function habitGroupValue({ store, view, today }: Strip, habit: Habit): string | undefined {
  switch (view.group) {
    case 'due':
    case 'deadline':
      return isHabitOfDay(store.data, habit, today) ? 'today' : 'none';
    case 'pillar':
      // On a board a habit counts for what it is filed under.
      return pillarOfHabit(store.data, habit) ?? '~none';
    default:
      return groupingById(view.group)?.valuesOf(habitItem(habit), { plan: store.data, today })[0];
  }
}

const catchAll = ['none', '~none', 'any'];

/**
 * The column that a habit stands in when there is a grouping: one beside the groups, or its group. One whose value has
 * no column goes to that for things without.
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

/** Works out what a strip shows and where its things stand. */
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

  const completed = (isListPage ? listCompletedDisplay : completedDisplayFor)(data, config);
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
    dueToday: isHabitOfDay(data, habit, today),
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
    completed,
    tasks,
    notes,
    showsHabits,
    habits: showsHabits ? habitsUnder(data, kind, boardId).filter((habit) => passes(habitItem(habit))) : [],
    takesPictures: config.holdsPictures === true,
    laneOfTask: taskLaneFinder(lanes, today),
    laneOfHabit: (habit) => (isByColumn ? laneOfHabit : besideLaneOfHabit)(habit, factsOf(habit), lanes),
  };
}
