import { computed } from '#foundation/signals.ts';
import { buildElement, type Child, makeButton, makeDiv, makeSign } from '#foundation/ui/element.ts';
import { nearPart, part } from '#foundation/ui/parts.ts';
import { boardFolderChildren } from '#plan/lists/folders.ts';
import { archivedBoards, isBoardInSidebar, isFolderInSidebar } from '#plan/navigation/sidebar-boards.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { cells } from '#shell/shell-state.ts';
import { bindSidebarLevelDrop } from './board-drops.ts';
import { addBoardFolder, renderBoardFolder } from './board-folder.ts';
import { renderArchivedBoardRow, renderBoardRow } from './board-row.ts';
import { folderIcon } from './folder-icon.ts';
import { headingButton } from './section.ts';
import { noteOpened, unfold } from './unfolding.ts';

/** The number of entries that may be visible at first. */
const likelyInSight = 40;
const stretchLength = 20;

/** Draws a long level in groups of rows. Each group is drawn only when it comes near the visible area. */
function inStretches<Item>(items: readonly Item[], drawRow: (item: Item) => HTMLElement): HTMLElement[] {
  return Array.from({ length: Math.ceil(items.length / stretchLength) }, (_, at) => {
    const some = items.slice(at * stretchLength, (at + 1) * stretchLength);
    const place = () => {
      const element = makeDiv('side-stretch is-undrawn');
      element.style.setProperty('--rows', String(some.length));
      return element;
    };
    return nearPart(
      `stretch ${at}`,
      at * stretchLength < likelyInSight,
      () => makeDiv('side-stretch', some.map(drawRow)),
      place,
    );
  });
}

/** Marks an element as an entry of its level, so that others can be dropped before and after it. */
function markSidebarItem(element: HTMLElement, id: string, kind: 'board' | 'folder'): HTMLElement {
  element.classList.add('side-item');
  Object.assign(element.dataset, { id, kind });
  return element;
}

/** The lists and folders in a folder, or at the top level. */
function renderSidebarLevel(shell: ShellCore, folderId: string | undefined, depth: number): HTMLElement {
  const plan = shell.store.data;
  const isShown = (item: ReturnType<typeof boardFolderChildren>[number]) => {
    if (item.kind === 'folder') return computed(() => isFolderInSidebar(plan, item.folder.id));
    const { board } = item;
    return computed(() => isBoardInSidebar(plan, board));
  };
  const items = boardFolderChildren(plan, folderId).filter(isShown);

  const drawRow = (item: (typeof items)[number]): HTMLElement => {
    if (item.kind === 'board') {
      const { board } = item;
      return part(`list ${board.id}`, () => markSidebarItem(renderBoardRow(shell, board), board.id, 'board'));
    }
    const { folder } = item;
    const inner = () => renderSidebarLevel(shell, folder.id, depth + 1);
    return part(`folder ${folder.id}`, () =>
      markSidebarItem(renderBoardFolder(shell, folder, inner), folder.id, 'folder'),
    );
  };

  const level = makeDiv(
    depth > 0 ? 'side-level is-inside' : 'side-level',
    items.length > likelyInSight ? inStretches(items, drawRow) : items.map(drawRow),
    items.length === 0 &&
      depth > 0 &&
      buildElement('p', { class: 'side-note' }, 'Empty — drag a list or folder in.'),
  );
  level.style.setProperty('--depth', String(depth));
  const ids = items.map((item) => (item.kind === 'board' ? item.board.id : item.folder.id));
  bindSidebarLevelDrop(shell, level, folderId, ids);
  return level;
}

function renderArchived(shell: ShellCore): HTMLElement | undefined {
  const boards = archivedBoards(shell.store.data);
  const [only, ...others] = boards;
  if (!only) return undefined;
  const isOpen = cells.archivedListsOpen;
  const header = makeButton(
    'side-archived',
    () => {
      cells.archivedListsOpen = !isOpen;
      if (!isOpen) noteOpened('archived');
    },
    makeSign('nav-twisty', isOpen ? '▾' : '▸'),
    'Archived',
  );
  header.title =
    others.length === 0
      ? 'One list put away. Open it to bring it back.'
      : `${boards.length} lists put away. Open one to bring it back.`;
  header.ariaExpanded = String(isOpen);
  return makeDiv(
    'side-away',
    header,
    isOpen &&
      unfold(
        makeDiv(
          'side-body',
          boards.map((board) => renderArchivedBoardRow(shell, board)),
        ),
        'archived',
      ),
  );
}

/** The buttons that create lists and folders, beside the heading. */
export function listsHeadingButtons(shell: ShellCore): Child {
  return [
    headingButton(
      'New folder',
      'A new folder — a pile to drag lists into',
      () => addBoardFolder(shell),
      folderIcon('currentColor', false),
    ),
    headingButton('New list', 'A new list', () => shell.go('newboard')),
  ];
}

/** The person's lists in their folders, followed by the archived ones. */
export function renderSidebarLists(shell: ShellCore): HTMLElement {
  return makeDiv(
    'side-lists',
    renderSidebarLevel(shell, undefined, 0),
    shell.store.boards().length === 0 &&
      buildElement('p', { class: 'side-note' }, 'Nothing yet. A list holds tasks, notes and habits.'),
    part('archived', () => renderArchived(shell)),
  );
}
