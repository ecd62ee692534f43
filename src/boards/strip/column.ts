import { bindTaskDropTarget } from '#foundation/ui/drag.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import type { Lane } from '#store/model/board-types.ts';
import type { TaskMove } from '#store/model/task-move.ts';
import type { Task } from '#store/model/task-types.ts';
import { renderHabitCard } from '#tasks/habits/habit-card.ts';
import { doneLast } from '#tasks/model/completed-display.ts';
import { renderTaskRow } from '#tasks/task-row.ts';
import { type ColumnLaneControls, renderBoardColumn } from '../board-column.ts';
import { boardPieces } from '../board-pieces.ts';
import { openColumnSettings } from '../column-settings.ts';
import { openDeleteSheet } from '../delete-sheet.ts';
import { type BoardColumn, splitColumn } from '../model/board-columns.ts';
import { splitOf } from '../model/board-view.ts';
import { columnRuleLabel, laneRuleOf, otherMatchingColumns, ruleColumnsOf } from '../model/column-rules.ts';
import { laneWordTitle, mainSlot, unassignedLaneHint } from '../model/lanes.ts';
import { groupAdds, laneAdds, pictureMakers } from './adds.ts';
import { groupColumnOfHabit, type Strip } from './content.ts';
import {
  type Band,
  bindGroupDrops,
  bindLaneDrops,
  type ColumnTaker,
  ensureLanes,
  groupColumnDrop,
  groupTaker,
  laneDropTitle,
  laneTaker,
  laneTakesTasks,
  moveHere,
  putInBand,
} from './drops.ts';
import { listColumnTaskRows, renderListColumnDecor } from './list-columns.ts';

/** One column of a strip while it is drawn. */
interface StripColumn {
  column: BoardColumn;
  band: Band | undefined;
  lane: Lane | undefined;
  taker: ColumnTaker | undefined;
}

/** Asks what becomes of the tasks of a lane, then deletes it. */
function deleteLane({ store, board, slotLanes, rerender }: Strip, { id, name }: Lane): void {
  const { kind, id: boardId } = board;
  const isDefault = (lane: Lane) => laneRuleOf(lane) === 'default';
  const others = slotLanes
    .filter((lane) => lane.id !== id && (!laneRuleOf(lane) || isDefault(lane)))
    .sort((a, b) => Number(isDefault(b)) - Number(isDefault(a)))
    .map((lane) => ({
      id: lane.id,
      name: isDefault(lane) && lane.name !== 'Default' ? `${lane.name} (Default)` : lane.name,
    }));
  const settle = (work: () => void) => () => {
    work();
    rerender();
  };
  openDeleteSheet({
    name: name || 'this',
    noun: 'task',
    count: others.length ? store.laneTasks(id).length : 0,
    others,
    pick: others[0]?.id,
    move: (target) => settle(() => store.deleteLaneWith(kind, boardId, id, { move: target }))(),
    remove: settle(() => store.deleteLaneWith(kind, boardId, id, { remove: true })),
    empty: settle(() => store.deleteLane(kind, boardId, id)),
  });
}

/** What the head of a lane's column does. */
function laneControls(strip: Strip, lane: Lane): ColumnLaneControls {
  const { store, board, slot, shape, slotLanes, rerender } = strip;
  const { kind, id: boardId } = board;
  const { id, name, filter } = lane;
  const rule = laneRuleOf(lane);
  const remove = () => deleteLane(strip, lane);
  const canDelete = slotLanes.length > 1 || slot !== mainSlot;
  const rename = (to: string) => store.renameLane(kind, boardId, id, to);
  const controls: ColumnLaneControls = {
    id,
    rename: (to) => {
      rename(to);
      rerender();
    },
    move: (step) => {
      store.moveLane(kind, boardId, id, step);
      rerender();
    },
    remove,
    canDelete,
  };
  if (slot !== mainSlot) return controls;
  return {
    ...controls,
    rule: rule ? columnRuleLabel(rule) : undefined,
    settings: (anchor) =>
      openColumnSettings(
        anchor,
        {
          name,
          rule,
          filter,
          word: laneWordTitle(shape.id),
          data: store.data,
          setFilter: (next) => store.setLaneFilter(kind, boardId, id, next),
          rename,
          setRule: (next) => store.setLaneRule(kind, boardId, id, next),
          remove: slotLanes.length > 1 ? remove : undefined,
        },
        rerender,
      ),
  };
}

