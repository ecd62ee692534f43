import { recordById } from '#foundation/records.ts';
import type { BoardEntry, BoardFolder } from '#plan/document/board-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { listBoards, sidebarPositions } from './board-reads.ts';

/** One line of the sidebar's tree of boards. */
export type BoardTreeItem = { kind: 'folder'; folder: BoardFolder } | { kind: 'board'; board: BoardEntry };

/** The folders of boards in their order. */
export function sortedBoardFolders(plan: PlanDocument): BoardFolder[] {
  return [...(plan.boardFolders ?? [])].sort((a, b) => a.order - b.order);
}

/** The folder that contains a folder; undefined at the top level, and for folders that contain each other. */
export function folderParent(plan: PlanDocument, folder: BoardFolder): string | undefined {
  const parent = recordById(plan.boardFolders, folder.parentId);
  const passed = new Set([folder.id]);
  for (let above = parent; above; above = recordById(plan.boardFolders, above.parentId)) {
    if (passed.has(above.id)) return undefined;
    passed.add(above.id);
  }
  return parent?.id;
}

/** Whether a folder is another one or lies in it at any depth. */
export function isInFolder(plan: PlanDocument, folderId: string, ancestor: string): boolean {
  // A folder whose parents form a ring counts as top level, so this walk always ends.
  let folder = recordById(plan.boardFolders, folderId);
  while (folder && folder.id !== ancestor) {
    folder = recordById(plan.boardFolders, folderParent(plan, folder));
  }
  return folder !== undefined;
}

/** The folder in which a board is shown. The boards of a deleted folder are at the top level. */
function folderOfBoard(plan: PlanDocument, board: BoardEntry): string | undefined {
  return recordById(plan.boardFolders, board.folderId)?.id;
}

/**
 * What one folder of the sidebar shows, or the top level.
 *
 * Folders that were never moved come first, then everything in the order that the person gave it, then the other
 * boards.
 */
export function boardFolderChildren(
  plan: PlanDocument,
  parentId?: string | null,
  options: { includeHidden?: boolean | undefined } = {},
): BoardTreeItem[] {
  const positions = sidebarPositions(plan);
  const parent = parentId || undefined;
  const folders = sortedBoardFolders(plan).filter((folder) => folderParent(plan, folder) === parent);
  const boards = listBoards(plan, { includeHidden: options.includeHidden }).filter(
    (board) => folderOfBoard(plan, board) === parent,
  );
  const items = [
    ...folders.map((folder) => ({ kind: 'folder' as const, folder, place: positions.get(folder.id) ?? -1 })),
    ...boards.map((board) => ({
      kind: 'board' as const,
      board,
      place: positions.get(board.id) ?? Number.MAX_SAFE_INTEGER,
    })),
  ];
  return items.sort((a, b) => a.place - b.place).map(({ place: _, ...item }) => item);
}

/** Every folder and board in sidebar order, each folder followed by what it holds; hidden boards included. */
export function boardTreeOrder(plan: PlanDocument): string[] {
  const idsUnder = (parentId?: string): string[] =>
    boardFolderChildren(plan, parentId, { includeHidden: true }).flatMap((item) =>
      item.kind === 'board' ? [item.board.id] : [item.folder.id, ...idsUnder(item.folder.id)],
    );
  return idsUnder();
}

/** The boards that lie in a folder at any depth. */
export function boardsUnderFolder(plan: PlanDocument, folderId: string): BoardEntry[] {
  return listBoards(plan).filter((board) => {
    const own = folderOfBoard(plan, board);
    return own !== undefined && isInFolder(plan, own, folderId);
  });
}

/** The boards that lie directly in a folder. */
export function boardsInFolder(plan: PlanDocument, folderId: string): BoardEntry[] {
  return listBoards(plan).filter((board) => board.folderId === folderId);
}
