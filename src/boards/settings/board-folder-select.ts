import type { BoardRef } from '#foundation/basic-types.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { boardRecord } from '#plan/lists/board-reads.ts';
import { boardFolderChildren } from '#plan/lists/folders.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** All folders of boards in the order of the sidebar, each with its full path. */
export function folderPaths(plan: PlanDocument): { id: string; label: string }[] {
  const pathsIn = (parentId: string | undefined, way: string): { id: string; label: string }[] =>
    boardFolderChildren(plan, parentId).flatMap((item) => {
      if (item.kind !== 'folder') return [];
      const { id } = item.folder;
      const name = way + item.folder.name;
      return [{ id, label: name }, ...pathsIn(id, `${name} / `)];
    });
  return pathsIn(undefined, '');
}

/** The menu that moves a board to the end of a folder in the sidebar, or out of all folders. */
export function boardFolderSelect(store: PlanStore, board: BoardRef): HTMLSelectElement {
  const { data } = store;
  const folders = folderPaths(data);
  const stored = boardRecord(data, board)?.folderId;
  const current = folders.some(({ id }) => id === stored) ? (stored ?? '') : '';
  return selectControl('Folder', current, [{ id: '', label: 'None' }, ...folders], (picked) => {
    const shown = boardFolderChildren(data, picked || undefined).map((item) =>
      item.kind === 'folder' ? item.folder.id : item.board.id,
    );
    store.placeInSidebar('board', board.id, picked || null, shown, shown.length);
  });
}
