import { onTestFinished } from 'vitest';
import { renderPageHeaderBar } from '#boards/header/page-header.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { closeSideWindow } from '#foundation/ui/side-window.ts';
import { layoutKeyFor } from '#plan/pages/layout-keys.ts';
import { leavePage } from '#shell/cells.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { showInParts } from './drawn-screen.ts';

/** The bar above a page, as the shell keeps it up to date. */
export interface OpenBar {
  /** Where the person is, as "<page>?<query>". */
  at: string;
  drawAnew(): void;
}

/** Shows the bar of a page alone on the screen; going elsewhere shows the one there. */
export function openBar(store: PlanStore, page: string, query = ''): OpenBar {
  closeSideWindow();
  const main = document.createElement('main');
  document.body.replaceChildren(main);
  let route = { page, query };
  const bar: OpenBar = {
    get at() {
      return `${route.page}?${route.query}`;
    },
    drawAnew() {},
  };
  onTestFinished(() => {
    leavePage(route, { page: 'start', query: '' });
    document.body.replaceChildren();
  });
  bar.drawAnew = showInParts(main, () =>
    makeDiv(
      '',
      renderPageHeaderBar({
        store,
        target: layoutKeyFor(route.page, route.query),
        defaultLabel: `Usual ${route.page}`,
        page: { view: route.page, query: route.query },
        go(page, query = '') {
          const to = { page, query };
          leavePage(route, to);
          route = to;
          bar.drawAnew();
        },
      }),
    ),
  );
  return bar;
}
