import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { renderNoteCard } from '#notes/cards/note-card.ts';
import { type BoardColumn, splitColumn } from '#plan/boards/board-columns.ts';
import { laneRuleOf, otherMatchingColumns, ruleColumnsOf } from '#plan/boards/column-rules.ts';
import { bandOrDefault } from '#plan/boards/lanes.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { doneLast } from '#plan/tasks/completed-display.ts';
import { renderHabitCard } from '#tasks/habits/habit-card.ts';
import { drawStretches } from '#tasks/row/long-lists.ts';
import { renderTaskRow } from '#tasks/row/task-row.ts';
import { groupColumnOfHabit, type Strip } from './content.ts';
import {
  type Band,
  bindSectionOrder,
  bringToBoard,
  type ColumnTaker,
  groupColumnDrop,
  moveHere,
  putAndTell,
} from './drops.ts';
import { boardKeys } from './keys.ts';
import { listColumnTaskRows } from './list-columns.ts';
import { inBands } from './strip-box.ts';

/** A column of a strip that is being drawn. */
export interface StripColumn {
  column: BoardColumn;
  band: Band | undefined;
  /** The lane that the column stands for, if any. */
  lane: Lane | undefined;
  /** Absent if no task can be put here. */
  taker: ColumnTaker | undefined;
}

/** The content of a column. */
export interface ColumnContent {
  isEmpty: boolean;
  /** The ids of its tasks in the order on the screen. */
  taskIds: string[];
  /** The ids of its habits and notes. */
  cardIds: string[];
  draw: () => HTMLElement[];
}

/** Returns a function that adds a note below a task in a column with a rule: which other columns the task fits, too. */
function otherColumnsNote(
  { slotLanes, today }: Strip,
  { lane }: StripColumn,
): (task: Task) => HTMLElement | undefined {
  const columns = ruleColumnsOf(slotLanes);
  const own = columns.find((each) => each.lane.id === lane?.id);
  if (!lane || !own || laneRuleOf(lane) === 'done' || columns.length < 2) return () => undefined;
  return (task) => {
    const others = otherMatchingColumns(columns, task, own, today);
    if (others.length === 0) return undefined;
    return makeDiv('bcol-fits', `Also fits ${others.map((other) => other.lane.name).join(', ')}`);
  };
}

function taskRows(strip: Strip, drawn: StripColumn, tasks: readonly Task[], key: string): HTMLElement[] {
  const { store, isListPage } = strip;
  const noteFor = otherColumnsNote(strip, drawn);
  const draw = (some: readonly Task[]) =>
    some
      .flatMap((task) => [
        renderTaskRow(store, task, {
          showWhen: true,
          showWhere: false,
          keys: boardKeys,
        }),
        noteFor(task) ?? [],
      ])
      .flat();
  if (isListPage) return listColumnTaskRows(tasks, key, draw);
  const sorted = doneLast(tasks, (task) => task);
  return strip.shape.flow === 'down' ? drawStretches(key, sorted, draw) : draw(sorted);
}

const idsOf = (tasks: readonly Task[]) => tasks.map(({ id }) => id);
const isAmong = (tasks: readonly Task[], id: string) => tasks.some((task) => task.id === id);

function renderSection(strip: Strip, drawn: StripColumn, section: BoardColumn, key: string): HTMLElement {
  const { store, split } = strip;
  const { column, lane, taker } = drawn;
  const { label, tasks } = section;
  const element = buildElement(
    'section',
    { class: tasks.length ? 'bcol-split' : 'bcol-split is-empty', 'aria-label': label },
    buildElement('h3', { class: 'bcol-split-h' }, label.trim() || '—'),
    taskRows(strip, drawn, tasks, `${key}:${section.id}`),
  );
  if (lane) bindSectionOrder(strip, element, idsOf(tasks));
  const move = groupColumnDrop(strip, split, section.id);
  if (!move) return element;
  bindDropTarget(element, {
    kind: 'task',
    accepts: ({ id }) => !isAmong(tasks, id) && (taker?.takes(id) ?? isAmong(column.tasks, id)),
    drop: (item) => {
      const { id } = item;
      const put = () => {
        // First, because the section may stand for another pillar than those of the list.
        if (lane) bringToBoard(strip, id);
        store.applyMove(id, move);
        taker?.put(id);
      };
      if (lane) putAndTell(strip, item, lane, put);
      else store.batch(moveHere, put);
    },
  });
  return element;
}

function habitsIn(strip: Strip, { column, band }: StripColumn, columnIds: readonly string[]): Habit[] {
  const { habits, bands, isByColumn } = strip;
  if (!isByColumn) {
    return band ? [] : habits.filter((habit) => groupColumnOfHabit(strip, habit, columnIds) === column.id);
  }
  return habits.filter(
    (habit) =>
      strip.laneOfHabit(habit) === column.id &&
      (!band?.lane || bandOrDefault(habit.bandId, bands) === band.lane.id),
  );
}

function notesIn({ notes, bands }: Strip, { column, band }: StripColumn): Note[] {
  const here = notes.get(column.id) ?? [];
  return here.filter((note) => !band?.lane || bandOrDefault(note.bandId, bands) === band.lane.id);
}

/** The habits, tasks and notes of a column. */
export function columnContent(strip: Strip, drawn: StripColumn, columnIds: readonly string[]): ColumnContent {
  const { store, view, split, sectionIds, today } = strip;
  const { column, band } = drawn;
  const key = `lane:${column.id}:${band?.key ?? ''}`;
  const sections = split === 'none' ? undefined : splitColumn(store.data, column.tasks, split, view, today);
  const habits = habitsIn(strip, drawn, columnIds);
  const notes = notesIn(strip, drawn);
  return {
    isEmpty: column.tasks.length + habits.length + notes.length === 0,
    taskIds: idsOf(sections?.flatMap(({ tasks }) => tasks) ?? column.tasks),
    cardIds: [...habits, ...notes].map(({ id }) => id),
    draw: () => {
      const habitCards = habits.map((habit) => renderHabitCard(store, habit, today));
      const noteCards = notes.map((note) => renderNoteCard(store, note));
      if (sections) {
        const placed = sections.map((section) => ({
          element: renderSection(strip, drawn, section, key),
          band: sectionIds.indexOf(section.id),
        }));
        return inBands(habitCards, placed, noteCards);
      }
      return [...habitCards, ...taskRows(strip, drawn, column.tasks, key), ...noteCards];
    },
  };
}
