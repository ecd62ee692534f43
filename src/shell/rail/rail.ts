import './rail.css';
import { makeDiv, setChildren } from '#foundation/ui/element.ts';
import { buildIcon } from '#foundation/ui/icons.ts';
import { part } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { buildPhoneTabBar } from '#shell/phone/tab-bar.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { setSidebarCollapsed, sidebarCollapsed } from '#shell/sidebar/sidebar-collapsed.ts';
import { isModeTab, resolveTabOrder } from '#shell/tables/tabs.ts';
import { buildAccountButton } from './account-button.ts';
import { buildEnvironmentSwitch } from './environment-switch.ts';
import { isModeShown, railButton, railModeButton, railToolButton } from './rail-buttons.ts';

const modeIconSize = 19;

// The icon shows a panel, with an arrow in the direction in which the sidebar will move.
const panel =
  'M6.5 4.5h11A2.5 2.5 0 0 1 20 7v10a2.5 2.5 0 0 1-2.5 2.5h-11A2.5 2.5 0 0 1 4 17V7a2.5 2.5 0 0 1 2.5-2.5zM9 4.5v15';
const panelIcons = { show: `${panel}M13 9l3 3-3 3`, hide: `${panel}M16 9l-3 3 3 3` };

/** The button that hides or shows the sidebar. */
function sidebarToggle(): HTMLButtonElement {
  const isHidden = sidebarCollapsed();
  const button = railButton(
    {
      icon: buildIcon(isHidden ? panelIcons.show : panelIcons.hide, 18),
      label: isHidden ? 'Show' : 'Hide',
      title: isHidden ? 'Show the sidebar' : 'Hide the sidebar',
      className: 'rail-side',
      onClick: () => setSidebarCollapsed(!isHidden),
    },
    18,
  );
  button.ariaPressed = String(isHidden);
  return button;
}

function buildRail(shell: ShellCore): HTMLElement {
  const tabs = resolveTabOrder(shell.store.data.settings, 'desktop')
    .filter(({ hidden }) => !hidden)
    .map(({ id }) => id);
  const modes = tabs.filter(isModeTab).filter((id) => isModeShown(shell, id));
  // Global Settings are in the account menu.
  const tools = tabs.filter((id) => !isModeTab(id) && id !== 'settings');
  return makeDiv(
    'rail',
    buildAccountButton(shell),
    makeDiv(
      'rail-modes',
      modes.map((id) => railModeButton(shell, id, modeIconSize)),
    ),
    part('toggle', sidebarToggle),
    makeDiv(
      'rail-foot',
      tools.map((id) => railToolButton(shell, id)),
      buildEnvironmentSwitch(shell),
    ),
  );
}

/** Draws the rail, a narrow bar with the modes and tools. On a phone, this is the tab bar. */
export function renderRail(shell: ShellCore): void {
  const isPhone = isPhoneWidth();
  setChildren(shell.railEl, isPhone ? buildPhoneTabBar(shell) : buildRail(shell));
  // The + button is then in the tab bar instead of the corner.
  const isInBar = isPhone && shell.store.data.settings.addButton !== 'corner';
  document.documentElement.classList.toggle('is-add-center', isInBar);
}
