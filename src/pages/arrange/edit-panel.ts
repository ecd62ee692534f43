import './edit-panel.css';
import { latest } from '#foundation/records.ts';
import { buildElement, makeButton, makeDiv, makeSpan, setChildren } from '#foundation/ui/element.ts';
import { openFloating } from '#foundation/ui/floating.ts';
import { effect } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { changeWithUndo } from '#foundation/ui/toasts.ts';
import { isArranging } from '#pages/page-state.ts';
import type { Block, DashboardColumn, DashboardRow } from '#plan/document/layout-types.ts';
import { canAddRow, moveBlockToNewRow, takeBlockOut } from '#plan/pages/arrange-moves.ts';
import { applyColumnWidth, filledColumns, offeredWidths, widthLabel } from '#plan/pages/column-widths.ts';
import { heightPresets, heightText } from '#plan/pages/layout-choices.ts';
import { locateBlock, visibleRowBlocks } from '#plan/pages/layout-model.ts';
import { arrangeState } from './arrange-state.ts';
import { type ArrangedPage, arrangedName, changeLayout, stepBlock, tileOf } from './arranged-page.ts';

/** The block whose panel is open. */
let opened: { id: string; close: () => void } | undefined;

/** Whether the panel of a block is open. */
export function isEdited(blockId: string): boolean {
  return opened?.id === blockId;
}

/** A menu that doesn't turn into buttons when it has few options: their number changes with the row. */
function menu(name: string, options: readonly HTMLOptionElement[], value: string): HTMLSelectElement {
  const select = buildElement(
    'select',
    {
      class: 'cmp-input',
      'aria-label': name,
      dataset: { keepSelect: '' },
    },
    options,
  );
  select.value = value;
  return select;
}

const option = (value: string | number, label: string) => buildElement('option', { value }, label);

/**
 * Moves a block to a new row of its own, below its current row. The panel closes, because it would be left standing at
 * another block.
 */
function giveOwnRow(page: ArrangedPage, blockId: string): void {
  const isMoved = changeLayout(page, 'Changed the width', (layout) => {
    const from = locateBlock(layout, blockId)?.rowIndex ?? layout.rows.length;
    const next = layout.rows.find(({ hidden }, index) => index > from && !hidden);
    return moveBlockToNewRow(layout, blockId, next?.id);
  });
  if (isMoved) opened?.close();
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
    if (picked === 'full') {
      giveOwnRow(page, id);
      return;
    }
    changeLayout(page, 'Changed the width', (layout) => {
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
    changeLayout(page, 'Changed the height', (layout) => {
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

function panelContent(page: ArrangedPage, id: string, close: () => void): HTMLElement[] | undefined {
  const place = locateBlock(page.layout, id);
  const block = place?.column.blocks[place.blockIndex];
  if (!place || !block) return undefined;
  const { row, column } = place;
  const line = (name: string, control: HTMLElement) =>
    makeDiv('arr-edit-line', makeSpan('arr-edit-name', name), control);
  const closing = (label: string, run: () => void, className = 'mini-btn') => {
    const closeAndRun = () => {
      close();
      run();
    };
    return makeButton(className, closeAndRun, label);
  };
  const more = closing('More', () => page.hooks.openRow(row.id, column.id));
  more.title = 'Row title, card, visibility and order';
  const remove = () =>
    changeWithUndo(page.store, 'Deleted', () =>
      changeLayout(page, 'Removed a block', (layout) => takeBlockOut(layout, id) !== undefined),
    );
  return [
    makeDiv('arr-edit-block one-line', arrangedName(page, block)),
    line('Width', widthMenu(page, row, column, id)),
    line('Height', heightMenu(page, block)),
    line('Move', moveButtons(page, id)),
    makeDiv(
      'arr-edit-foot',
      closing('Block Settings', () => page.hooks.openSettings(id)),
      more,
      closing('Delete', remove, 'mini-btn is-danger'),
    ),
  ];
}

function showEdited(id: string): void {
  const button = tileOf(id)?.querySelector('.arr-edit-btn');
  if (button) button.ariaExpanded = String(isEdited(id));
}

/** Opens the panel for editing a block at its Edit button, or closes it if it is open. */
export function flipEditPanel(
  page: ArrangedPage,
  id: string,
  { anchor, align }: { anchor: HTMLElement; align: 'left' | 'right' },
): void {
  const wasOpen = isEdited(id);
  opened?.close();
  if (wasOpen) return;
  const panel = makeDiv('arr-edit');
  panel.role = 'dialog';
  panel.ariaLabel = anchor.ariaLabel;
  panel.tabIndex = -1;
  let close = () => {};
  const { arrangeScreen } = arrangeState;
  const screen = arrangeScreen.value;
  effect(panel, () => {
    const layout = latest(page.store.data.dashboards, page.layout);
    const isStill = isArranging() && arrangeScreen.value === screen;
    const content = isStill && panelContent({ ...page, layout }, id, () => close());
    if (content) setChildren(panel, content);
    else close();
  });
  close = openFloating({
    element: panel,
    anchor,
    align,
    place: isPhoneWidth() ? () => {} : undefined,
    onClose: () => {
      opened = undefined;
      showEdited(id);
    },
  });
  opened = { id, close };
  showEdited(id);
  panel.focus({ preventScroll: true });
}
