import { renderBoardColumn } from '#boards/board-column.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { bindImageFileDrop } from '#notes/pictures/picture-files.ts';
import type { BoardColumn } from '#plan/boards/board-columns.ts';
import { columnRuleLabel, laneRuleOf } from '#plan/boards/column-rules.ts';
import { unassignedLaneHint } from '#plan/boards/lanes.ts';
import type { Lane } from '#plan/document/board-types.ts';
import { groupAdds, laneAdds, pictureMakers } from './adds.ts';
import { columnContent, type StripColumn } from './column-rows.ts';
import type { Strip } from './content.ts';
import {
  type Band,
  bindGroupDrops,
  bindLaneDrops,
  ensureLanes,
  groupColumnDrop,
  groupTaker,
  laneDropTitle,
  laneTaker,
  laneTakesTasks,
  markDrags,
  putInBand,
} from './drops.ts';
import { laneControls } from './lane-controls.ts';
import { renderListColumnDecor } from './list-columns.ts';

/** The lane that a column stands for, if it stands for one. */
function laneBehind({ isByColumn, lanes }: Strip, column: BoardColumn): Lane | undefined {
  if (column.unassigned || !(isByColumn || column.lane)) return undefined;
  return lanes.find(({ id }) => id === column.id) ?? (isByColumn ? lanes[0] : undefined);
}

/** Gives a column what it has on the page of a list. */
function decorate(strip: Strip, { column, band, lane }: StripColumn, element: HTMLElement): void {
  const { store, board, shape, rerender } = strip;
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

/** What an empty column says: how something gets into it. Under a filter it may only seem empty. */
function emptyHint({ split, lens }: Strip, { lane, taker }: StripColumn): string | undefined {
  const rule = lane && laneRuleOf(lane);
  if (split !== 'none' || lens) return undefined;
  if (rule === 'done') return 'What you finish comes here.';
  if (rule) return `Fills by itself: ${columnRuleLabel(rule)}.`;
  return taker && 'Add a task, or drag one here.';
}

/** Draws one column of a strip, with everything that can be dropped on it and made in it. */
export function renderStripColumn(
  strip: Strip,
  column: BoardColumn,
  band: Band | undefined,
  columnIds: readonly string[],
): HTMLElement {
  const { board, slot, view, rerender } = strip;
  const lane = laneBehind(strip, column);
  const drop = lane || column.unassigned ? undefined : groupColumnDrop(strip, view.group, column.id);
  const ids = column.tasks.map(({ id }) => id);
  const taker = lane ? laneTaker(strip, lane, band, ids) : drop?.move && groupTaker(strip, drop.move, band);
  const drawn: StripColumn = { column, band, lane, taker: taker ?? undefined };
  const content = columnContent(strip, drawn, columnIds);
  const key = `${board.kind}:${board.id}:${slot}:${band?.key ?? ''}`;

  const element = renderBoardColumn(
    {
      id: column.id,
      label: column.label,
      rows: [],
      adds: lane ? laneAdds(strip, lane, band) : drop?.move ? groupAdds(strip, drop.move, band) : [],
      lane: lane && laneControls(strip, lane),
      holding: column.unassigned && { note: unassignedLaneHint },
    },
    rerender,
    key,
  );
  element.classList.toggle('is-empty', content.isEmpty);
  element.classList.toggle('is-loose', Boolean(column.empty || column.unassigned));
  if (strip.isListPage) decorate(strip, drawn, element);

  const zone = element.querySelector<HTMLElement>('.bcol-rows') ?? element;
  zone.append(...content.draw());
  const hint = content.isEmpty && emptyHint(strip, drawn);
  if (hint) zone.append(makeDiv('bcol-hint', hint));

  markDrags(element);
  if (lane && taker) {
    element.title = laneDropTitle(lane, column.label);
    element.classList.toggle('is-closed', !laneTakesTasks(lane));
    bindLaneDrops(strip, element, zone, { lane, band, taskIds: content.taskIds, taker });
    const { fromFile } = pictureMakers(strip, lane, band);
    bindImageFileDrop(element, fromFile, rerender);
  } else if (taker) {
    element.title = drop?.move?.label ?? '';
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
