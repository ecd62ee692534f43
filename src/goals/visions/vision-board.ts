import './vision-board.css';
import { buildElement, makeButton, makeDiv } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { part } from '#foundation/ui/parts.ts';
import { isSideWindowOpen } from '#foundation/ui/side-window.ts';
import type { PageContext } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { boardSettingsKey, openVisionBoardSettings } from './board-settings.ts';
import { renderOwnColumns } from './own-columns.ts';
import { renderPillarView } from './pillar-view.ts';

function settingsButton(store: PlanStore): HTMLElement {
  const isOpen = isSideWindowOpen(boardSettingsKey);
  const gear = makeButton(
    isOpen ? 'icon-btn on' : 'icon-btn',
    () => {
      openVisionBoardSettings(store);
    },
    buildIcon(iconPaths.gear, 16),
  );
  gear.title = 'Vision board Settings';
  gear.ariaLabel = gear.title;
  gear.ariaPressed = String(isOpen);
  return gear;
}

/** The Vision board: pictures of what the person wants, and their goals. */
export function renderVisionBoard({ store, go }: PageContext): HTMLElement {
  return makeDiv(
    'view vb-view',
    makeDiv('vb-top', buildElement('h1', { class: 'page-title' }, 'Vision board'), settingsButton(store)),
    part('board', () =>
      store.data.settings.visionBoard?.view === 'custom'
        ? renderOwnColumns(store)
        : renderPillarView(store, { go }),
    ),
  );
}
