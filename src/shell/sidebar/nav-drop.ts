import { bindSortableDrop } from '#foundation/ui/drop-targets.ts';
import { moveNavKey } from '#plan/navigation/nav-order.ts';
import type { ShellCore } from '#shell/shell-core.ts';

/**
 * Makes the rows of pages or links in a section movable. The stored order includes all rows of the mode, so the new
 * position is that of the row below the gap.
 */
export function bindNavDrop(shell: ShellCore, section: HTMLElement): void {
  const keysOnScreen = () =>
    [...section.querySelectorAll<HTMLElement>('.nav-drag')].map((row) => row.dataset.navKey);
  bindSortableDrop(section, '.nav-drag', {
    kind: 'nav',
    accepts: ({ id }) => keysOnScreen().includes(id),
    drop: ({ id }, index) => {
      const shown = keysOnScreen();
      const entries = shell.navEntries(shell.mode);
      const placeOf = (wanted: string | undefined) => entries.findIndex(({ key }) => key === wanted);
      const position = index < shown.length ? placeOf(shown[index]) : placeOf(shown.at(-1)) + 1;
      const { store } = shell;
      store.batch('Moved it in the sidebar', () => store.setNavOrder(moveNavKey(entries, id, position)));
    },
  });
}
