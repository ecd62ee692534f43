import { renderBoardColumn } from '#boards/board-column.ts';
import { plural } from '#foundation/text.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { placeChildren, settledPart, standingDiv } from '#foundation/ui/parts.ts';
import { bindImageFileDrop } from '#notes/pictures/picture-files.ts';
import type { BoardColumn } from '#plan/boards/board-columns.ts';
import { noDropReason } from '#plan/boards/column-groupings.ts';
import { columnRuleLabel, laneRuleOf, laneTakesTasks } from '#plan/boards/column-rules.ts';
import { unassignedLaneHint } from '#plan/boards/lanes.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { TaskMove } from '#plan/tasks/task-move.ts';
import { groupAdds, laneAdds, pictureMakers } from './adds.ts';
import { type ColumnContent, columnContent, type StripColumn } from './column-rows.ts';
import type { Strip } from './content.ts';
import {
  type Band,
  bindGroupDrops,
  bindLaneDrops,
  ensureLanes,
  groupColumnDrop,
  groupTaker,
  laneTaker,
  markDrags,
  putInBand,
} from './drops.ts';
import { laneControls } from './lane-controls.ts';
import { renderListColumnDecor } from './list-columns.ts';
import { drawAroundRows } from './scroll.ts';

/** The lane that a column stands for, if any. */
function laneBehind({ isByColumn, lanes }: Strip, column: BoardColumn): Lane | undefined {
  if (column.unassigned || !(isByColumn || column.lane)) return undefined;
  return lanes.find(({ id }) => id === column.id) ?? (isByColumn ? lanes[0] : undefined);
}

/** Adds the controls that columns have on the page of a list. */
function decorate(
  strip: Strip,
  { column, band, lane, count, move }: ColumnFrame,
  element: HTMLElement,
): void {
  const { store, board, shape } = strip;
  renderListColumnDecor(store, element, {
    listId: board.id,
    shape,
    lane,
    count,
    folded: lane !== undefined && (store.data.settings.foldedLanes ?? []).includes(lane.id),
    canAdd: lane ? laneTakesTasks(lane) : Boolean(move || column.unassigned || column.empty),
    day: lane ? undefined : move?.scheduledFor,
    after: (id) => {
      if (lane) {
        ensureLanes(strip, lane, band);
        store.setTaskLane(id, lane.id);
      } else if (move) store.applyMove(id, move);
      putInBand(strip, id, band);
    },
  });
}

/**
 * The text in an empty column, which explains how it is filled. Under a filter there is no text, because the column may
 * only seem empty.
 */
function emptyHint({ split, lens }: Strip, { lane, taker }: StripColumn): string | undefined {
  const rule = lane && laneRuleOf(lane);
  if (split !== 'none' || lens) return undefined;
  if (rule === 'done') return 'What you finish comes here.';
  if (rule) return `Fills by itself: ${columnRuleLabel(rule)}.`;
  return taker && 'Add a task, or drag one here.';
}

/** What a column is drawn from, apart from its rows, which change more often. */
interface ColumnFrame extends StripColumn {
  zone: HTMLElement;
  count: HTMLElement;
  isEmpty: boolean;
  /** The ids of the tasks that the column has now, in the order on the screen. */
  taskIds: () => readonly string[];
  /** The ids of the habits and notes that the column has now. */
  cardIds: () => readonly string[];
  /** What a drop on the column of a grouping changes in a task, if it is possible. */
  move: TaskMove | undefined;
}

