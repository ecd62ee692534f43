import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { bindDropTarget } from '#foundation/ui/drop-targets.ts';
import { makeButton, makeDiv } from '#foundation/ui/element.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { ViewFolder } from '#plan/document/board-types.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { cells } from '#shell/shell-state.ts';
import { colourPad } from './colour-pad.ts';
import { folderColor } from './folder-icon.ts';
import { folderIconButton } from './folder-row.ts';
import { movableRow } from './movable-row.ts';
import { renameField } from './name-field.ts';
import { navRow } from './nav-row.ts';
import { noteOpened, unfold } from './unfolding.ts';

function renderViewFolderRename({ store }: ShellCore, { id, name }: ViewFolder): HTMLInputElement {
  return renameField(
    name,
    'Folder name',
    (typed) => store.updateViewFolder(id, { name: typed }),
    () => {
      cells.renamingViewFolderId = undefined;
    },
  );
}

function headParts(shell: ShellCore, folder: ViewFolder, flip: () => void, tint: () => void): HTMLElement[] {
  const { store } = shell;
  const { id, name, open: isOpen = true } = folder;
  const label = navRow({
    className: 'board-open',
    label: name,
    title: `${name} — click to ${isOpen ? 'close' : 'open'}, double-click to rename, drag to move, drop a view on it to put it inside`,
    onClick: flip,
    onRename: () => {
      cells.renamingViewFolderId = id;
    },
  });
  label.ariaExpanded = String(isOpen);
  const colour = makeButton('side-act side-tint', tint);
  colour.title = 'Folder color';
  colour.ariaLabel = `Color of ${name}`;
  colour.style.color = folderColor(folder);
  const remove = confirmButton({
    key: `vfolder-x:${id}`,
    label: '×',
    confirm: 'Delete',
    title: 'Delete this folder — the views in it stay',
    name: `Delete ${name}`,
    className: 'side-act',
    onConfirm: () => {
      store.deleteViewFolder(id);
      undoToast(store, 'Deleted');
    },
  });
  return [label, colour, remove];
}

/** A folder of views. While it is open, its views are shown too. */
export function renderViewFolder(shell: ShellCore, folder: ViewFolder, rows: () => HTMLElement): HTMLElement {
  const { store } = shell;
  const { id, name, hue, open: isOpen = true } = folder;
  const flip = () => {
    if (!isOpen) noteOpened(id);
    store.updateViewFolder(id, { open: !isOpen });
  };
  const isTinting = cells.viewFolderTintFor === id;
  const tint = () => {
    cells.viewFolderTintFor = isTinting ? undefined : id;
  };

  const isRenaming = cells.renamingViewFolderId === id;
  const head = makeDiv(
    isTinting ? 'nav-row board-row is-tinting' : 'nav-row board-row',
    folderIconButton(folder, isOpen, `${isOpen ? 'Close' : 'Open'} ${name}`, flip, tint),
    isRenaming ? renderViewFolderRename(shell, folder) : headParts(shell, folder, flip, tint),
  );
  movableRow(head, id, 'vfolder', isRenaming);
  bindDropTarget(head, {
    kind: 'view',
    drop: (view) => store.batch('Moved the view', () => store.fileView(view.id, id)),
  });

  const pad =
    isTinting &&
    colourPad(`vfolder:${id}`, hue, (picked) => {
      cells.viewFolderTintFor = undefined;
      store.updateViewFolder(id, { hue: picked });
    });
  const element = makeDiv('vfolder', head, pad, isOpen && unfold(rows(), id));
  element.dataset.id = id;
  return element;
}
