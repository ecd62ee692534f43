import './arrange-editor.css';
import { latest, recordById } from '#foundation/records.ts';
import { appendChildren, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { sayAloud } from '#foundation/ui/screen-reader.ts';
import { kindLabel } from '#pages/engine/block-title.ts';
import type { ArrangeHooks } from '#pages/page-state.ts';
import type { BlockConfig, Dashboard, DashboardRow } from '#plan/document/layout-types.ts';
import {
  addRowForNewBlock,
  canAddRow,
  moveBlockIntoRow,
  moveBlockToNewRow,
  rowNamesOf,
} from '#plan/pages/arrange-moves.ts';
import { filledColumns, spanOf } from '#plan/pages/column-widths.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { arrangeState } from './arrange-state.ts';
import { type ArrangedPage, changeLayout } from './arranged-page.ts';
import { acceptBlocks, bindBlockDrops } from './block-drag.ts';
import { renderBlockTile } from './block-tile.ts';
import { renderPhonePane } from './phone-pane.ts';

/** A place between rows. A block that is dropped here gets a row of its own. */
function renderGap(beforeRowId: string | undefined): HTMLElement {
  const gap = makeDiv('arr-gap');
  acceptBlocks(gap, () => ({
    drop: (layout, blockId) => moveBlockToNewRow(layout, blockId, beforeRowId),
  }));
  return gap;
}

function renderEmptyRow(row: DashboardRow, name: string): HTMLElement {
  const element = makeDiv('arr-empty', makeSpan('arr-empty-name', name), 'Drop a block here');
  acceptBlocks(element, () => ({ drop: (layout, blockId) => moveBlockIntoRow(layout, blockId, row.id) }));
  return element;
}

function renderFilledRow(page: ArrangedPage, row: DashboardRow): HTMLElement {
  const columns = filledColumns(row).map((column) => {
    const element = makeDiv(
      'arr-col',
      column.blocks.map((block) => renderBlockTile(page, row, column, block)),
    );
    element.style.setProperty('--units', String(spanOf(column)));
    return element;
  });
  const note = row.folded && makeDiv('arr-row-note', 'Collapsed');
  return makeDiv(columns.length > 1 ? 'arr-row is-multi' : 'arr-row', note, columns);
}

/** The rows of the page. Except for the rows at the head of the page, each has a place for a new row above it. */
function renderCanvas(page: ArrangedPage): HTMLElement {
  const { layout } = page;
  const names = rowNamesOf(layout);
  const hasGaps = canAddRow(layout);
  const canvas = makeDiv('arr-canvas');
  for (const [index, row] of layout.rows.entries()) {
    if (row.hidden) continue;
    const { name = 'Row', part = 'body' } = names[index] ?? {};
    const isHead = part === 'title' || part === 'header';
    appendChildren(canvas, [
      hasGaps && !isHead && renderGap(row.id),
      filledColumns(row).length > 0 ? renderFilledRow(page, row) : renderEmptyRow(row, name),
    ]);
  }
  if (hasGaps) canvas.append(renderGap(undefined));
  return canvas;
}

function renderHiddenRows(page: ArrangedPage): HTMLElement | undefined {
  const names = rowNamesOf(page.layout);
  const buttons = page.layout.rows.flatMap(({ id, hidden }, index) => {
    if (!hidden) return [];
    const show = () =>
      changeLayout(page, 'Showed a row', (layout) => {
        const row = recordById(layout.rows, id);
        delete row?.hidden;
        return row !== undefined;
      });
    return makeButton('mini-btn', show, `Show ${names[index]?.name ?? 'row'}`);
  });
  if (buttons.length === 0) return undefined;
  return makeDiv('arr-hidden wrap-row', makeSpan('arr-hidden-name', 'Hidden'), buttons);
}

function addButton(page: ArrangedPage, where: 'top' | 'bottom'): HTMLElement | undefined {
  const { store, layout, hooks } = page;
  return hooks.addButton((kind: string, config: BlockConfig) => {
    const copy = structuredClone(latest(store.data.dashboards, layout));
    const columnId = addRowForNewBlock(copy, where);
    if (!columnId) return;
    store.batch('Added a block', () => {
      store.updateDashboard(layout.id, { rows: copy.rows });
      store.addBlock(layout.id, columnId, kind, -1, config);
    });
    sayAloud(() => `${kindLabel({ kind })} added at the ${where}`);
  });
}

/** The page as a canvas of blocks that can be moved, resized and removed. */
export function renderArrangeEditor(store: PlanStore, layout: Dashboard, hooks: ArrangeHooks): HTMLElement {
  const page: ArrangedPage = { store, layout, hooks };
  if (arrangeState.arrangeScreen.value === 'phone') {
    return makeDiv('arr', renderPhonePane(page), renderHiddenRows(page));
  }
  const canvas = renderCanvas(page);
  bindBlockDrops(canvas, page);
  return makeDiv(
    'arr',
    makeDiv('arr-top wrap-row', addButton(page, 'top'), hooks.top),
    canvas,
    makeDiv('arr-bottom', addButton(page, 'bottom')),
    renderHiddenRows(page),
  );
}
