import type { DragItem } from '#foundation/ui/drag.ts';
import { bindDropTarget, bindSortableDrop } from '#foundation/ui/drop-targets.ts';
import type { BoardFolder } from '#plan/document/board-types.ts';
import { isInFolder } from '#plan/lists/folders.ts';
import type { ShellCore } from '#shell/shell-core.ts';

type Placed = DragItem<'board' | 'folder'>;
const placedKinds = ['board', 'folder'] as const;

/** Whether a list or folder can be moved into a folder. A folder can't be moved into itself. */
function fitsInto({ store }: ShellCore, { kind, id }: Placed, folderId: string | undefined): boolean {
  return kind !== 'folder' || !folderId || !isInFolder(store.data, folderId, id);
}

/** Makes a level of the sidebar accept lists and folders between its entries. */
export function bindSidebarLevelDrop(
  shell: ShellCore,
  level: HTMLElement,
  folderId: string | undefined,
  itemIds: readonly string[],
): void {
  const rows = ':scope > .side-item, :scope > .side-stretch > .side-item';
  /** Only some entries of a long level are drawn. Converts a position among these into one among all entries. */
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

// The upper and lower edge of a folder's row belong to the gaps above and below it.
const edge = 0.25;

/** Makes the row of a folder accept lists and folders, which are added at its end. */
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
    // Below the row of an open folder comes its first entry, not a gap.
    return at >= edge && (open || at <= 1 - edge);
  };
  bindDropTarget(head, {
    kind: placedKinds,
    accepts: (item, event) => isWithin(event) && fitsInto(shell, item, folderId),
    drop: ({ kind, id }) => {
      const ids = itemIds();
      store.placeInSidebar(kind, id, folderId, ids, ids.length);
      if (!open) store.updateBoardFolder(folderId, { open: true });
    },
  });
}
