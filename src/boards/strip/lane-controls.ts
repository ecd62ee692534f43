/*
 * Connects the head of a lane's column with the store: renaming, moving, deleting and, in the main
 * slot, its rule and filter. Handlers that run long after drawing look the lane up again with
 * `latest`, since the strip and lane they were given may be out of date by then. Deletion goes
 * through a sheet first, and its outcome is wrapped so that it can be undone.
 */
import type { ColumnLaneControls } from '#boards/board-column.ts';
import { openDeleteSheet } from '#boards/delete-sheet.ts';
import { openColumnSettings } from '#boards/open-column-settings.ts';
import { latest } from '#foundation/records.ts';
import { changeWithUndo } from '#foundation/ui/toasts.ts';
import { columnRuleLabel, laneRuleOf } from '#plan/boards/column-rules.ts';
import { laneWordTitle, mainSlot } from '#plan/boards/lanes.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { Strip } from './content.ts';

/** Asks what should happen to the tasks of a lane, then deletes it, and offers to take that back. */
function deleteLane({ store, board, slot }: Strip, drawn: Lane): void {
  const lanes = store.lanesIn(board.kind, board.id, slot);
  const { id, name } = latest(lanes, drawn);
  const isDefault = (lane: Lane) => laneRuleOf(lane) === 'default';
  // Tasks can move only to lanes without a rule or to the default one, and never to the lane being
  // deleted. The default lane is sorted to the front, which makes it the preselected target below.
  const others = lanes
    .filter((lane) => lane.id !== id && (!laneRuleOf(lane) || isDefault(lane)))
    .sort((a, b) => Number(isDefault(b)) - Number(isDefault(a)))
    .map((lane) => ({
      id: lane.id,
      name: isDefault(lane) && lane.name !== 'Default' ? `${lane.name} (Default)` : lane.name,
    }));
  const end = (change: () => void) => changeWithUndo(store, 'Column deleted', change);
  openDeleteSheet({
    name: name || 'this',
    noun: 'task',
    // Without another lane to take the tasks, this gives 0 even if the lane has some. Otherwise
    // they are counted anew at each call.
    count: () => (others.length ? store.laneTasks(board.kind, board.id, id).length : 0),
    others,
    pick: others[0]?.id,
    move: (target) => end(() => store.deleteLaneWith(board.kind, board.id, id, { move: target })),
    remove: () => end(() => store.deleteLaneWith(board.kind, board.id, id, { remove: true })),
    empty: () => end(() => store.deleteLane(board.kind, board.id, id)),
  });
}

/** The controls in the head of a lane's column. */
export function laneControls(strip: Strip, lane: Lane): ColumnLaneControls {
  const { store, board, slot, shape, slotLanes } = strip;
  const { kind, id: boardId } = board;
  const { id } = lane;
  const rule = laneRuleOf(lane);
  const remove = () => deleteLane(strip, lane);
  const rename = (to: string) => store.renameLane(kind, boardId, id, to);
  // The last column of the main slot can't be deleted, but the last one of any other slot can.
  const controls: ColumnLaneControls = {
    id,
    rename,
    move: (step) => store.moveLane(kind, boardId, id, step),
    remove,
    canDelete: slotLanes.length > 1 || slot !== mainSlot,
  };
  // Lanes of other slots have neither a rule label nor a settings sheet.
  if (slot !== mainSlot) return controls;
  return {
    ...controls,
    rule: rule ? columnRuleLabel(rule) : undefined,
    settings: (anchor) => {
      // Read when the settings open, so they start from the current name, rule and filter and not
      // from those at the last drawing.
      const now = latest(store.lanesIn(kind, boardId, slot), lane);
      openColumnSettings(anchor, {
        ...now,
        rule: laneRuleOf(now),
        word: laneWordTitle(shape.id),
        data: store.data,
        setFilter: (next) => store.setLaneFilter(kind, boardId, id, next),
        rename,
        setRule: (next) => store.setLaneRule(kind, boardId, id, next),
        remove: slotLanes.length > 1 ? remove : undefined,
      });
    },
  };
}
