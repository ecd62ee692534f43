import { makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { blockKind } from '#pages/block-kinds.ts';
import type { Block, DashboardColumn, DashboardRow } from '#plan/document/layout-types.ts';
import { type BlockSide, type BlockStep, moveBlockBeside } from '#plan/pages/arrange-moves.ts';
import { filledColumns, widthLabel } from '#plan/pages/column-widths.ts';
import { showsOn } from '#plan/pages/layout-model.ts';
import { type ArrangedPage, arrangedName, stepBlock } from './arranged-page.ts';
import { acceptBlocks, dragBlock } from './block-drag.ts';
import { flipEditPanel, isEdited } from './edit-panel.ts';

function sideAt(across: number, down: number): BlockSide {
  if (across < 0.25) return 'left';
  if (across > 0.75) return 'right';
  return down < 0.5 ? 'above' : 'below';
}

const stepKeys: Readonly<Record<string, BlockStep>> = {
  ArrowUp: 'up',
  ArrowDown: 'down',
  ArrowLeft: 'left',
  ArrowRight: 'right',
};

function renderGrip(page: ArrangedPage, block: Block): HTMLButtonElement {
  const grip = makeButton('arr-grip', null, '⠿');
  grip.ariaLabel = `Move ${arrangedName(page, block)}`;
  grip.title = 'Drag to move, or use the arrow keys';
  grip.addEventListener('keydown', (event) => {
    const step = stepKeys[event.key];
    if (!step) return;
    event.preventDefault();
    stepBlock(page, block.id, step);
  });
  return grip;
}

const widthTexts = { full: 'Full', custom: 'Custom' } as const;

function widthText(row: DashboardRow, column: DashboardColumn): string {
  const width = widthLabel(row, row.columns.indexOf(column));
  return width === 'full' || width === 'custom' ? widthTexts[width] : width;
}

/** The block as its page shows it, or only its name if drawing it fails. */
function renderBody(page: ArrangedPage, block: Block): HTMLElement {
  const body = makeDiv('arr-body');
  body.inert = true;
  try {
    const drawn = page.hooks.drawBlock(block);
    if (drawn) body.append(drawn);
  } catch {
    body.append(makeDiv('dash-quiet', arrangedName(page, block)));
  }
  if (block.height && block.height > 0) {
    body.classList.add('is-sized');
    body.style.height = `${block.height}px`;
  }
  return body;
}

/** A block on the canvas: its content, below a bar with the grip and the button for editing. */
export function renderBlockTile(
  page: ArrangedPage,
  row: DashboardRow,
  column: DashboardColumn,
  block: Block,
): HTMLElement {
  const { id } = block;
  // The panel opens towards the middle of the page.
  const columns = filledColumns(row);
  const align = columns.length > 1 && columns.indexOf(column) < columns.length / 2 ? 'left' : 'right';
  const edit = makeButton(
    'mini-btn arr-edit-btn',
    () => flipEditPanel(page, id, { anchor: edit, align }),
    makeSpan('arr-edit-word', 'Edit'),
    ' ▾',
  );
  edit.ariaLabel = `Edit ${arrangedName(page, block)}`;
  edit.ariaExpanded = String(isEdited(id));

  const grip = renderGrip(page, block);
  const isUnset = blockKind(block.kind)?.needsSetup?.(block) ?? false;
  const setUp = () => page.hooks.openSettings(id);
  const bar = makeDiv(
    'arr-bar',
    grip,
    makeSpan('arr-name one-line', arrangedName(page, block)),
    isUnset && makeButton('link-btn arr-unset', setUp, 'Not set up'),
    makeSpan('arr-width', widthText(row, column)),
    edit,
  );
  const face = makeDiv('arr-face', bar, renderBody(page, block));
  dragBlock(face, grip, id, page);
  // The content of a block is inert here, so its own prompt to choose a picture or write something can't be used.
  // Pressing anywhere on the block opens its settings instead.
  if (isUnset || face.querySelector('.dash-unset')) {
    face.addEventListener('click', ({ target }) => {
      if (target instanceof Node && !bar.contains(target)) setUp();
    });
  }

  const tile = makeDiv(isUnset ? 'arr-tile needs-setup' : 'arr-tile', face);
  tile.dataset.arrangeBlock = id;
  if (!showsOn(block, 'desktop')) {
    tile.classList.add('is-off');
    tile.title = 'Shows on phones only';
  }
  acceptBlocks(tile, (across, down, blockId) => {
    if (blockId === id) return undefined;
    const side = sideAt(across, down);
    return { side, drop: (layout) => moveBlockBeside(layout, blockId, id, side) };
  });
  return tile;
}
