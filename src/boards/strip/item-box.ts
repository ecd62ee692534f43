/*
 * Draws the item box and registers it as the block kind `items` as soon as the module is imported.
 * Drawing first finds the board of the box and then leaves early in three cases: no board, the
 * main box of a goal, and a folded band. Otherwise it works out the shape, the slots shown
 * elsewhere on the page and where changes to the view are saved, and hands all of that to
 * `renderLaneStrip`. Boxes for other slots than the main one get a fold button around the strip.
 */
import './item-box.css';
import { renderGoalColumns } from '#boards/linked/goal-columns.ts';
import type { BoardRef } from '#foundation/basic-types.ts';
import { buildElement, makeButton, makeDiv, makeSign } from '#foundation/ui/element.ts';
import { type BlockContext, registerBlockKinds } from '#pages/block-kinds.ts';
import { isArranging } from '#pages/page-state.ts';
import { mainSlot, notesSlot } from '#plan/boards/lanes.ts';
import type { BlockConfig } from '#plan/document/layout-types.ts';
import { boardHeader } from '#plan/lists/board-identity.ts';
import { buildDefaultLayout } from '#plan/pages/default-layouts.ts';
import { itemBoxShapeOf, itemBoxShapes } from '#plan/pages/item-box-shapes.ts';
import { layoutKeyFor } from '#plan/pages/layout-keys.ts';
import { blockBoardRef, visibleRowBlocks } from '#plan/pages/layout-model.ts';
import { listShapeOf } from '#store/list-shape.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { boardOfBox, slotOf } from './box-place.ts';
import type { SlotFilter } from './content.ts';
import { itemBoxSettingsRows } from './item-box-settings.ts';
import { renderLaneStrip } from './lane-strip.ts';

const goneText = 'The list this box showed is gone. Under Arrange, its gear picks another.';
const unsetText = 'This box shows the columns or rows of a list. On a view, its gear picks which list.';

/** Which parts of a board are shown by the boxes on its page. */
function layoutBoxSlots(store: PlanStore, { kind, id }: BoardRef): SlotFilter {
  const key = layoutKeyFor(kind, id);
  // A board without an active layout is shown with the default one, so the slots are read from
  // that.
  const layout = store.activeLayout(key) ?? buildDefaultLayout(store.id, kind, '');
  const blocks = visibleRowBlocks(layout);
  // Only visible blocks count. The slots of item boxes go into the set, while loose notes count as
  // shown if a `board` block has the part `notes`.
  return {
    slots: new Set(blocks.flatMap((block) => (block.kind === 'items' ? [slotOf(block.config)] : []))),
    looseNotes: blocks.some((block) => block.kind === 'board' && block.config.part === 'notes'),
  };
}

function renderItemBox(context: BlockContext): HTMLElement {
  const { store, block, host, saveConfig, pageLens: lens } = context;
  const { config } = block;
  const board = boardOfBox(context);
  // A `board` in the config that leads nowhere means that its list is gone. Without one, none was
  // ever picked.
  if (!board) return makeDiv('dash-quiet', config.board ? goneText : unsetText);
  const { kind, id } = board;
  const slot = slotOf(config);
  const isMain = slot === mainSlot;
  // This comes before the folding below, which concerns only the other slots.
  if (isMain && kind === 'goal') return renderGoalColumns(store, id, host, lens);

  const setBand = (state: 'open' | 'folded') => store.setBoardBandState(kind, id, slot, state);
  // A folded band is just a button, and its strip isn't built at all. The state is kept per board
  // and slot, so boxes that show the same slot of a board fold together.
  if (!isMain && store.data.settings.boardFolded?.[`${id}:${slot}`]) {
    const name = block.title || (slot === notesSlot ? 'Notes' : 'Header items');
    const bar = makeButton('text-btn band-folded', () => setBand('open'), makeSign('', '▸ '), name);
    bar.title = `${name} is folded. Press to open it.`;
    return bar;
  }

  const listShape = isMain && kind === 'list' ? listShapeOf(store, id) : undefined;
  // For anything but the main box of a list, `listShape` is undefined and matches no shape, so the
  // config of the box decides.
  const shape = itemBoxShapes.find((each) => each.id === listShape) ?? itemBoxShapeOf(config);
  // Other slots always save to the box's own config. Where the context has no `saveConfig`, such a
  // change is dropped.
  const setView = (changes: BlockConfig) => {
    // A box that shows the board on another page has an order of its own.
    if (isMain && !config.board) store.setMainBlockView(kind, id, changes);
    else saveConfig?.(changes);
  };
  const slotFilter = layoutBoxSlots(store, board);
  const strip = renderLaneStrip({ store, board, slot, shape, config, slotFilter, lens, setView });
  if (isMain) return strip;

  const title = 'Fold this away. Nothing on it is lost.';
  return makeDiv(
    'board-band',
    !store.isBandFolded(id, slot) &&
      buildElement(
        'button',
        {
          class: 'icon-btn band-fold',
          type: 'button',
          title,
          'aria-label': title,
          onClick: () => setBand('folded'),
        },
        '▾',
      ),
    strip,
  );
}

registerBlockKinds({
  items: {
    draw: renderItemBox,
    settings: itemBoxSettingsRows,
    isPlain: true,
    holdsCards: true,
    // A box with its own board is named after it, even on a list's page. While the page is being
    // arranged, a box that would have no title gets the label of its shape, so that it can be told
    // apart from the others.
    title(block, { store, host }) {
      const other = blockBoardRef(block);
      if (other) return boardHeader(store.data, other.kind, other.id)?.name ?? 'List';
      const { view } = host?.page ?? {};
      // The page of a goal or list already shows its name above the box, so the box needs no title.
      const isNamedByPage = view === 'goal' || (view === 'list' && slotOf(block.config) === mainSlot);
      return isNamedByPage && !isArranging() ? '' : itemBoxShapeOf(block.config).label;
    },
  },
});
