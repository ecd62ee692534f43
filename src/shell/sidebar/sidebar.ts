import './sidebar.css';
import { computed } from '#foundation/signals.ts';
import { type Child, makeButton, makeDiv, setChildren } from '#foundation/ui/element.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { part } from '#foundation/ui/parts.ts';
import type { NavEntry } from '#plan/navigation/nav-order.ts';
import { openFindPalette } from '#shell/find/find-palette.ts';
import { framePieces } from '#shell/frame-pieces.ts';
import { brandBlock } from '#shell/gates/brand-marks.ts';
import { openNewItem } from '#shell/new-items.ts';
import { currentPlannerTab, plannerTabEntries, plannerTabIcon } from '#shell/planner-tab.ts';
import { saveWarning } from '#shell/save-warning.ts';
import { sharedAppearing, sharedRows } from '#shell/shared-rows.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { cells } from '#shell/shell-state.ts';
import { spaceChip } from '#shell/space-chip.ts';
import {
  type PlanGroup,
  planGroupOfPage,
  planGroups,
  type SidebarSectionId,
  shownSettingsSections,
  sidebarSectionLabels,
  visibleSidebarSections,
} from '#shell/tables/sections.ts';
import { addLinkPanelIfOpen, isAddingLink, linkablePages, openAddLinkPanel } from './add-link-panel.ts';
import { renderCheckInsSidebar } from './check-ins.ts';
import { renderLinkRow } from './link-rows.ts';
import { listsHeadingButtons, renderSidebarLists } from './lists.ts';
import { bindNavDrop } from './nav-drop.ts';
import { navRow } from './nav-row.ts';
import { renderNotebooks } from './notebooks.ts';
import { pageRow } from './page-rows.ts';
import { renderSidebarPillars } from './pillars-block.ts';
import { foldableSection, headingButton, sideHeading } from './section.ts';
import { renderOwnViews, viewsHeadingButtons } from './views.ts';

function createButton(shell: ShellCore): HTMLButtonElement {
  const button = makeButton('capture-btn', () => openNewItem(shell), buildIcon(iconPaths.plus, 16), 'Create');
  button.title = 'Add a task, an event or a note — T';
  return button;
}

function findButton(shell: ShellCore): HTMLButtonElement {
  const button = makeButton('nav-search', () => openFindPalette(shell), buildIcon(iconPaths.search, 16));
  button.ariaLabel = 'Find anything in Orvane';
  button.title = 'Find anything in Orvane — S';
  return button;
}

function syncFoot({ sync, google }: ShellCore): HTMLElement | undefined {
  const foot = sync && part('sync', () => framePieces.renderSyncFoot?.(sync, google));
  return foot && makeDiv('side-foot', foot);
}

/** The sidebar for Help or Global Settings, with their articles or sections. */
function directory(shell: ShellCore, title: string, rows: Child): Child {
  return [brandBlock(), saveWarning(shell), sideHeading(title), rows, syncFoot(shell)];
}

function helpRows({ query, go }: ShellCore): Child {
  return framePieces.helpNavItems?.map(({ id, label }) =>
    navRow({ label, on: query === id, onClick: () => go('start', id) }),
  );
}

function settingsRows({ store, query, go }: ShellCore): Child {
  const current = query || 'appearance';
  return shownSettingsSections(store.data).map(({ id, label, blurb, group }, index, all) => [
    index > 0 && all[index - 1]?.group !== group && makeDiv('side-line'),
    navRow({ label, title: blurb, on: id === current, onClick: () => go('settings', id) }),
  ]);
}

/** The sidebar of a mode: the part at the top that all modes have, and the given content. */
function modeSidebar(shell: ShellCore, ...content: Child[]): Child {
  return [
    brandBlock(),
    saveWarning(shell),
    spaceChip(shell),
    makeDiv('side-top', createButton(shell), findButton(shell)),
    content,
  ];
}

function calendarSidebar(shell: ShellCore): Child {
  const { store, go } = shell;
  const sync = () => void framePieces.syncCalendars(store);
  return framePieces.renderCalendarSidebar({ store, go, sync, month: true });
}

function plannerRows({ current, go }: ShellCore): HTMLElement[] {
  return plannerTabEntries.map((entry) => {
    const row = navRow({
      mark: plannerTabIcon(entry),
      label: entry.label,
      on: current === 'planner' && currentPlannerTab() === entry.tab,
      onClick: () => go('planner', entry.tab),
    });
    row.dataset.navView = 'planner';
    return row;
  });
}

