import type { BoardRef } from '#foundation/basic-types.ts';
import { selectControl } from '#foundation/ui/setting-rows.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { boardRecord } from '#plan/lists/board-reads.ts';
import { boardFolderChildren } from '#plan/lists/folders.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Every folder of boards as the sidebar has them, those in others with the whole way to them. */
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

/** Moves a board into a folder of the sidebar, behind what lies there, or out of all folders. */
export function boardFolderSelect(store: PlanStore, board: BoardRef): HTMLSelectElement {
  const { data } = store;
  const folders = folderPaths(data);
  const stored = boardRecord(data, board)?.folderId;
  const current = folders.some(({ id }) => id === stored) ? (stored ?? '') : '';
  return selectControl('Folder', current, [{ id: '', label: 'None' }, ...folders], (picked) => {
    if (picked === current) return;
    const shown = boardFolderChildren(data, picked || undefined).map((item) =>
      item.kind === 'folder' ? item.folder.id : item.board.id,
    );
    store.placeInSidebar('board', board.id, picked || null, shown, shown.length);
  });
}
