import type { ShareEngine } from '#cloud/sharing/share-engine.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { emptyText } from '#foundation/ui/page-text.ts';
import { configNote } from '#foundation/ui/setting-rows.ts';
import { renderRichView } from '#notes/rich-view.ts';
import { laneRuleOf } from '#plan/boards/column-rules.ts';
import type { Lane } from '#plan/document/board-types.ts';
import { inSharedOrder, sharedLaneInfo } from '#plan/sharing/board-task.ts';
import type {
  Share,
  SharedNote,
  SharedTask,
  SharedViewBlock,
  SharedViewRow,
} from '#plan/sharing/share-state.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import { type SharedBoardFlags, sharedBoardFlags } from './board-flags.ts';
import { openNewSharedTask } from './new-shared-task.ts';
import type { SharedPageHooks } from './page-hooks.ts';
import { sharedHeaderPieces } from './share-settings.ts';
import { offersNewTasks, renderSharedColumn, sharedDropTarget, whyClosed } from './shared-column.ts';
import { sharedStrip } from './shared-strip.ts';
import { renderSharedTaskRow } from './shared-task-row.ts';

/** Why a task can't be dropped on another board of a view. */
const otherBoard = 'Only the owner can move a task to another list.';

function noteCard({ data: { title, body } }: SharedNote): HTMLElement {
  return makeDiv(
    'shared-note',
    title && makeDiv('shared-note-title', title),
    body && makeDiv('shared-note-body', body),
  );
}

/** A board on a shared view. The records name their board as "<kind>:<id>". */
function renderSharedBoxBoard(
  engine: ShareEngine,
  shareId: string,
  { board, lanes }: Extract<SharedViewBlock, { kind: 'list' }>,
  flags: SharedBoardFlags,
): HTMLElement {
  const { canDone, canAdd } = flags;
  const { cols, laneOf } = sharedLaneInfo(lanes);
  const records = engine.recordsOf(shareId).filter(({ data }) => data.board === board);
  const tasks = inSharedOrder(records.filter((record): record is SharedTask => record.kind === 'task'));
  const notes = inSharedOrder(records.filter((record): record is SharedNote => record.kind === 'note'));
  const noteLane = ({ data }: SharedNote) =>
    cols.some((lane) => lane?.id === data.laneId) ? data.laneId : cols[0]?.id;

  const drawColumn = (lane: Lane | undefined) => {
    const { id, name = 'Tasks' } = lane ?? {};
    const held = id === undefined ? tasks : tasks.filter((task) => laneOf(task) === id);
    const cards = id === undefined ? notes : notes.filter((note) => noteLane(note) === id);
    const create = () => openNewSharedTask(engine, shareId, id ?? null, board, flags);
    const column = renderSharedColumn({
      key: `${shareId}:${board}:${id ?? ''}`,
      label: name,
      rule: lane ? laneRuleOf(lane) : null,
      rows: [
        ...held.map((task) => renderSharedTaskRow(engine, shareId, task, flags)),
        ...cards.map(noteCard),
      ],
      create: canAdd && (!lane || offersNewTasks(lane)) ? create : undefined,
    });
    if (canDone && lane) {
      const take = (recordId: string) => {
        if (held.some((task) => task.record_id === recordId) || !engine.task(shareId, recordId)) return true;
        const isFitting = engine.canMove(shareId, recordId, lane.id);
        if (isFitting) void engine.moveTask(shareId, recordId, lane.id);
        return isFitting;
      };
      const isOfBoard = (recordId: string) => engine.task(shareId, recordId)?.data.board === board;
      sharedDropTarget(column, take, name, (recordId) =>
        isOfBoard(recordId) ? whyClosed(lane, engine.keepsColumn(shareId, recordId)) : otherBoard,
      );
    }
    return column;
  };
  return sharedStrip(cols.map(drawColumn), 'kanban');
}

/** The page of a shared view. */
export function renderSharedView(
  engine: ShareEngine,
  { id, name, meta }: Share,
  go: ShellHooks['go'],
  hooks: SharedPageHooks,
): HTMLElement {
  const flags = sharedBoardFlags(engine, id, hooks);
  const rows = meta?.view?.rows ?? [];
  const drawBlock = (block: SharedViewBlock) =>
    block.kind === 'text'
      ? renderRichView(block.html, 'shared-text')
      : buildElement(
          'section',
          { class: 'shared-box', 'aria-label': block.name },
          buildElement('h2', { class: 'shared-part' }, block.name),
          renderSharedBoxBoard(engine, id, block, flags),
        );
  const drawRow = ({ columns }: SharedViewRow) => {
    const row = makeDiv(
      'shared-row',
      columns.map(({ blocks }) => makeDiv('shared-row-part', blocks.map(drawBlock))),
    );
    const spans = columns.map(({ span }) => `minmax(0, ${Number(span) || 1}fr)`);
    row.style.setProperty('--parts', spans.join(' '));
    return row;
  };
  return makeDiv(
    'view shared-page is-wide',
    makeDiv('shared-kicker', 'Shared'),
    makeDiv(
      'shared-bar wrap-row',
      buildElement('h1', { class: 'page-title' }, name || 'Untitled view'),
      sharedHeaderPieces(engine, id, {
        noun: 'view',
        place: 'views',
        places: hooks,
        left: () => go('shared'),
      }),
    ),
    rows.length > 0 ? rows.map(drawRow) : emptyText('Nothing to share'),
    !flags.canDone && !flags.canAdd && configNote('You can view this. The owner can change that.'),
  );
}
