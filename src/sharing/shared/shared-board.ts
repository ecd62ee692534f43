import { fitLaneStripToWindow } from '#boards/strip/scroll.ts';
import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { makeButton } from '#foundation/ui/element.ts';
import { type BoardColumn, groupIntoColumns } from '#plan/boards/board-columns.ts';
import { type Grouping, groupingOn, noDropReason } from '#plan/boards/column-groupings.ts';
import { laneRuleOf } from '#plan/boards/column-rules.ts';
import { mainSlot } from '#plan/boards/lanes.ts';
import type { Lane } from '#plan/document/board-types.ts';
import { noPlan } from '#plan/document/empty-plan.ts';
import { sharedBoardLanes, sharedRecordToBoardTask } from '#plan/sharing/board-task.ts';
import type { SharedBoardFlags } from './board-flags.ts';
import { openNewSharedTask } from './new-shared-task.ts';
import type { SharedWidth } from './page-hooks.ts';
import { offersNewTasks, renderSharedColumn, sharedDropTarget, whyClosed } from './shared-column.ts';
import { openSharedColumnSettings, sharedLaneEditor } from './shared-lanes.ts';
import { sharedBoardView, sharedShape } from './shared-look.ts';
import { sharedStrip } from './shared-strip.ts';
import { renderSharedTaskRow } from './shared-task-row.ts';

const ownColumns = 'column';

/** The single column of a share without columns. */
const onlyLane: Lane = { id: 'tasks', name: 'Tasks', order: 0, slot: mainSlot };

/** The changes to a task that is dropped on a column of a grouping. Undefined if no change could move it there. */
function groupDropChanges(group: string, column: string): Parameters<ShareEngine['editTask']>[2] | undefined {
  const grouping: Grouping | undefined = groupingOn('board', group);
  const move = grouping?.drop?.(column, { plan: noPlan, today: todayKey() });
  if (!move) return undefined;
  const { scheduledFor, deadline, startTime, impact } = move;
  return {
    ...(scheduledFor !== undefined && { scheduledFor }),
    ...(deadline !== undefined && { deadline }),
    ...(startTime !== undefined && { scheduledStart: startTime }),
    ...(impact !== undefined && { impact: impact ?? undefined }),
  };
}

/** The board of a shared list, goal or project. */
export function renderSharedBoard(
  engine: ShareEngine,
  shareId: string,
  flags: SharedBoardFlags,
  width: SharedWidth,
): HTMLElement | undefined {
  const share = engine.share(shareId);
  if (!share) return undefined;
  const { canDone, canAdd, canEdit, coowner, columns: memory } = flags;
  const { lanes: summaries, look } = share.meta ?? {};
  const lanes = sharedBoardLanes(summaries);
  const view = sharedBoardView(look);
  const shape = sharedShape(look);
  const editor = sharedLaneEditor(engine, shareId);

  const records = new Map(
    engine
      .recordsOf(shareId)
      .flatMap((record) => (record.kind === 'task' ? [[record.record_id, record]] : [])),
  );
  const rowsOf = (column: BoardColumn, isDone: boolean) =>
    column.tasks
      .filter(({ status }) => (status === 'done') === isDone)
      .flatMap(({ id }) => records.get(id) ?? [])
      .map((record) => renderSharedTaskRow(engine, shareId, record, flags));

  const contentOf = (column: BoardColumn, rule: string | null): HTMLElement[] => {
    const open = rowsOf(column, false);
    const done = rowsOf(column, true);
    if (rule === 'done') return [...open, ...done];
    if (done.length === 0) return open;
    const isShown = memory.has('done', column.id);
    const toggle = makeButton(
      'done-switch',
      () => memory.set('done', column.id, !isShown),
      isShown ? 'Hide done' : `Show ${done.length} done`,
    );
    toggle.ariaExpanded = String(isShown);
    return [...open, toggle, ...(isShown ? done : [])];
  };

  const take = (column: BoardColumn, lane: Lane | undefined) => (recordId: string) => {
    // The task was dropped in its own column, or somebody has deleted it meanwhile.
    if (column.tasks.some(({ id }) => id === recordId) || !engine.task(shareId, recordId)) return true;
    if (lane) {
      const isFitting = engine.canMove(shareId, recordId, lane.id);
      if (isFitting) void engine.moveTask(shareId, recordId, lane.id);
      return isFitting;
    }
    const changes = groupDropChanges(view.group, column.id);
    if (!changes || !canEdit) return false;
    // A time needs a day.
    const hasDay = !changes.scheduledStart || engine.task(shareId, recordId)?.data.scheduledFor;
    void engine.editTask(shareId, recordId, { ...changes, ...(!hasDay && { scheduledFor: todayKey() }) });
    return true;
  };

  const drawColumn = (column: BoardColumn) => {
    const lane = view.group === ownColumns ? recordById(lanes, column.id) : undefined;
    const rule = lane ? laneRuleOf(lane) : null;
    const arranges = coowner && lane;
    const element = renderSharedColumn({
      key: column.id,
      label: column.label,
      rule,
      rows: contentOf(column, rule),
      down: shape === 'list',
      mem: memory,
      create:
        canAdd && lane && offersNewTasks(lane)
          ? () => openNewSharedTask(engine, shareId, lane.id, undefined, flags)
          : undefined,
      ...(arranges && {
        settings: (anchor) => openSharedColumnSettings(engine, shareId, lane.id, anchor),
        move: (step) => editor.move(lane.id, step),
        remove: lanes.length > 1 ? () => editor.remove(lane.id) : undefined,
      }),
    });
    if (canDone && !column.unassigned) {
      const isGroupOpen = groupDropChanges(view.group, column.id) !== undefined;
      const closedGroup = isGroupOpen ? undefined : noDropReason(view.group, column.id);
      sharedDropTarget(element, take(column, lane), column.label, (recordId) =>
        lane ? whyClosed(lane, engine.keepsColumn(shareId, recordId)) : closedGroup,
      );
    }
    return element;
  };

  const tasks = [...records.values()].map(sharedRecordToBoardTask);
  // When the evening begins is as the person has set it for their own tasks.
  const plan = view.group === 'time' ? { ...noPlan, settings: engine.store.data.settings } : noPlan;
  const groups = groupIntoColumns(plan, tasks, view, lanes.length > 0 ? lanes : [onlyLane]).filter(
    ({ unassigned, tasks: held }) => !unassigned || held.length > 0,
  );
  const strip = sharedStrip(groups.map(drawColumn), shape, width);
  if (shape === 'kanban') fitLaneStripToWindow(strip);
  return strip;
}
