/*
 * Shows one skyline block as a whole page, using a block that is built from the stored settings
 * whenever it is needed. The settings window edits the same block and writes its changes back to
 * the person's settings, so page and window share no state except the store.
 */
import './blocks-page.css';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { openSideWindow } from '#foundation/ui/side-window.ts';
import type { Block } from '#plan/document/layout-types.ts';
import type { PageContext } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { playBlockSettings } from './play-settings.ts';
import { renderSkylineBlock } from './site/skyline-block.ts';

const pageId = 'page:blocks';

/** The block that the page shows. It is not part of a layout, and its settings are stored in the person's own. */
function blockOfPage(store: PlanStore): Block {
  // The stored settings come last, so they win over these defaults. While nothing is stored,
  // spreading `undefined` adds nothing.
  const config = { theme: 'auto', by: 'board', period: 'week', ...store.data.settings.blocksPage };
  return { id: pageId, kind: 'skyline', title: '', config };
}

function openSettings(store: PlanStore): void {
  openSideWindow({
    key: 'blocks-page',
    draw: () => ({
      kind: 'Page',
      name: 'Blocks',
      panes: [
        {
          id: 'blocks',
          label: 'Building blocks',
          body: playBlockSettings(store.data, blockOfPage(store), (patch) => {
            // Merges into what is stored at the moment of the change, so earlier patches survive
            // and the defaults above are not saved. The merge is shallow: a patch with `groups`
            // replaces all the groups.
            store.updateSettings({ blocksPage: { ...store.data.settings.blocksPage, ...patch } });
          }),
        },
      ],
    }),
  });
}

/** The page that shows the building site at full size. */
export function renderBlocksPage({ store }: PageContext): HTMLElement {
  const gear = makeButton('icon-btn blocks-gear', () => openSettings(store), buildIcon(iconPaths.gear, 16));
  gear.title = gear.ariaLabel = 'Blocks Settings';
  return makeDiv(
    'view blocks-view',
    makeDiv('blocks-head', buildElement('h1', { class: 'page-title' }, 'Blocks'), gear),
    renderSkylineBlock(store, blockOfPage(store), { stateKey: pageId, popped: true }),
  );
}
