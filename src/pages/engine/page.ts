import './page.css';
import '#pages/all-blocks.ts';
import { buildElement, makeDiv } from '#foundation/ui/element.ts';
import { isItemLayoutKey } from '#pages/model/layout-keys.ts';
import { layoutRowNames, layoutWidth, shownTitle } from '#pages/model/layout-model.ts';
import { registerPagePieces, type ViewHost } from '#shell/page-builders.ts';
import type { Dashboard, RowPart } from '#store/model/layout-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { DrawnPage } from './drawn-page.ts';
import { isRowShown, renderLayoutRow } from './row.ts';

/** Puts the rows of each part of the page that has a title or a card of its own into a box. */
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
  }
  return boxes;
}

/** A page of blocks drawn from its layout. */
export function renderDashboard(
  store: PlanStore,
  layout: Dashboard,
  rerender: () => void,
  host?: ViewHost,
): HTMLElement {
  const page: DrawnPage = { store, layout, rerender, host };
  const names = layoutRowNames(layout, isItemLayoutKey(layout.target ?? ''));
  const rows = layout.rows.flatMap((row, index) => {
    const name = names[index];
    const element = name && isRowShown(row) && renderLayoutRow(page, row, name);
    return element ? { part: row.part ?? 'body', element } : [];
  });
  const stack = makeDiv('dash', inParts(layout, rows));
  stack.dataset.width = layoutWidth(layout);
  stack.dataset.height = layout.height ?? 'page';
  return stack;
}

registerPagePieces({ renderDashboard });
