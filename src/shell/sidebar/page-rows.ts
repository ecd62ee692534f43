import { computed } from '#foundation/signals.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { part } from '#foundation/ui/parts.ts';
import { navChildrenOf } from '#plan/navigation/nav-children.ts';
import { viewNavKey } from '#plan/navigation/nav-order.ts';
import { allTasksBadgeCount } from '#plan/navigation/task-badge.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { cells } from '#shell/shell-state.ts';
import { pageTable } from '#shell/tables/pages.ts';
import { movableRow } from './movable-row.ts';
import { navRow } from './nav-row.ts';
import { noteOpened, unfold } from './unfolding.ts';

const navChildrenMax = 12;

// The page of a single record is listed below the page for its kind.
const pageOfRecord: Readonly<Partial<Record<string, string>>> = { goal: 'goals', project: 'projects' };

/** The button that shows or hides the records below the row of a page. */
function renderNavTwisty({ store }: ShellCore, page: string): HTMLButtonElement | undefined {
  const count = navChildrenOf(store.data, page).length;
  if (count === 0) return undefined;
  const isOpen = cells.openNav.has(page);
  const twisty = makeButton(
    isOpen ? 'nav-twisty on' : 'nav-twisty',
    () => {
      if (!cells.openNav.delete(page)) {
        cells.openNav.add(page);
        noteOpened(page);
      }
    },
    isOpen ? '▾' : '▸',
  );
  twisty.title = isOpen ? 'Collapse' : `Show the ${count} under here`;
  twisty.ariaLabel = twisty.title;
  twisty.ariaExpanded = String(isOpen);
  return twisty;
}

/** The records below the row of a page, while they are shown. */
function renderNavChildren(shell: ShellCore, page: string): HTMLElement | undefined {
  const children = navChildrenOf(shell.store.data, page);
  if (children.length === 0 || !cells.openNav.has(page)) return undefined;
  const rest = children.length - navChildrenMax;
  return unfold(
    makeDiv(
      'nav-kids',
      children.slice(0, navChildrenMax).map(({ id, label, route }) =>
        navRow({
          className: 'nav-kid',
          label,
          title: label,
          on: computed(() => shell.current === route && shell.query === id),
          onClick: () => shell.go(route, id),
        }),
      ),
      rest > 0 && navRow({ className: 'nav-kid', label: `and ${rest} more…`, onClick: () => shell.go(page) }),
    ),
    page,
  );
}

/** The row of a page, with its records while they are shown. */
export function pageRow(shell: ShellCore, page: string, name?: string): HTMLElement {
  return part(`page ${page}`, () => drawPageRow(shell, page, name));
}

function drawPageRow(shell: ShellCore, page: string, name?: string): HTMLElement {
  const entry = pageTable.find(({ id }) => id === page);
  const row = makeDiv(
    'nav-row nav-drag',
    navRow({
      mark: entry && buildIcon(iconPaths[entry.icon], 16),
      label: name ?? shell.store.viewName(page, entry?.label ?? page),
      count: page === 'tasks' ? computed(() => allTasksBadgeCount(shell.store.data)) : undefined,
      on: computed(() => shell.current === page || pageOfRecord[shell.current] === page),
      onClick: () => shell.go(page),
    }),
    // Under another name, the row has no records below it.
    name === undefined && renderNavTwisty(shell, page),
  );
  row.dataset.navView = page;
  const key = viewNavKey(page);
  row.dataset.navKey = key;
  movableRow(row, key, 'nav');
  const children = name === undefined && renderNavChildren(shell, page);
  return children ? makeDiv('nav-group', row, children) : row;
}
