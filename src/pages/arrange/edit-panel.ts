import './edit-panel.css';
import { buildElement, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import type { Block, Dashboard, DashboardColumn, DashboardRow } from '#plan/document/layout-types.ts';
import { canAddRow, moveBlockToNewRow, takeBlockOut } from '#plan/pages/arrange-moves.ts';
import { applyColumnWidth, filledColumns, offeredWidths, widthLabel } from '#plan/pages/column-widths.ts';
import { heightPresets, heightText } from '#plan/pages/layout-choices.ts';
import { locateBlock, visibleRowBlocks } from '#plan/pages/layout-model.ts';
import { onLeavePage } from '#shell/shell-state.ts';
import { arrangeState, pickArrangeBlock } from './arrange-state.ts';
import { type ArrangedPage, changeFromBlock, changeLayout, stepBlock } from './arranged-page.ts';

/** Closes the open editing panel without redrawing the page. */
export function closeEditPanel(): void {
  pickArrangeBlock();
  for (const panel of document.querySelectorAll('.arr-edit')) panel.remove();
  for (const button of document.querySelectorAll('.arr-edit-btn')) button.ariaExpanded = 'false';
}

onLeavePage(closeEditPanel);
document.addEventListener(
  'pointerdown',
  ({ target }) => {
    if (!arrangeState.pickedArrangeBlock) return;
    if (!(target instanceof Element && target.closest('.arr-edit, .arr-edit-btn'))) closeEditPanel();
  },
  true,
);

/** A menu that doesn't turn into buttons when it has few options: their number changes with the row. */
function menu(name: string, options: readonly HTMLOptionElement[], value: string): HTMLSelectElement {
  const select = buildElement(
    'select',
    {
      class: 'cmp-input',
      name: name.toLowerCase(),
      'aria-label': name,
      dataset: { keepSelect: '' },
    },
    options,
  );
  select.value = value;
  return select;
}

const option = (value: string | number, label: string) => buildElement('option', { value }, label);

/** Moves a block to a new row of its own, below its current row. */
function giveOwnRow(layout: Dashboard, blockId: string): boolean {
  const from = locateBlock(layout, blockId)?.rowIndex ?? layout.rows.length;
  const next = layout.rows.find(({ hidden }, index) => index > from && !hidden);
  return moveBlockToNewRow(layout, blockId, next?.id);
}

function widthMenu(page: ArrangedPage, row: DashboardRow, column: DashboardColumn, id: string): HTMLElement {
  const index = row.columns.indexOf(column);
  const isAlone = filledColumns(row).length < 2;
  const width = widthLabel(row, index);
  const select = menu(
    'Width',
    [
      ...(isAlone || canAddRow(page.layout) ? [option('full', 'Full width')] : []),
      ...offeredWidths(row, index).map((preset) => option(preset, preset)),
      ...(width === 'custom' ? [buildElement('option', { value: 'custom', disabled: true }, 'Custom')] : []),
    ],
    width,
  );
  if (isAlone) {
    select.disabled = true;
    select.title = 'Put a block beside it to make it narrower';
  }
  select.addEventListener('change', () => {
    const picked = select.value;
    changeFromBlock(page, id, 'Changed the width', (layout) => {
      if (picked === 'full') return giveOwnRow(layout, id);
      const place = locateBlock(layout, id);
      return place !== undefined && applyColumnWidth(place.row, place.columnIndex, picked);
    });
  });
  return select;
}

function heightMenu(page: ArrangedPage, { id, height = 0 }: Block): HTMLElement {
  const isPreset = heightPresets.some(({ pixels }) => pixels === height);
  const select = menu(
    'Height',
    [
      ...heightPresets.map(({ pixels, label }) => option(pixels, label)),
      ...(isPreset ? [] : [option(height, heightText(height))]),
    ],
    String(height),
  );
  select.addEventListener('change', () => {
    const pixels = Math.max(0, Math.round(Number(select.value)));
    changeFromBlock(page, id, 'Changed the height', (layout) => {
      const place = locateBlock(layout, id);
      const block = place?.column.blocks[place.blockIndex];
      if (!block) return false;
      if (pixels > 0) block.height = pixels;
      else delete block.height;
      return true;
    });
  });
  return select;
}

function moveButtons(page: ArrangedPage, id: string): HTMLElement {
  const blocks = visibleRowBlocks(page.layout);
  const button = (name: 'up' | 'down', mark: string, title: string, end: Block | undefined) => {
    const move = makeButton('mini-btn', () => stepBlock(page, id, name), mark);
    move.name = name;
    move.title = title;
    move.ariaLabel = title;
    move.disabled = end?.id === id;
    return move;
  };
  return makeDiv(
    'arr-moves',
    button('up', '↑', 'Move up', blocks[0]),
    button('down', '↓', 'Move down', blocks.at(-1)),
  );
}

/** The panel for editing a block on the canvas. */
export function renderEditPanel(
  page: ArrangedPage,
  row: DashboardRow,
  column: DashboardColumn,
  block: Block,
): HTMLElement {
  const { id } = block;
  const line = (name: string, control: HTMLElement) =>
    makeDiv('arr-edit-line', makeSpan('arr-edit-name', name), control);
  const closing = (label: string, run: () => void, className = 'mini-btn') =>
    makeButton(
      className,
      () => {
        // The button in this panel is about to go, so the focus first moves to the block's Edit button. Whatever opens
        // now can then return the focus there.
        document.querySelector<HTMLElement>('.arr-edit-btn[aria-expanded="true"]')?.focus();
        closeEditPanel();
        run();
      },
      label,
    );
  const more = closing('More', () => page.hooks.openRow(row.id, column.id));
  more.title = 'Row title, card, visibility and order';
  const remove = () =>
    changeLayout(page, 'Removed a block', (layout) => takeBlockOut(layout, id) !== undefined);
  return makeDiv(
    'arr-edit',
    line('Width', widthMenu(page, row, column, id)),
    line('Height', heightMenu(page, block)),
    line('Move', moveButtons(page, id)),
    makeDiv(
      'arr-edit-foot',
      closing('Block Settings', () => page.hooks.openSettings(id)),
      more,
      closing('Delete', remove, 'mini-btn is-danger'),
    ),
  );
}
