import type { BoardEntry } from '#plan/document/board-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { boardVisible, listBoards } from '#plan/lists/board-reads.ts';
import { containerInSpace } from '#plan/lists/spaces.ts';

// Goals have pages of their own; they are no boards to the sidebar.
const isListed = (board: BoardEntry) => board.kind !== 'goal';

/** Whether the sidebar lists a board: the person lets it show, and it belongs to what they look at. */
export function isBoardInSidebar(plan: PlanDocument, board: BoardEntry): boolean {
  return isListed(board) && boardVisible(plan, board) && containerInSpace(plan, board.id);
}

/** The boards that were put away and can be brought back. */
export function archivedBoards(plan: PlanDocument): BoardEntry[] {
  return listBoards(plan, { archived: true }).filter(isListed);
}
