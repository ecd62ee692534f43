import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { boardKindOf, boardRecord } from '#plan/lists/board-reads.ts';
import { isInFolder } from '#plan/lists/folders.ts';

/** Whether a folder or board of the sidebar lies in a folder, at any depth. */
export function liesInFolder(plan: PlanDocument, entryId: string, folderId: string): boolean {
  if (recordById(plan.boardFolders, entryId)) {
    return entryId !== folderId && isInFolder(plan, entryId, folderId);
  }
  const board = boardRecord(plan, { kind: boardKindOf(plan, entryId), id: entryId });
  return Boolean(board?.folderId && isInFolder(plan, board.folderId, folderId));
}
