import { type Child, makeButton, makeDiv, makeSpan } from '#foundation/ui/element.ts';
import { renderGlyph } from '#foundation/ui/glyph.ts';
import { buildIcon, iconPaths } from '#foundation/ui/icons.ts';
import { removeButton } from '#foundation/ui/remove-button.ts';
import { boardsByFolder } from '#plan/lists/boards-by-folder.ts';
import { sidebarPillars } from '#plan/navigation/nav-children.ts';
import { archivedBoards, isBoardInSidebar } from '#plan/navigation/sidebar-boards.ts';
import { notebookRoute } from '#plan/notes/notebook-route.ts';
import { ownViewKey } from '#plan/pages/layout-keys.ts';
import { openShortcut } from '#shell/find/open-shortcut.ts';
import { framePieces } from '#shell/frame-pieces.ts';
import { currentPlannerTab, plannerTabEntries, plannerTabIcon } from '#shell/planner-tab.ts';
import { hasAssignedTasks, incomingShares, shareName, sharesAppearing } from '#shell/shared-rows.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { cells } from '#shell/shell-state.ts';
import { addBoardFolder } from '#shell/sidebar/board-folder.ts';
import { boardMark, pillarMark, viewMark } from '#shell/sidebar/marks.ts';
import { sharedNotebooks, shownNotebooks } from '#shell/sidebar/notebooks.ts';
import { renderNewViewField } from '#shell/sidebar/views.ts';
import { shortcutIconPath } from '#shell/tables/icons.ts';
import { pageTable } from '#shell/tables/pages.ts';
import {
  planGroupOfPage,
  planGroups,
  type SidebarSectionId,
  shownSettingsSections,
  visibleSidebarSections,
} from '#shell/tables/sections.ts';
import { renderPhoneSheetHead, sheetRow } from './sheet-rows.ts';

/** A page or record that the sheet opens. */
interface PageEntry {
  readonly label: string;
  readonly mark?: Child;
  readonly page: string;
  readonly query?: string;
}

function pageRows(shell: ShellCore, entries: readonly PageEntry[]): HTMLElement[] {
  return entries.map(({ label, mark, page, query }) =>
    sheetRow({
      label,
      mark,
      on: shell.current === page && (!query || shell.query === query),
      run: () => shell.go(page, query),
    }),
  );
}

function viewEntry({ store }: ShellCore, page: string): PageEntry {
  const entry = pageTable.find(({ id }) => id === page);
  return {
    label: store.viewName(page, entry?.label ?? page),
    mark: entry && buildIcon(iconPaths[entry.icon], 18),
    page,
  };
}

function modePages(shell: ShellCore): string[] {
  return shell.navEntries(shell.mode).flatMap((entry) => (entry.kind === 'view' ? [entry.viewId] : []));
}

const peopleMark = () => buildIcon(iconPaths.people, 18);

function notesRows(shell: ShellCore): Child {
  const notebooks = shownNotebooks(shell.store.data).map((notebook) => {
    const [page, query] = notebookRoute(notebook);
    const mark = notebook.glyph ? renderGlyph(notebook.glyph) : buildIcon(iconPaths.book, 18);
    return { label: notebook.name, mark, page, query };
  });
  const shared = sharedNotebooks(shell).map(({ id, name }) => ({
    label: name || 'Notebook',
    mark: peopleMark(),
    page: 'shared',
    query: id,
  }));
  const all = { label: 'All notes', mark: buildIcon(iconPaths.tabNotes, 18), page: 'notes' };
  const rows = pageRows(shell, [all, ...notebooks, ...shared]);
  return [
    rows[0],
    renderPhoneSheetHead('Notebooks'),
    rows.slice(1, notebooks.length + 1),
    shell.allowed('notepads') && sheetRow({ label: '+ New notebook', run: () => shell.go('notepads') }),
    shared.length > 0 && [renderPhoneSheetHead('Shared'), rows.slice(notebooks.length + 1)],
  ];
}

function viewRows(shell: ShellCore): Child {
  const { store } = shell;
  const own = store
    .layouts(ownViewKey)
    .map(({ id, name }) => ({ label: name, mark: viewMark(18), page: 'views', query: id }));
  const shared = sharesAppearing(store, 'views').map((share) => ({
    label: `${shareName(share)} · shared`,
    mark: peopleMark(),
    page: 'shared',
    query: share.id,
  }));
  // The field opens in the place of this row, so the sheet must not close.
  const add = makeButton(
    'psheet-row',
    () => {
      cells.newViewFieldOpen = true;
    },
    makeSpan('psheet-mark'),
    '+ New view',
  );
  return [pageRows(shell, [...own, ...shared]), cells.newViewFieldOpen ? renderNewViewField(shell) : add];
}

function linkRows(shell: ShellCore): Child {
  const { store } = shell;
  const links = shell
    .navEntries('do')
    .flatMap((entry) => (entry.kind === 'shortcut' ? [entry.shortcut] : []));
  return (
    links.length > 0 && [
      renderPhoneSheetHead('Links'),
      links.map((link) =>
        sheetRow({
          label: store.shortcutTarget(link).name,
          mark: buildIcon(shortcutIconPath(link), 18),
          run: () => openShortcut(shell, link),
        }),
      ),
    ]
  );
}

