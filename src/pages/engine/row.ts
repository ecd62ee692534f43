import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { currentScreen, isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { pageState, pageTools } from '#pages/page-state.ts';
import type { DashboardRow } from '#plan/document/layout-types.ts';
import { spanOf } from '#plan/pages/column-widths.ts';
import { type RowName, shownTitle, showsOn } from '#plan/pages/layout-model.ts';
import { foldBar } from './block-frame.ts';
import { renderLayoutColumn, shownBlocks } from './column.ts';
import { type DrawnPage, toggleOpened } from './drawn-page.ts';
import { renderRowTabs } from './row-tabs.ts';
import { showsRowsAsTabs } from './rows-as-tabs.ts';

/** Whether pages are drawn as on a phone, either because this is one or for a preview. */
function isPhone(): boolean {
  return isPhoneWidth() || currentScreen() === 'phone';
}

/** Whether a row has something to show on the current kind of screen. */
export function isRowShown(row: DashboardRow): boolean {
  return (
    !row.hidden &&
    showsOn(row, currentScreen()) &&
    row.columns.some((column) => shownBlocks(column).length > 0)
  );
}

function isTabbed({ store, layout }: DrawnPage, { columns }: DashboardRow): boolean {
  if (!isPhone() || !showsRowsAsTabs(store.data.settings, layout)) return false;
  if (columns.some(({ blocks }) => blocks.some(({ kind }) => kind === 'header'))) return false;
  return columns.filter((column) => !column.blocks.length || shownBlocks(column).length > 0).length > 1;
}

/** The columns of a row side by side. */
function renderGrid(page: DrawnPage, row: DashboardRow): HTMLElement | undefined {
  const columns = row.columns.flatMap((column) => renderLayoutColumn(page, column) ?? []);
  if (columns.length === 0) return undefined;
  if (columns.length > 1 && columns.some((column) => column.querySelector(':scope > .dash-col-title'))) {
    // If one column has a title, the others get an empty one, so that their blocks begin at the same height.
    for (const column of columns) {
      if ('headed' in column.dataset) continue;
      column.prepend(makeDiv('dash-col-title', '\u00a0'));
      column.firstElementChild?.setAttribute('aria-hidden', 'true');
    }
  }
  const grid = makeDiv('dash-grid', columns);
  grid.style.setProperty('--columns', String(columns.length));
  // Dragging divides a row into many units. A column with several of them doesn't need more room than others.
  const units = row.columns.reduce((sum, column) => sum + spanOf(column), 0);
  grid.style.setProperty('--fineness', String(units < 6 ? 1 : units / row.columns.length));
  if (row.columns.length > 1) grid.classList.add('is-multi');
  if (isPhone() && !isPhoneWidth()) grid.classList.add('is-phone-stack');
  if (row.height > 0) {
    grid.classList.add('is-pinned');
    grid.style.setProperty('--row-h', `${row.height}px`);
  }
  if (!isPhone()) {
    pageTools.attachResizeHandles(grid, page, row);
  }
  return grid;
}

/**
 * Marks a row or part of the page that may grow: its height is not fixed, and it has more than headers and collapsed
 * blocks.
 */
export function markFilling(element: HTMLElement): void {
  const grows =
    !element.querySelector('.dash-grid.is-pinned') &&
    element.querySelector('.dash-block:not([data-kind="header"], .is-folded)') !== null;
  element.classList.toggle('is-filling', grows);
}

/** A row of a page. Undefined if it has nothing to show. */
export function renderLayoutRow(
  page: DrawnPage,
  row: DashboardRow,
  { name }: RowName,
): HTMLElement | undefined {
  const isOpened = pageState.opened.has(row.id);
  const toggle = () => toggleOpened(row.id);
  const element = makeDiv(row.card ? 'dash-row is-card' : 'dash-row');
  element.dataset.part = row.part ?? 'body';
  const title = shownTitle(row);
  if (row.folded) element.append(foldBar(title || name, isOpened, toggle));
  if (row.folded && !isOpened) return element;

  const content = isTabbed(page, row) ? renderRowTabs(page, row) : renderGrid(page, row);
  // A row that was collapsed and then opened stays, even if it has no content, so that it can be closed again.
  if (!content) return row.folded ? element : undefined;
  if (title && !row.folded) element.append(buildElement('h2', { class: 'dash-row-title' }, title));
  element.append(content);
  markFilling(element);
  return element;
}
