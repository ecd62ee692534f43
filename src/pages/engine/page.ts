import './page.css';
import '#pages/all-blocks.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { drawPreview, isArrangingLayout, pageTools } from '#pages/page-state.ts';
import type { Dashboard, RowPart } from '#plan/document/layout-types.ts';
import { boardHeader } from '#plan/lists/board-identity.ts';
import { isItemLayoutKey, layoutKeyKind, ownViewKey } from '#plan/pages/layout-keys.ts';
import { layoutRowNames, layoutWidth, shownTitle } from '#plan/pages/layout-model.ts';
import { pageLabel } from '#plan/pages/page-labels.ts';
import type { ViewHost } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { drawBlockBody, openSettingsOf } from './block-frame.ts';
import type { DrawnPage } from './drawn-page.ts';
import { isRowShown, markFilling, renderLayoutRow } from './row.ts';
import { setRowsAsTabs, showsRowsAsTabs } from './rows-as-tabs.ts';

/** Groups the rows by the part of the page. A part with a title or a card gets a box around its rows. */
function inParts(
  { parts }: Dashboard,
  rows: readonly { part: RowPart; element: HTMLElement }[],
): HTMLElement[] {
  const boxes: HTMLElement[] = [];
  let open: { part: RowPart; box: HTMLElement } | undefined;
  for (const { part, element } of rows) {
    const frame = parts?.[part];
    const title = frame && shownTitle(frame);
    if (!title && !frame?.card) {
      open = undefined;
      boxes.push(element);
      continue;
    }
    if (open?.part !== part) {
      const box = makeDiv(
        frame?.card ? 'dash-part is-card' : 'dash-part',
        title && buildElement('h2', { class: 'dash-part-title' }, title),
      );
      box.dataset.part = part;
      open = { part, box };
      boxes.push(box);
    }
    open.box.append(element);
    markFilling(open.box);
  }
  return boxes;
}

/** The name of a page, shown above the preview. */
function pageName(store: PlanStore, { target = ownViewKey, name }: Dashboard): string {
  if (target === ownViewKey) return name || 'Page';
  const kind = layoutKeyKind(target);
  return (
    boardHeader(store.data, kind, target.slice(kind.length + 1))?.name ??
    store.viewName(target, pageLabel(target))
  );
}

/** A preview of the page on a phone. */
function renderPhonePreview({ store, layout, host }: DrawnPage): HTMLElement {
  const page = drawPreview(() => renderDashboard(store, layout, host), 'phone');
  for (const block of page.querySelectorAll<HTMLElement>('.dash-block')) block.inert = true;
  return makeDiv(
    'dash-phone',
    makeDiv('dash-phone-bar', pageName(store, layout)),
    // The blocks are inert, but the region can still be scrolled by keys.
    buildElement(
      'div',
      { class: 'dash-phone-page', role: 'region', 'aria-label': 'The page on a phone', tabIndex: 0 },
      page,
    ),
  );
}

/** The editor that replaces the page while it is being arranged. */
function renderArrangedPage(page: DrawnPage): HTMLElement {
  const { store, layout, host } = page;
  return pageTools.renderArrangeEditor(store, layout, {
    top: pageTools.renderArrangeTopControls(store, layout),
    addButton: (onPick) => pageTools.renderPaletteButton(store, layout, host, onPick),
    drawBlock: (block) => drawBlockBody(page, block),
    openSettings: (blockId) => openSettingsOf(page, blockId),
    openRow: (rowId, columnId) => pageTools.openRowSettings(store, layout.id, rowId, columnId),
    drawPhone: () => renderPhonePreview(page),
    rowsAsTabs: showsRowsAsTabs(store.data.settings, layout),
    setRowsAsTabs: (on) => setRowsAsTabs(store, layout, on),
  });
}

/** Draws a page of blocks from its layout, or the editor while the page is being arranged. */
export function renderDashboard(store: PlanStore, layout: Dashboard, host?: ViewHost): HTMLElement {
  const page: DrawnPage = { store, layout, host };
  if (isArrangingLayout(layout)) return renderArrangedPage(page);
  const names = layoutRowNames(layout, isItemLayoutKey(layout.target ?? ''));
  const rows = layout.rows.flatMap((row, index) => {
    const name = names[index];
    const element = name && isRowShown(row) && renderLayoutRow(page, row, name);
    return element ? { part: row.part ?? 'body', element } : [];
  });
  const stack = makeDiv('dash', inParts(layout, rows));
  stack.dataset.width = layoutWidth(layout);
  stack.dataset.height = layout.height ?? 'page';
  stack.classList.toggle('has-cards', stack.querySelector('.dash-block.is-card') !== null);
  return stack;
}