function planningRows(shell: ShellCore, page: string): Child {
  if (page === 'planner') return plannerRows(shell);
  if (page === 'pillars') return [pageRow(shell, page, 'All pillars'), renderSidebarPillars(shell)];
  return pageRow(shell, page);
}

/** A group of planning pages. Undefined if none of its pages is shown. */
function renderOrvaneSection(
  shell: ShellCore,
  entries: readonly NavEntry[],
  { id, label }: PlanGroup,
): HTMLElement | undefined {
  const pages = entries.flatMap((entry) =>
    entry.kind === 'view' && planGroupOfPage(entry.viewId) === id ? [entry.viewId] : [],
  );
  if (pages.length === 0) return undefined;
  const section = foldableSection(shell, {
    id,
    title: label,
    buttons:
      id === 'orv-pillars' && headingButton('New pillar', 'A new pillar', () => openNewItem(shell, 'pillar')),
    rows: () => pages.map((page) => planningRows(shell, page)),
  });
  bindNavDrop(shell, section);
  return section;
}

type SectionBuilder = (shell: ShellCore, entries: readonly NavEntry[]) => HTMLElement | undefined;

const doSections: Readonly<Partial<Record<SidebarSectionId, SectionBuilder>>> = {
  views(shell, entries) {
    const section = foldableSection(shell, {
      id: 'views',
      title: sidebarSectionLabels.views,
      buttons: viewsHeadingButtons(shell),
      isWaiting: cells.renamingViewFolderId !== undefined,
      rows: () => [
        entries.map((entry) => entry.kind === 'view' && pageRow(shell, entry.viewId)),
        renderOwnViews(shell),
        sharedAppearing(shell, 'views'),
      ],
    });
    bindNavDrop(shell, section);
    return section;
  },
  lists(shell) {
    return foldableSection(shell, {
      id: 'lists',
      title: sidebarSectionLabels.lists,
      buttons: listsHeadingButtons(shell),
      rows: () => [renderSidebarLists(shell), sharedAppearing(shell, 'lists')],
    });
  },
  shared(shell) {
    const rows = sharedRows(shell);
    return (
      rows && foldableSection(shell, { id: 'shared', title: sidebarSectionLabels.shared, rows: () => rows })
    );
  },
  links(shell, entries) {
    const section = foldableSection(shell, {
      id: 'links',
      title: sidebarSectionLabels.links,
      buttons: headingButton(
        'New link',
        'A new link — to a list, a notebook, a pillar or a web page',
        openAddLinkPanel,
      ),
      isWaiting: isAddingLink(),
      rows: () => [
        entries.map((entry) => entry.kind === 'shortcut' && renderLinkRow(shell, entry.shortcut)),
        addLinkPanelIfOpen(shell.store, linkablePages(shell)),
      ],
    });
    bindNavDrop(shell, section);
    return section;
  },
};

/** Pages whose content is listed in the sidebar. */
const directories = ['start', 'settings'] as const;

/** The sections of a mode. Each is redrawn separately. */
function sectionsOf(shell: ShellCore, mode: 'do' | 'orvane'): (HTMLElement | undefined)[] {
  const entries = computed(() => shell.navEntries(mode));
  if (mode === 'orvane') {
    return planGroups.map((group) => part(group.id, () => renderOrvaneSection(shell, entries, group)));
  }
  const shown = visibleSidebarSections(shell.store.data.settings);
  return shown.map((id) => part(id, () => doSections[id]?.(shell, entries)));
}

function sidebarContent(shell: ShellCore): Child {
  const { page, mode } = computed(() => ({
    page: directories.find((id) => id === shell.current),
    mode: shell.mode,
  }));
  if (page === 'start') return directory(shell, 'Help', helpRows(shell));
  if (page === 'settings') return directory(shell, 'Global Settings', settingsRows(shell));
  if (mode === 'do' || mode === 'orvane') return modeSidebar(shell, sectionsOf(shell, mode));
  const content = { notes: renderNotebooks, calendar: calendarSidebar, coach: renderCheckInsSidebar };
  return modeSidebar(shell, content[mode](shell), syncFoot(shell));
}

/** Draws the sidebar between the rail and the page. */
export function renderSidebar(shell: ShellCore): void {
  // Replacing the content keeps the scroll position.
  setChildren(shell.sidebar, sidebarContent(shell));
}
