import type { BoardEntry } from '#plan/document/board-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { boardVisible, listBoards } from '#plan/lists/board-reads.ts';
import { currentSpace } from '#plan/lists/current-space.ts';
import { boardsUnderFolder } from '#plan/lists/folders.ts';
import { containerInSpace } from '#plan/lists/spaces.ts';

// Goals have pages of their own, so the sidebar does not list them as boards.
const isListed = (board: BoardEntry) => board.kind !== 'goal';

/** Whether the sidebar lists a board: the person lets it show, and it is in the current space. */
export function isBoardInSidebar(plan: PlanDocument, board: BoardEntry): boolean {
  return isListed(board) && boardVisible(plan, board) && containerInSpace(plan, board.id);
}

/** Whether the sidebar lists a folder: it holds something that is shown in the current space. */
export function isFolderInSidebar(plan: PlanDocument, folderId: string): boolean {
  return (
    currentSpace() === 'all' ||
    boardsUnderFolder(plan, folderId).some((board) => isBoardInSidebar(plan, board))
  );
}

/** The archived boards, which can be brought back. Goals are among them. */
export function archivedBoards(plan: PlanDocument): BoardEntry[] {
  return listBoards(plan, { archived: true });
}
