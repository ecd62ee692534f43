import './lane-strip.css';
import { boardCreators } from '#boards/board-creators.ts';
import { phoneColumnsMode } from '#boards/board-state.ts';
import { listWidthOf } from '#boards/list-look.ts';
import { makeButton, makeSlimAdd } from '#foundation/ui/element.ts';
import { standingDiv } from '#foundation/ui/parts.ts';
import { dividerWord, splitsBothWays } from '#plan/pages/item-box-shapes.ts';
import { openQuickAdd } from '#tasks/capture/quick-add.ts';
import { columnsOfStrip, renderStripColumns } from './columns.ts';
import { gatherStrip, type Strip, type StripRequest } from './content.ts';
import { groupColumnDrop } from './drops.ts';
import { bindBoardKeys } from './keys.ts';
import { renderLaneAdder } from './lane-adder.ts';
import { renderPhoneColumnsToggle } from './list-columns.ts';
import { fitLaneStripToWindow } from './scroll.ts';
import { renderSwimlanes } from './swimlanes.ts';

function addTaskButton({ store, board, listId }: Strip): HTMLButtonElement {
  const button = makeButton(
    'text-btn is-adder lane-adder',
    () =>
      openQuickAdd({
        kind: 'task',
        defaults: { listId },
        onAdd: (title) => void boardCreators(store, board).task(title),
      }),
    '+ Task',
  );
  button.title = 'Add a task to this list';
  return button;
}

/** The button after the columns. It adds a column, or a task if none of the columns accepts tasks. */
function endControl(strip: Strip): HTMLElement | undefined {
  const { store, board, slot, shape, view, tasks, isListPage, isByColumn } = strip;
  if (isListPage) return undefined;
  if (isByColumn) {
    const word = dividerWord(shape);
    const adder = renderLaneAdder(store, board.kind, board.id, slot, word);
    return adder instanceof HTMLButtonElement ? makeSlimAdd(adder, `Add ${word.toLowerCase()}`) : adder;
  }
  const takesTasks = columnsOfStrip(strip, tasks).some(
    ({ id, lane }) => !lane && groupColumnDrop(strip, view.group, id),
  );
  return takesTasks ? undefined : addTaskButton(strip);
}

/**
 * Draws the columns of a board with their items. On the page of a list, columns can also be folded and dragged by their
 * heads, and done tasks are behind a switch.
 */
export function renderLaneStrip(request: StripRequest): HTMLElement {
  const strip = gatherStrip(request);
  const { store, board, slot, shape } = strip;
  const { isListPage, isByColumn, tasks } = strip;
  const isKanbanPage = isListPage && shape.id === 'kanban';
  const end = endControl(strip);
  const isInRow = shape.split === 'across' && !splitsBothWays(shape);
  const addsSection = isListPage && isByColumn && shape.split === 'down';
  const parts = [
    isKanbanPage && renderPhoneColumnsToggle(),
    ...(splitsBothWays(shape)
      ? renderSwimlanes(strip)
      : [renderStripColumns(strip, tasks, undefined, isInRow ? end : undefined)]),
    addsSection && renderLaneAdder(store, board.kind, board.id, slot, 'Section', 'Add a section'),
    !isInRow && end,
  ];

  const element = standingDiv(
    `strip is-${shape.id}`,
    parts.flatMap((part) => part || []),
    bindBoardKeys,
  );
  element.dataset.flow = shape.flow;
  if (isListPage) element.dataset.width = listWidthOf(store, board.id);
  element.classList.toggle('is-list-page', isListPage);
  element.classList.toggle('is-phone-rows', isKanbanPage && phoneColumnsMode() === 'rows');
  if (isKanbanPage) fitLaneStripToWindow(element);
  return element;
}
