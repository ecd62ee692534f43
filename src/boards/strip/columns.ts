import { phoneColumnPick } from '#boards/board-state.ts';
import { buildSegments } from '#foundation/ui/choices.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { nearPart } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { bindGroupOrderDrag } from '#pages/group-order-drag.ts';
import { type BoardColumn, groupIntoColumns } from '#plan/boards/board-columns.ts';
import { unassignedLaneId } from '#plan/boards/lanes.ts';
import type { Task } from '#plan/document/task-types.ts';
import { renderStripColumn } from './column.ts';
import { habitGroupValue, type Strip } from './content.ts';
import type { Band } from './drops.ts';
import { columnsInSight, placeOfColumn, renderStripBox } from './strip-box.ts';

/** The columns of a strip for some of its tasks. The column for items without one is left out if it isn't needed. */
export function columnsOfStrip(strip: Strip, tasks: readonly Task[]): BoardColumn[] {
  const { store, view, lanes, slotLanes, today, notes, habits, isByColumn } = strip;
  const laneIds = slotLanes.map(({ id }) => id);
  const isNeeded =
    isByColumn &&
    (strip.tasks.some((task) => strip.laneOfTask(task) === unassignedLaneId) ||
      notes.has(unassignedLaneId) ||
      habits.some((habit) => strip.laneOfHabit(habit) === unassignedLaneId));
  // Other groupings have all their columns anyway.
  const filed = view.group === 'pillar' ? habits.filter((habit) => !strip.laneOfHabit(habit)) : [];
  const needed = filed.flatMap((habit) => habitGroupValue(strip, habit) ?? []);
  return groupIntoColumns(store.data, tasks, view, lanes, today, laneIds, needed).filter(
    ({ unassigned }) => !unassigned || isNeeded,
  );
}

/** The buttons by which a phone switches between the columns. */
function columnSwitcher(columns: readonly BoardColumn[], shown: BoardColumn, pick: (id: string) => void) {
  const buttons = buildSegments('Column', columns, shown.id, pick);
  buttons.classList.add('column-switch');
  return buttons;
}

function bindGroupOrder(
  strip: Strip,
  column: HTMLElement,
  id: string,
  order: readonly string[],
  band: string,
) {
  const { board, slot, shape, view, config, setView } = strip;
  const head = column.querySelector<HTMLElement>('.bcol-head');
  if (!head || !setView) return;
  bindGroupOrderDrag(
    head,
    column,
    `grp:${board.kind}:${board.id}:${slot}:${view.group}:${band}`,
    id,
    order,
    (ids) =>
      setView({ groupSeqs: { ...(config.groupSeqs as object), [view.group]: ids }, columns: 'custom' }),
    shape.split === 'down' ? 'y' : 'x',
  );
}

/**
 * The columns of a strip, or of one of its bands: side by side, stacked, or one at a time on a phone. `end` is placed
 * after them.
 */
export function renderStripColumns(
  strip: Strip,
  tasks: readonly Task[],
  band?: Band,
  end?: HTMLElement,
): HTMLElement {
  const { board, slot, shape, isListPage, isByColumn } = strip;
  const bandKey = band?.key ?? '';
  const columns = columnsOfStrip(strip, tasks);
  const ids = columns.map(({ id }) => id);
  // The board's own columns beside the groups are ordered separately.
  const groupIds = columns.flatMap(({ id, lane }) => (lane ? [] : id));
  const key = `${board.kind}:${board.id}:${slot}:${bandKey}`;
  const picked = columns.find(({ id }) => id === phoneColumnPick.get(key)) ?? columns[0];
  const isSwitched = !isListPage && isPhoneWidth() && shape.split !== 'down' && columns.length > 1;

  const drawColumn = (column: BoardColumn) =>
    renderStripColumn(strip, column, band, ids, (element) => {
      if (!isByColumn && !isSwitched && !column.lane) {
        bindGroupOrder(strip, element, column.id, groupIds, bandKey);
      }
    });
  const elements = (isSwitched && picked ? [picked] : columns).map((column, at) =>
    nearPart(
      `${bandKey}:${column.id}`,
      at < columnsInSight(),
      () => drawColumn(column),
      () => placeOfColumn(column.id, column.label),
    ),
  );
  const box = renderStripBox(
    end ? [...elements, end] : elements,
    strip.sectionIds.length,
    strip.tasks.length,
  );
  if (!isSwitched || !picked) return box;
  const pick = (id: string) => phoneColumnPick.set(key, id);
  return makeDiv('strip-switched', columnSwitcher(columns, picked, pick), box);
}