const rowKey = ({ column, band }: StripColumn) => `lane:${column.id}:${band?.key ?? ''}`;

function taskRows({ store, isListPage, completed, rerender }: Strip, tasks: readonly Task[], key: string) {
  if (isListPage) return listColumnTaskRows(store, tasks, key, rerender);
  return doneLast(tasks, (task) => task).map((task) =>
    renderTaskRow(store, task, {
      showWhen: true,
      showWhere: false,
      doneVisible: completed.show,
      onChange: rerender,
    }),
  );
}

/** What a drop into a section of a column changes; the caller batches. */
function sectionPut(
  strip: Strip,
  split: string,
  { id, empty }: BoardColumn,
): ((taskId: string) => void) | undefined {
  const { store } = strip;
  if (split === 'starred') return (taskId) => store.setStarred('task', taskId, id === 'yes');
  if (split === 'list' && empty) return undefined;
  const move: TaskMove | null =
    split === 'list' ? { listId: id, label: 'Move it to this list' } : groupColumnDrop(strip, split, id).move;
  return move ? (taskId) => store.applyMove(taskId, move) : undefined;
}

/** The tasks of a column, divided into sections where the view asks for them. */
function columnTasks(strip: Strip, drawn: StripColumn): { rows: HTMLElement[]; taskIds: string[] } {
  const { store, config, view, today, rerender } = strip;
  const { column, taker } = drawn;
  const split = splitOf(config, view.group);
  if (split === 'none') {
    return {
      rows: taskRows(strip, column.tasks, rowKey(drawn)),
      taskIds: column.tasks.map(({ id }) => id),
    };
  }
  const sections = splitColumn(store.data, column.tasks, split, view, today);
  const rows = sections.map((section) => {
    const element = buildElement(
      'section',
      { class: section.tasks.length ? 'bcol-split' : 'bcol-split is-empty', 'aria-label': section.label },
      buildElement('h4', { class: 'bcol-split-h' }, section.label.trim() || '—'),
      taskRows(strip, section.tasks, `${rowKey(drawn)}:${section.id}`),
    );
    const put = sectionPut(strip, split, section);
    if (put) {
      bindTaskDropTarget(
        element,
        (id) => taker?.takes(id) ?? column.tasks.some((task) => task.id === id),
        (id) => {
          store.batch(moveHere, () => {
            put(id);
            taker?.put(id);
          });
          rerender();
        },
      );
    }
    return element;
  });
  return { rows, taskIds: sections.flatMap(({ tasks }) => tasks.map(({ id }) => id)) };
}

/** Says under the tasks of a column that collects by a rule which others would take them as well. */
function noteOtherColumns(
  { slotLanes, today }: Strip,
  lane: Lane,
  tasks: readonly Task[],
  root: HTMLElement,
) {
  const rule = laneRuleOf(lane);
  const columns = ruleColumnsOf(slotLanes);
  const own = columns.find((column) => column.lane.id === lane.id);
  if (!rule || rule === 'done' || columns.length < 2) return;
  for (const task of tasks) {
    const names = otherMatchingColumns(columns, task, own, today).map((column) => column.lane.name);
    if (!names.length) continue;
    const row = root.querySelector(`[data-task="${CSS.escape(task.id)}"]`);
    row?.after(makeDiv('bcol-fits', `Also fits ${names.join(', ')}`));
  }
}

