import { onTestFinished } from 'vitest';
import { buildElement } from '#foundation/ui/element.ts';
import { renderDashboard } from '#pages/engine/page.ts';
import type { Block, Dashboard, DashboardRow } from '#plan/document/layout-types.ts';
import type { ViewHost } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { showInParts } from './drawn-screen.ts';
import { makeStore } from './stores.ts';

/** A block; its id is its kind unless it says otherwise. */
export function makeBlock(kind: string, fields: Partial<Block> = {}): Block {
  return { id: kind, kind, title: '', config: {}, ...fields };
}

/** A row with a column for each list of blocks. */
export function makeRow(columns: readonly Block[][], fields: Partial<DashboardRow> = {}): DashboardRow {
  const id = columns.flat()[0]?.id ?? 'empty';
  return {
    id: `row-${id}`,
    height: 0,
    columns: columns.map((blocks, index) => ({ id: `${id}-${index}`, span: 1, blocks })),
    ...fields,
  };
}

/** One of the person's own views, with these rows. */
export function makeLayout(rows: DashboardRow[], fields: Partial<Dashboard> = {}): Dashboard {
  return { id: 'view', name: 'My view', order: 0, rows, ...fields };
}

/** A page of blocks on the screen, which is redrawn when something changes. */
export interface OpenPage {
  store: PlanStore;
  /** The page as it was last drawn. */
  readonly page: HTMLElement;
  /** Draws everything again, whether or not anything has changed. */
  drawAnew(): void;
}

/** Opens the page of a layout, which is stored in the plan unless its id says that it is built in. */
export function openPage(
  layout: Dashboard,
  records: Parameters<typeof makeStore>[0] = {},
  route: ViewHost['page'] = { view: 'views', query: layout.id },
): OpenPage {
  const isStored = !layout.id.startsWith('builtin-');
  const store = makeStore(isStored ? { dashboards: [layout], ...records } : records);
  const frame = document.createElement('main');
  document.body.append(frame);
  onTestFinished(() => frame.remove());
  const host: ViewHost = {
    page: route,
    go() {},
    embeddable: () => [],
    render: (view) => buildElement('p', null, `The page ${view}`),
  };
  const open = { store, page: frame, drawAnew() {} };
  open.drawAnew = showInParts(frame, () => {
    open.page = renderDashboard(store, store.data.dashboards[0] ?? layout, host);
    return open.page;
  });
  return open;
}
