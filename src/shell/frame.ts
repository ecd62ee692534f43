import { computed } from '#foundation/signals.ts';
import { part } from '#foundation/ui/parts.ts';
import { isPhoneWidth } from '#foundation/ui/screen-mode.ts';
import { renderPhoneBar } from './phone/phone-bar.ts';
import { renderRail } from './rail/rail.ts';
import type { ShellCore } from './shell-core.ts';
import { renderSidebar } from './sidebar/sidebar.ts';
import { soloPages } from './tables/pages.ts';

/** Draws the frame around the page: the rail and the sidebar, or the bars of a phone. */
export function renderFrame(shell: ShellCore): void {
  part('rail', () => {
    renderRail(shell);
    return shell.railEl;
  });
  part('sidebar', () => {
    if (isPhoneWidth()) {
      renderPhoneBar(shell);
    } else if (!computed(() => soloPages.has(shell.current))) renderSidebar(shell);
    return shell.sidebar;
  });
}
