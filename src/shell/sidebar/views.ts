import { computed } from '#foundation/signals.ts';
import { confirmButton } from '#foundation/ui/confirm-button.ts';
import { bindSortableDrop } from '#foundation/ui/drop-targets.ts';
import { buildElement, type Child, makeDiv } from '#foundation/ui/element.ts';
import { showFieldError } from '#foundation/ui/fields.ts';
import { undoToast } from '#foundation/ui/toasts.ts';
import type { Dashboard } from '#plan/document/layout-types.ts';
import { nameTaken, nameTakenMessage } from '#plan/document/names.ts';
import { ownViewKey } from '#plan/pages/layout-keys.ts';
import { framePieces } from '#shell/frame-pieces.ts';
import { openNewItem } from '#shell/new-items.ts';
import { closePhoneSheet } from '#shell/phone/phone-sheet.ts';
import type { ShellCore } from '#shell/shell-core.ts';
import { cells } from '#shell/shell-state.ts';
import { folderIcon } from './folder-icon.ts';
import { viewMark } from './marks.ts';
import { movableRow } from './movable-row.ts';
import { nameField, openUnlessPressing, renameField } from './name-field.ts';
import { navRow } from './nav-row.ts';
import { headingButton } from './section.ts';
import { renderViewFolder } from './view-folder.ts';

/** The buttons that create views and folders, beside the heading. */
export function viewsHeadingButtons(shell: ShellCore): Child {
  const { store } = shell;
  const newFolder = () => {
    cells.renamingViewFolderId = store.addViewFolder().id;
  };
  return [
    headingButton(
      'New view folder',
      'A new folder — drag views into it',
      newFolder,
      folderIcon('currentColor', false),
    ),
    headingButton('New view', 'A new view — a way of looking across your lists', () =>
      openNewItem(shell, 'view'),
    ),
  ];
}

function renderViewRename({ store }: ShellCore, { id, name }: Dashboard): HTMLInputElement {
  return renameField(
    name,
    'View name',
    (typed) => store.updateDashboard(id, { name: typed }),
    () => {
      cells.renamingViewId = undefined;
    },
  );
}

function renderOwnViewRow(shell: ShellCore, view: Dashboard): HTMLElement {
  const { store, go } = shell;
  const { id, name } = view;
  if (cells.renamingViewId === id) {
    return movableRow(makeDiv('nav-row view-own-wrap', renderViewRename(shell, view)), id, 'view', true);
  }
  const isShown = () => shell.current === 'views' && shell.query === id;
  const open = navRow({
    className: 'view-own',
    mark: viewMark(),
    label: name,
    title: `${name} — your view. Drag to reorder or into a folder, double-click to rename.`,
    on: computed(isShown),
    onClick: () => go('views', id),
    onRename: () => {
      cells.renamingViewId = id;
    },
  });
  const shared = framePieces.sharedMark?.('view', id);
  if (shared) open.append(shared);
  const remove = confirmButton({
    key: `view-x:${id}`,
    label: '×',
    confirm: 'Delete',
    title: 'Delete this view',
    name: `Delete ${name}`,
    className: 'side-act',
    onConfirm: () => {
      store.deleteDashboard(id);
      if (isShown()) go('today');
      undoToast(store, 'Deleted');
    },
  });
  return movableRow(makeDiv('nav-row view-own-wrap', open, remove), id, 'view');
}

/** Moves a view into a folder, before the one at `index` there or to the end. */
function placeView(
  { store }: ShellCore,
  viewId: string,
  here: readonly string[],
  index: number,
  folderId: string | null,
): void {
  const all = store.layouts(ownViewKey);
  const view = all.find(({ id }) => id === viewId);
  if (!view) return;
  const placeOf = (wanted: string) => all.findIndex(({ id }) => id === wanted);
  const anchor = here.slice(index).find((id) => id !== viewId);
  const last = here.at(-1);
  const position = anchor ? placeOf(anchor) : last ? placeOf(last) + 1 : all.length;
  store.batch('Moved the view', () => {
    const isFiled = store.viewFolders.some(({ id }) => id === view.folderId);
    if ((isFiled ? view.folderId : null) !== folderId) store.fileView(viewId, folderId);
    store.moveDashboard(viewId, position);
  });
}

/** The views in a folder, or those without one. */
function renderViewRows(shell: ShellCore, views: readonly Dashboard[], folderId: string | null): HTMLElement {
  const list = makeDiv(
    folderId ? 'side-level is-inside' : 'side-level',
    views.map((view) => renderOwnViewRow(shell, view)),
    folderId && views.length === 0 && buildElement('p', { class: 'side-note' }, 'Empty — drag a view in.'),
  );
  const here = views.map(({ id }) => id);
  bindSortableDrop(list, '.view-own-wrap', {
    kind: 'view',
    drop: ({ id }, index) => placeView(shell, id, here, index, folderId),
  });
  return list;
}

/** The field for the name of a new view. */
export function renderNewViewField({ store, go }: ShellCore): HTMLElement {
  const field = nameField({
    label: 'Name of the new view',
    placeholder: 'Name it — Money, Weekend, Deep work…',
    onDone: (name, isLeft) => {
      const isTaken = name !== undefined && nameTaken(store.data, 'view', name);
      if (name && isTaken && !isLeft) {
        showFieldError(field, nameTakenMessage('view', name));
        return false;
      }
      cells.newViewFieldOpen = false;
      if (name && !isTaken) {
        const { id } = store.addDashboard(name);
        cells.newPageMarks.add(id);
        const open = () => {
          closePhoneSheet();
          go('views', id);
        };
        if (isLeft) openUnlessPressing(open);
        else open();
      }
      return true;
    },
  });
  return makeDiv('side-new', field);
}

/** The person's own views, in folders and without one. */
export function renderOwnViews(shell: ShellCore): Child {
  const { store } = shell;
  const views = store.layouts(ownViewKey);
  const folders = store.viewFolders;
  const unfiled = views.filter(({ folderId }) => !folders.some(({ id }) => id === folderId));

  const folderList = makeDiv(
    'side-level',
    folders.map((folder) => {
      const inside = views.filter(({ folderId }) => folderId === folder.id);
      return renderViewFolder(shell, folder, () => renderViewRows(shell, inside, folder.id));
    }),
  );
  bindSortableDrop(folderList, '.vfolder', {
    kind: 'vfolder',
    drop: ({ id }, index) => store.batch('Moved the folder', () => store.moveViewFolder(id, index)),
  });
  return [folders.length > 0 && folderList, views.length > 0 && renderViewRows(shell, unfiled, null)];
}
