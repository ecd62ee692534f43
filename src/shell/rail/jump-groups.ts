/*
 * Gathers the entries that are listed when the Do or Orvane button of the rail is held. All but
 * the links pass through one helper, which ties a label and a mark to a page and query of the
 * shell, and so also knows whether that place is open. For Do, the visible sidebar sections choose
 * the groups and their order, while Orvane has two fixed groups. The entries describe the plan at
 * the time of the call, so callers ask again for each opening.
 */
import type { Child } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { containerInSpace } from '#plan/lists/spaces.ts';
import { sidebarPillars } from '#plan/navigation/nav-children.ts';
import { dashboardsFor, ownViewKey } from '#plan/pages/layout-keys.ts';
import { openShortcut } from '#shell/find/open-shortcut.ts';
import { incomingShares } from '#shell/shared-rows.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { boardMark, pillarMark, viewMark } from '#shell/sidebar/marks.ts';
import { shortcutIconPath } from '#shell/tables/icons.ts';
import type { ModeId } from '#shell/tables/modes.ts';
import { visibleSidebarSections } from '#shell/tables/sections.ts';
import type { JumpGroup } from './jump-list.ts';

type JumpItems = JumpGroup['items'];

const markSize = 16;

function routeItem(
  shell: ShellCore,
  label: string,
  mark: Child,
  page: string,
  query = '',
): JumpItems[number] {
  // Without a query, the entry is marked whatever the page's query is. With one, both must match:
  // the entry for l-garden is marked on the page 'list' only while the query is l-garden.
  const on = shell.current === page && (!query || shell.query === query);
  return { label, mark, on, go: () => shell.go(page, query) };
}

function pageItems(shell: ShellCore, mode: ModeId): JumpItems {
  return shell
    .pagesOfMode(mode)
    .map(({ id, label, icon }) =>
      routeItem(shell, shell.store.viewName(id, label), buildIcon(iconPaths[icon], markSize), id),
    );
}

/** The pages and records of Do mode, in the order of the sidebar. */
export function jumpGroups(shell: ShellCore): JumpGroup[] {
  const { store } = shell;
  const plan = store.data;
  // The keys are sidebar sections. The values are functions, so the entries of a hidden section
  // are not worked out.
  const groups: Readonly<Record<string, () => JumpGroup>> = {
    // Dashboards share the page 'views' and differ only in the query, which is their id.
    views: () => ({
      label: 'Views',
      items: [
        ...pageItems(shell, 'do'),
        ...dashboardsFor(plan, ownViewKey).map(({ id, name }) =>
          routeItem(shell, name, viewMark(markSize), 'views', id),
        ),
      ],
    }),
    lists: () => ({
      label: 'Lists',
      items: store
        .boards()
        .filter(({ id }) => containerInSpace(plan, id))
        .map((board) =>
          routeItem(shell, board.name, boardMark(plan, board, markSize), board.route, board.id),
        ),
    }),
    shared: () => ({
      label: 'Shared',
      items: incomingShares(store).map(({ id, name }) =>
        routeItem(shell, name || 'Untitled', buildIcon(iconPaths.people, markSize), 'shared', id),
      ),
    }),
    // A shortcut is opened by its own function instead of a page and query, so it is never marked
    // as current.
    links: () => ({
      label: 'Links',
      items: store.data.shortcuts.map((link) => ({
        label: store.shortcutTarget(link).name,
        mark: buildIcon(shortcutIconPath(link), markSize),
        on: false,
        go: () => openShortcut(shell, link),
      })),
    }),
  };
  // A section without a group here gives an empty array, which flatMap drops. Groups without
  // entries are dropped too.
  return visibleSidebarSections(plan.settings)
    .flatMap((section) => groups[section]?.() ?? [])
    .filter(({ items }) => items.length > 0);
}

/** The pages and records of Orvane mode. */
export function orvaneJumpGroups(shell: ShellCore): JumpGroup[] {
  const plan = shell.store.data;
  // A group can be empty here, such as Pillars in a plan without any. The list leaves it out when
  // it opens.
  return [
    { label: 'Orvane', items: pageItems(shell, 'orvane') },
    {
      label: 'Pillars',
      items: sidebarPillars(plan).map((pillar) =>
        routeItem(shell, pillar.name, pillarMark(plan, pillar, markSize), 'pillar', pillar.id),
      ),
    },
  ];
}