function habitsIn(strip: Strip, { column, band }: StripColumn, columnIds: readonly string[]) {
  const { habits, bands, isByColumn } = strip;
  if (!isByColumn) {
    return band ? [] : habits.filter((habit) => groupColumnOfHabit(strip, habit, columnIds) === column.id);
  }
  const bandOf = (id: string | null | undefined) => bands.find((lane) => lane.id === id) ?? bands[0];
  return habits.filter(
    (habit) =>
      strip.laneOfHabit(habit) === column.id && (!band?.lane || bandOf(habit.bandId)?.id === band.lane.id),
  );
}

/** The lane that a column stands for, if it stands for one. */
export function laneBehind({ isByColumn, lanes }: Strip, column: BoardColumn): Lane | undefined {
  if (column.unassigned || !(isByColumn || column.lane)) return undefined;
  return lanes.find(({ id }) => id === column.id) ?? (isByColumn ? lanes[0] : undefined);
}

/** Draws one column of a strip, with everything that can be dropped on it and made in it. */
export function renderStripColumn(
  strip: Strip,
  column: BoardColumn,
  band: Band | undefined,
  columnIds: readonly string[],
): HTMLElement {
  const { store, board, slot, shape, view, notes, today, isListPage, rerender } = strip;
  const lane = laneBehind(strip, column);
  const drop = lane || column.unassigned ? undefined : groupColumnDrop(strip, view.group, column.id);
  const order = column.tasks.map(({ id }) => id);
  const taker = lane
    ? laneTaker(strip, lane, band, order)
    : drop?.move
      ? groupTaker(strip, drop.move, band)
      : undefined;
  const drawn: StripColumn = { column, band, lane, taker };
  const { rows, taskIds } = columnTasks(strip, drawn);
  const { renderNoteCard } = boardPieces;
  const notesHere = (notes.get(column.id) ?? []).filter(
    (note) => !band?.lane || (note.bandId ?? strip.bands[0]?.id) === band.lane.id,
  );

  const element = renderBoardColumn(
    {
      id: column.id,
      label: column.label,
      rows: [
        ...habitsIn(strip, drawn, columnIds).map((habit) => renderHabitCard(store, habit, today, rerender)),
        ...rows,
        ...(renderNoteCard ? notesHere.map((note) => renderNoteCard(store, note, rerender)) : []),
      ],
      adds: lane ? laneAdds(strip, lane, band) : drop?.move ? groupAdds(strip, drop.move, band) : [],
      lane: lane && laneControls(strip, lane),
      holding: column.unassigned && { note: unassignedLaneHint },
    },
    rerender,
    `${board.kind}:${board.id}:${slot}:${band?.key ?? ''}`,
  );

  if (isListPage) {
    renderListColumnDecor(store, element, {
      listId: board.id,
      shape,
      lane,
      count: column.tasks.filter(({ status }) => status === 'open').length,
      folded: lane !== undefined && (store.data.settings.foldedLanes ?? []).includes(lane.id),
      rerender,
      after: (id) => {
        if (lane) {
          ensureLanes(strip, lane, band);
          store.setTaskLane(id, lane.id);
        }
        putInBand(strip, id, band);
      },
    });
  }
  element.classList.toggle('is-loose', Boolean(column.empty || column.unassigned));

  const zone = element.querySelector<HTMLElement>('.bcol-rows');
  if (lane && zone && taker) {
    element.title = laneDropTitle(lane, column.label);
    element.classList.toggle('is-closed', !laneTakesTasks(lane));
    bindLaneDrops(strip, element, zone, { lane, band, taskIds, taker });
    noteOtherColumns(strip, lane, column.tasks, element);
    const { fromFile } = pictureMakers(strip, lane, band);
    if (boardPieces.setNotePictureFile) boardPieces.bindImageFileDrop?.(element, fromFile, rerender);
  } else if (drop?.move && taker) {
    element.title = drop.move.label;
    bindGroupDrops(strip, element, taker);
  } else if (column.unassigned) {
    element.classList.add('is-holding');
    element.classList.toggle('is-not-fitting', column.label === "Doesn't fit");
    element.title = 'Drag these into a column';
  } else {
    element.classList.add('is-closed');
    element.title = drop?.why ?? '';
  }
  return element;
}
