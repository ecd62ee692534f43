import type { BoardKind } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import type { BoardFolder } from '#plan/document/board-types.ts';
import { assignChanges, type Changes } from '#plan/document/record-fields.ts';
import { boardKindOf, boardRecord } from '#plan/lists/board-reads.ts';
import { boardTreeOrder, folderParent, isInFolder } from '#plan/lists/folders.ts';
import { liesInFolder } from '#plan/navigation/sidebar-places.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** The position in the order of the whole sidebar for something dropped among the shown entries of a folder. */
function sidebarPlace(
  store: PlanStore,
  order: readonly string[],
  shown: readonly string[],
  index: number,
  movedId: string,
  folderId: string | null,
): number {
  const next = shown.slice(index).find((id) => id !== movedId);
  if (next) return order.includes(next) ? order.indexOf(next) : order.length;
  const last = shown.findLast((id) => id !== movedId);
  // Behind a folder means behind everything that lies in it.
  if (last) return order.findLastIndex((id) => id === last || liesInFolder(store.data, id, last)) + 1;
  return folderId ? order.indexOf(folderId) + 1 : order.length;
}

/** The sidebar's folders of boards, and the order of folders and boards. */
export const boardFolderOperations = {
  addBoardFolder(this: PlanStore, name = '', parentId?: string | null): BoardFolder {
    this.data.boardFolders ??= [];
    const folders = this.data.boardFolders;
    const folder: BoardFolder = {
      id: this.id('bf'),
      name: name.trim() || 'New folder',
      hue: (folders.length * 67) % 360,
      order: folders.length,
      open: true,
      ...(parentId && { parentId }),
    };
    folders.push(folder);
    return folder;
  },

  updateBoardFolder(this: PlanStore, id: string, changes: Changes<Omit<BoardFolder, 'id'>>): void {
    const folder = this.edit('boardFolders', id);
    if (!folder) return;
    assignChanges<Omit<BoardFolder, 'id'>>(folder, changes);
  },

  /** Deletes a folder. Its contents move to the folder around it. */
  deleteBoardFolder(this: PlanStore, id: string): void {
    const folder = recordById(this.data.boardFolders, id);
    if (!folder) return;
    this.checkpoint('Deleted the folder');
    const parentId = folderParent(this.data, folder);
    this.data.boardFolders = this.data.boardFolders?.filter((other) => other !== folder) ?? [];
    for (const inside of this.data.boardFolders) {
      if (inside.parentId === id) assignChanges(this.edit(inside), { parentId });
    }
    for (const board of [...this.data.goals, ...this.data.projects, ...this.data.lists]) {
      if (board.folderId === id) assignChanges(this.edit(board), { folderId: parentId });
    }
  },

  /**
   * Puts a board or a folder into a folder, or to the top with null.
   *
   * `shown` are the entries that the sidebar shows there, and `index` is the position of the one that it was dropped
   * before.
   */
  placeInSidebar(
    this: PlanStore,
    kind: BoardKind | 'board' | 'folder',
    id: string,
    folderId: string | null,
    shown: readonly string[],
    index: number,
  ): void {
    if (kind === 'folder') {
      const folder = this.edit('boardFolders', id);
      if (!folder || (folderId && isInFolder(this.data, folderId, id))) return;
      this.checkpoint('Moved the folder');
      assignChanges(folder, { parentId: folderId ?? undefined });
    } else {
      const board = this.edit(boardRecord(this.data, { kind: boardKindOf(this.data, id), id }));
      if (!board) return;
      this.checkpoint('Moved the list');
      board.folderId = folderId;
    }
    this.touched();
    const order = boardTreeOrder(this.data).filter((other) => other !== id);
    order.splice(sidebarPlace(this, order, shown, index, id, folderId), 0, id);
    this.data.settings.boardOrder = order;
  },
};