function listRows(shell: ShellCore): Child {
  const { store, go } = shell;
  const plan = store.data;
  const groups = boardsByFolder(plan, (board) => isBoardInSidebar(plan, board));
  const rowsOf = (boards: (typeof groups)[number]['boards']) =>
    pageRows(
      shell,
      boards.map((board) => ({
        label: board.name,
        mark: boardMark(store.data, board, 18),
        page: board.route,
        query: board.id,
      })),
    );
  const top = groups.filter(({ folderId }) => !folderId).flatMap(({ boards }) => boards);
  const folders = groups.filter(({ folderId }) => folderId);
  const shares = sharesAppearing(store, 'lists');
  return [
    renderPhoneSheetHead('Lists'),
    rowsOf(top),
    shell.allowed('newboard') && sheetRow({ label: '+ New list', run: () => go('newboard') }),
    shell.allowed('folder') && sheetRow({ label: '+ New folder', run: () => addBoardFolder(shell) }),
    folders.map(({ name, boards }) => [renderPhoneSheetHead(name), rowsOf(boards)]),
    // These lists aren't in any of the folders above.
    folders.length > 0 && shares.length > 0 && renderPhoneSheetHead('Lists'),
    pageRows(
      shell,
      shares.map((share) => ({
        label: shareName(share),
        mark: peopleMark(),
        page: 'shared',
        query: share.id,
      })),
    ),
  ];
}

function sharedSection(shell: ShellCore): Child {
  const shares = incomingShares(shell.store).map((share) => ({
    label: shareName(share),
    mark: peopleMark(),
    page: 'shared',
    query: share.id,
  }));
  const assigned = { label: 'Assigned to me', mark: buildIcon(iconPaths.check, 18), page: 'shared' };
  const entries = hasAssignedTasks(shell.store) ? [assigned, ...shares] : shares;
  return entries.length > 0 && [renderPhoneSheetHead('Shared'), pageRows(shell, entries)];
}

function archivedSection(shell: ShellCore): Child {
  const { store, go } = shell;
  const boards = archivedBoards(store.data);
  return (
    boards.length > 0 && [
      renderPhoneSheetHead('Archived'),
      boards.map((board) => {
        const bringBack = () => store.archiveBoard(board.kind, board.id, false);
        const restore = removeButton(`Restore ${board.name}`, bringBack, {
          className: 'psheet-act',
          title: 'Restore',
          face: '↩',
        });
        const row = sheetRow({
          label: board.name,
          mark: boardMark(store.data, board, 18),
          run: () => go(board.route, board.id),
        });
        return makeDiv('psheet-pair', row, restore);
      }),
    ]
  );
}

function planningSection(shell: ShellCore): Child {
  const { store, current, query, go } = shell;
  const pages = modePages(shell);
  const pillars = sidebarPillars(store.data);
  const rowsOfPage = (page: string): Child => {
    if (page !== 'planner') {
      const entry = viewEntry(shell, page);
      return pageRows(shell, [page === 'pillars' ? { ...entry, label: 'All pillars' } : entry]);
    }
    return plannerTabEntries.map((tab) =>
      sheetRow({
        label: tab.label,
        mark: plannerTabIcon(tab, 18),
        on: current === 'planner' && currentPlannerTab() === tab.tab,
        run: () => go('planner', tab.tab),
      }),
    );
  };
  return planGroups.map(({ id, label }) => {
    const own = pages.filter((page) => planGroupOfPage(page) === id);
    const withPillars = id === 'orv-pillars' && pillars.length > 0;
    return (
      (own.length > 0 || withPillars) && [
        renderPhoneSheetHead(label),
        own.map(rowsOfPage),
        withPillars &&
          pillars.map((pillar) =>
            sheetRow({
              label: pillar.name,
              mark: pillarMark(store.data, pillar, 18),
              on: current === 'pillar' && query === pillar.id,
              run: () => go('pillar', pillar.id),
            }),
          ),
      ]
    );
  });
}

const doSections: Readonly<Partial<Record<SidebarSectionId, (shell: ShellCore) => Child>>> = {
  views: viewRows,
  links: linkRows,
  lists: listRows,
};

/** The sheet that opens the pages of the mode, or the parts of Help and Global Settings. */
export function pagesSheet(shell: ShellCore): Child {
  const { store, current, mode } = shell;
  if (current === 'settings') {
    const sections = shownSettingsSections(store.data);
    return [
      renderPhoneSheetHead('Global Settings'),
      pageRows(
        shell,
        sections.map(({ id, label }) => ({ label, page: 'settings', query: id })),
      ),
    ];
  }
  if (current === 'start') {
    const articles = framePieces.helpNavItems ?? [];
    return [
      renderPhoneSheetHead('Pages'),
      pageRows(
        shell,
        articles.map(({ id, label }) => ({ label, page: 'start', query: id })),
      ),
    ];
  }
  if (mode === 'notes') return notesRows(shell);
  if (mode === 'orvane') return planningSection(shell);
  const pages = pageRows(
    shell,
    modePages(shell).map((page) => viewEntry(shell, page)),
  );
  if (mode !== 'do') return [renderPhoneSheetHead('Pages'), pages];
  return [
    renderPhoneSheetHead('Views'),
    pages,
    visibleSidebarSections(store.data.settings).map((id) => doSections[id]?.(shell)),
    sharedSection(shell),
    archivedSection(shell),
  ];
}
