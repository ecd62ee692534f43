import { onTestFinished } from 'vitest';
import { renderPageHeaderBar } from '#boards/header/page-header.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { closeSideWindow } from '#foundation/ui/side-window.ts';
import { layoutKeyFor } from '#plan/pages/layout-keys.ts';
import { leavePage } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { showInParts } from './drawn-screen.ts';

/** The bar above a page, kept up to date as by the shell. */
export interface OpenBar {
  /** The page that the person is on, as "<page>?<query>". */
  at: string;
  drawAnew(): void;
}

/** Shows only the bar of a page. Going to another page shows the bar of that page. */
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
