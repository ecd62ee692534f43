import { computed } from '#foundation/signals.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import type { BoardFolder } from '#plan/document/board-types.ts';
import { boardFolderChildren } from '#plan/lists/folders.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { cells } from '#shell/shell-state.ts';
import { bindFolderHeadDrop } from './board-drops.ts';
import { colourPad } from './colour-pad.ts';
import { folderIconButton } from './folder-row.ts';
import { movableRow } from './movable-row.ts';
import { renameField } from './name-field.ts';
import { navRow } from './nav-row.ts';
import { noteOpened, unfold } from './unfolding.ts';

function renderFolderRename({ store }: ShellCore, { id, name }: BoardFolder): HTMLInputElement {
  return renameField(
    name,
    'Folder name',
    (typed) => store.updateBoardFolder(id, { name: typed }),
    () => {
      cells.renamingFolderId = undefined;
    },
  );
}

/** Creates a folder, optionally within another one, and opens its page, where its name is typed next. */
export function addBoardFolder({ store, go }: Pick<ShellCore, 'store' | 'go'>, parentId?: string): void {
  const { id } = store.addBoardFolder('New folder', parentId);
  if (parentId) store.updateBoardFolder(parentId, { open: true });
  cells.newPageMarks.add(id);
  go('folder', id);
}

function tintPad(shell: ShellCore, { id, hue }: BoardFolder): HTMLElement {
  const { store } = shell;
  const close = () => {
    cells.folderTintFor = undefined;
  };
  const addInside = () => {
    close();
    addBoardFolder(shell, id);
  };
  return colourPad(
    `folder:${id}`,
    hue,
    (picked) => {
      close();
      store.updateBoardFolder(id, { hue: picked });
    },
    makeButton('side-more', addInside, '+ Sub-folder'),
  );
}

/** A folder of lists. While it is open, its content is shown too. */
export function renderBoardFolder(
  shell: ShellCore,
  folder: BoardFolder,
  inner: () => HTMLElement,
): HTMLElement {
  const { store, go } = shell;
  const { id, name, open: isOpen = true } = folder;
  const setOpen = (open: boolean) => {
    if (open) noteOpened(id);
    store.updateBoardFolder(id, { open });
  };
  const flip = () => setOpen(!isOpen);

  const icon = folderIconButton(
    folder,
    isOpen,
    `${isOpen ? 'Close' : 'Open'} ${name} · right-click for color`,
    flip,
    () => {
      cells.folderTintFor = cells.folderTintFor === id ? undefined : id;
    },
  );
  const { isHere, isRenaming, isTinting } = computed(() => ({
    isHere: shell.current === 'folder' && shell.query === id,
    isRenaming: cells.renamingFolderId === id,
    isTinting: cells.folderTintFor === id,
  }));
  const head = makeDiv('nav-row board-row bfolder-head', icon);
  if (isRenaming) head.append(renderFolderRename(shell, folder));
  else {
    const label = navRow({
      className: 'board-open',
      label: name,
      title: `Open ${name} — double-click to rename, drag to move it, drop lists or folders on it to put them inside`,
      on: isHere,
      onClick: () => {
        if (!isOpen) setOpen(true);
        go('folder', id);
      },
      onRename: () => {
        cells.renamingFolderId = id;
      },
    });
    const twisty = makeButton('nav-twisty', flip, isOpen ? '▾' : '▸');
    twisty.title = isOpen ? 'Fold' : 'Show what is inside';
    twisty.ariaLabel = `${isOpen ? 'Fold' : 'Unfold'} ${name}`;
    twisty.ariaExpanded = String(isOpen);
    head.append(label, twisty);
  }
  bindFolderHeadDrop(shell, head, folder, () =>
    boardFolderChildren(store.data, id).map((item) =>
      item.kind === 'board' ? item.board.id : item.folder.id,
    ),
  );
  movableRow(head, id, 'folder', isRenaming);
  return makeDiv('bfolder', head, isTinting && tintPad(shell, folder), isOpen && unfold(inner(), id));
}
