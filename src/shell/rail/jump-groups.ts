import { pillarColor } from '#foundation/hues.ts';
import { containerInSpace, sharedInSpace } from '#foundation/spaces.ts';
import { dashboardsFor, ownViewKey } from '#pages/model/layout-keys.ts';
import { boardColor } from '#tasks/model/item-colours.ts';
import { framePieces } from '../frame-pieces.ts';
import { linkTarget } from '../link-name.ts';
import { sidebarPillars } from '../model/nav-children.ts';
import { openShortcut } from '../open-shortcut.ts';
import type { ShellCore } from '../shell-core.ts';
import type { ModeId } from '../tables/modes.ts';
import { visibleSidebarSections } from '../tables/sections.ts';
import type { JumpGroup } from './jump-list.ts';

type JumpItems = JumpGroup['items'];

function routeItem(
  shell: ShellCore,
  label: string,
  page: string,
  query = '',
  mark: Pick<JumpItems[number], 'glyph' | 'color'> = {},
): JumpItems[number] {
  const on = shell.current === page && (!query || shell.query === query);
  return { label, ...mark, on, go: () => shell.go(page, query) };
}

function pageItems(shell: ShellCore, mode: ModeId): JumpItems {
  return shell
    .pagesOfMode(mode)
    .map(({ id, label }) => routeItem(shell, shell.store.viewName(id, label), id));
}

/** The places of Do mode, in the order of the sidebar's sections. */
export function jumpGroups(shell: ShellCore): JumpGroup[] {
  const { store } = shell;
  const plan = store.data;
  const groups: Readonly<Record<string, () => JumpGroup>> = {
    views: () => ({
      label: 'Views',
      items: [
        ...pageItems(shell, 'do'),
        ...dashboardsFor(plan, ownViewKey).map(({ id, name }) => routeItem(shell, name, 'views', id)),
      ],
    }),
    lists: () => ({
      label: 'Lists',
      items: store
        .boards()
        .filter(({ id }) => containerInSpace(plan, id))
        .map((board) => {
          const { glyph } = board;
          return routeItem(shell, board.name, board.route, board.id, {
            glyph,
            color: boardColor(plan, board),
          });
        }),
    }),
    shared: () => ({
      label: 'Shared',
      items: sharedInSpace(plan, framePieces.sharing?.(store)?.incoming() ?? [])
        .filter((share) => share.board_kind !== 'notebook')
        .map(({ id, name }) => routeItem(shell, name || 'Untitled', 'shared', id)),
    }),
    links: () => ({
      label: 'Links',
      items: store.shortcuts.map((link) => ({
        label: linkTarget(store, link).name,
        on: false,
        go: () => openShortcut(shell, link),
      })),
    }),
  };
  return visibleSidebarSections(plan.settings)
    .flatMap((section) => groups[section]?.() ?? [])
    .filter(({ items }) => items.length > 0);
}

/** The places of Orvane mode. */
export function orvaneJumpGroups(shell: ShellCore): JumpGroup[] {
  const plan = shell.store.data;
  return [
    { label: 'Orvane', items: pageItems(shell, 'orvane') },
    {
      label: 'Pillars',
      items: sidebarPillars(plan).map((pillar) =>
        routeItem(shell, pillar.name, 'pillar', pillar.id, {
          glyph: pillar.glyph,
          color: pillarColor(plan, pillar),
        }),
      ),
    },
  ];
}
