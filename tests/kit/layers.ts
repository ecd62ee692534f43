import { onTestFinished } from 'vitest';
import { followChanges } from '#foundation/ui/redraw.ts';
import { drawLayers } from '#shell/layers.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { leavePage } from '#shell/shell-state.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The layers over a page. They are drawn after each change, and closed by going to another page. */
export interface ShownLayers extends Pick<ShellCore, 'store' | 'current' | 'go'> {
  /** Where the person has gone, as "<page>?<query>". */
  readonly at: string;
}

/** Draws the registered layers of the page over an empty one. */
export function showLayers(store: PlanStore): ShownLayers {
  let at = { page: 'today', query: '' };
  const draw = () => drawLayers(shown as unknown as ShellCore);
  const shown: ShownLayers = {
    store,
    current: 'today',
    go(page, query = '') {
      leavePage(at, { page, query });
      at = { page, query };
      draw();
    },
    get at() {
      return `${at.page}?${at.query}`;
    },
  };
  const follower = followChanges(document.body, draw);
  onTestFinished(() => {
    follower.end();
    shown.go('start');
    document.body.replaceChildren();
  });
  draw();
  return shown;
}