function renderFrame(strip: Strip, frame: ColumnFrame): HTMLElement {
  const { board, slot, view } = strip;
  const { column, band, lane, taker, move, zone, taskIds, cardIds } = frame;
  const element = renderBoardColumn(
    {
      id: column.id,
      label: column.label,
      zone,
      adds: lane ? laneAdds(strip, lane, band) : move ? groupAdds(strip, move, band) : [],
      lane: lane && laneControls(strip, lane),
      holding: column.unassigned && { note: unassignedLaneHint },
    },
    `${board.kind}:${board.id}:${slot}:${band?.key ?? ''}`,
  );
  element.classList.toggle('is-empty', frame.isEmpty);
  element.classList.toggle('is-loose', Boolean(column.empty || column.unassigned));
  if (strip.isListPage) decorate(strip, frame, element);

  const refuse = (why: string) => {
    element.classList.add('is-closed');
    element.title = why;
  };
  if (lane && taker) {
    if (laneTakesTasks(lane)) element.title = `Drop a task here to put it in ${column.label}`;
    else refuse(noDropReason(view.group, laneRuleOf(lane) ?? ''));
    bindLaneDrops(strip, element, zone, { lane, band, taskIds, cardIds, taker });
    const { fromFile } = pictureMakers(strip, lane, band);
    bindImageFileDrop(element, fromFile);
  } else if (taker) {
    element.title = move?.label ?? '';
    bindGroupDrops(strip, element, taker, taskIds);
  } else if (column.unassigned) {
    element.classList.add('is-holding');
    element.classList.toggle('is-not-fitting', column.label === "Doesn't fit");
    element.title = 'Drag these into a column';
  } else {
    refuse(noDropReason(view.group, column.id));
  }
  // The last to hear of a drag, because it marks whether the column has accepted it.
  markDrags(element);
  return element;
}

/** The values that the frame of a column depends on, apart from the plan. */
function factsOf(strip: Strip, { column, band, isEmpty }: ColumnFrame): unknown[] {
  const { tasks: _tasks, notes: _notes, habits: _habits, store: _store, slotFilter: _slots, ...rest } = strip;
  const { tasks: _held, ...about } = column;
  const plain = Object.entries(rest).filter(([, value]) => typeof value !== 'function');
  return [Object.fromEntries(plain), about, band, isEmpty];
}

// The current items by the element that contains them. The frame around this element can be older than the items.
const heldThings = new WeakMap<HTMLElement, Omit<ColumnContent, 'draw'>>();

/**
 * Draws a column of a strip, with its drop targets and buttons for adding items. `bind` is called with its frame
 * whenever the frame has been redrawn.
 */
export function renderStripColumn(
  strip: Strip,
  column: BoardColumn,
  band: Band | undefined,
  columnIds: readonly string[],
  bind: (element: HTMLElement) => void,
): HTMLElement {
  const { view } = strip;
  const lane = laneBehind(strip, column);
  const move = lane || column.unassigned ? undefined : groupColumnDrop(strip, view.group, column.id);
  const zone = standingDiv('bcol-rows task-rows');
  const taskIds = () => heldThings.get(zone)?.taskIds ?? [];
  const cardIds = () => heldThings.get(zone)?.cardIds ?? [];
  const taker = lane ? laneTaker(strip, lane, band, taskIds) : move && groupTaker(strip, move, band);
  const drawn: StripColumn = { column, band, lane, taker: taker ?? undefined };
  const content = columnContent(strip, drawn, columnIds);
  heldThings.set(zone, content);
  const hint = content.isEmpty && emptyHint(strip, drawn);
  placeChildren(zone, [...content.draw(), ...(hint ? [makeDiv('bcol-hint', hint)] : [])]);

  const count = standingDiv('bcol-count');
  const open = column.tasks.filter(({ status }) => status === 'open').length;
  if (count.textContent !== String(open)) {
    count.textContent = String(open);
    count.role = 'img';
    count.ariaLabel = plural(open, 'open task');
  }

  const frame: ColumnFrame = { ...drawn, move, zone, count, taskIds, cardIds, isEmpty: content.isEmpty };
  return settledPart('frame', [factsOf(strip, frame), columnIds], () => {
    const element = drawAroundRows(zone, () => renderFrame(strip, frame));
    bind(element);
    return element;
  });
}
