import type { DragItem } from '#foundation/ui/drag.ts';
import { bindDropTarget, bindSortableDrop } from '#foundation/ui/drop-targets.ts';
import type { BoardFolder } from '#plan/document/board-types.ts';
import { isInFolder } from '#plan/lists/folders.ts';
import type { ShellCore } from '#shell/shell-core.ts';

type Placed = DragItem<'board' | 'folder'>;
const placedKinds = ['board', 'folder'] as const;

/** Whether a list or folder may go into a folder: no folder goes into itself. */
function fitsInto({ store }: ShellCore, { kind, id }: Placed, folderId: string | undefined): boolean {
  return kind !== 'folder' || !folderId || !isInFolder(store.data, folderId, id);
}

/** Lets lists and folders be dropped between the entries of a folder, or of the top level. */
export function bindSidebarLevelDrop(
  shell: ShellCore,
  level: HTMLElement,
  folderId: string | undefined,
  itemIds: readonly string[],
): void {
  const rows = ':scope > .side-item, :scope > .side-stretch > .side-item';
  /** The place among all entries of a gap among those that are drawn. */
  const placeOf = (index: number) => {
    const ids = [...level.querySelectorAll<HTMLElement>(rows)].map(({ dataset }) => dataset.id ?? '');
    const below = ids[index];
    return below === undefined ? itemIds.indexOf(ids.at(-1) ?? '') + 1 : itemIds.indexOf(below);
  };
  bindSortableDrop(level, rows, {
    kind: placedKinds,
    head: ':scope > .bfolder-head',
    accepts: (item) => fitsInto(shell, item, folderId),
    drop: ({ kind, id }, index) => {
      shell.store.placeInSidebar(kind, id, folderId ?? null, itemIds, placeOf(index));
    },
  });
}

// A strip at either edge of a folder's row is left to the gaps beside it.
const edge = 0.25;

/** Lets lists and folders be dropped on a folder's row, which puts them last in it. */
export function bindFolderHeadDrop(
  shell: ShellCore,
  head: HTMLElement,
  { id: folderId, open = true }: BoardFolder,
  itemIds: () => readonly string[],
): void {
  const { store } = shell;
  const isWithin = ({ clientY }: DragEvent) => {
    const { top, height } = head.getBoundingClientRect();
    const at = (clientY - top) / height;
    // Below the row of an open folder lies its first entry.
    return at >= edge && (open || at <= 1 - edge);
  };
  bindDropTarget(head, {
    kind: placedKinds,
    accepts: (item, event) => isWithin(event) && fitsInto(shell, item, folderId),
    drop: ({ kind, id }) => {
      const ids = itemIds();
      store.placeInSidebar(kind, id, folderId, ids, ids.length);
      store.updateBoardFolder(folderId, { open: true });
    },
  });
}
