import { onTestFinished } from 'vitest';
import { keepFocus } from '#foundation/ui/focus.ts';
import { Screen } from '#foundation/ui/parts.ts';
import { followChanges } from '#foundation/ui/redraw.ts';
import { parseRoute } from '#shell/hooks.ts';
import { type PageContext, pageBuilder } from '#shell/page-builders.ts';
import { leavePage } from '#shell/shell-state.ts';
import { pageTable } from '#shell/tables/pages.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A page that a room draws, with nothing else on the screen. */
export interface RoomPage {
  /** The page that the person is on, as "<page>?<query>". */
  readonly at: string;
  go(page: string, query?: string): void;
  drawAnew(): void;
}

/** Shows a registered page as the shell does: it is redrawn after changes, and its links lead to other pages. */
export function openRoomPage(store: PlanStore, page: string, query = ''): RoomPage {
  let route = { page: 'start', query: '' };
  const shown: RoomPage = {
    get at() {
      return `${route.page}?${route.query}`;
    },
    go(asked, query = '') {
      const to = query ? { page: asked, query } : parseRoute(asked);
      leavePage(route, to);
      route = to;
      shown.drawAnew();
    },
    drawAnew() {
      follower.begin();
      keepFocus(document.body, () => place.replaceChildren(screen.draw(draw)));
    },
  };
  // Windows and toasts are outside this element, so they stay when the page is redrawn.
  const place = document.createElement('main');
  place.style.container = 'page / inline-size';
  const draw = () => {
    const context: PageContext = {
      store,
      ...route,
      go: shown.go,
      goRaw: shown.go,
      toast() {},
      setQuery(asked) {
        route.query = asked;
      },
      google: false,
      host: {
        render: () => undefined,
        embeddable: () => [],
        go: shown.go,
        page: { view: route.page, query: route.query },
      },
      sync: undefined,
      googleSync: undefined,
      settingsPages: () => pageTable.map(({ id, label }) => ({ id, label, blurb: '', required: false })),
    };
    return pageBuilder(route.page)?.(context) ?? document.createElement('i');
  };
  const screen = new Screen(place);
  const follower = followChanges(place, () => void (screen.refresh() || shown.drawAnew()));
  onTestFinished(() => {
    shown.go('start');
    follower.end();
    document.body.replaceChildren();
  });
  document.body.replaceChildren(place);
  shown.go(page, query);
  return shown;
}
