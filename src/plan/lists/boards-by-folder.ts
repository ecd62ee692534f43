import type { BoardEntry } from '#plan/document/board-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { boardFolderChildren } from './folders.ts';

/** The boards that lie directly in one folder, or at the top level. */
export interface BoardGroup {
  folderId?: string;
  /** The names of the folders from the top down to this one; empty at the top level. */
  name: string;
  boards: BoardEntry[];
}

/** The boards to choose from, in sidebar order: the top level, then each folder before those within it. */
export function boardsByFolder(plan: PlanDocument, keep: (board: BoardEntry) => boolean): BoardGroup[] {
  const groupsFrom = (group: BoardGroup, path: readonly string[]): BoardGroup[] => {
    const inner = boardFolderChildren(plan, group.folderId).flatMap((item) => {
      if (item.kind === 'board') {
        if (keep(item.board)) group.boards.push(item.board);
        return [];
      }
      const names = [...path, item.folder.name];
      return groupsFrom({ folderId: item.folder.id, name: names.join(' / '), boards: [] }, names);
    });
    return group.boards.length > 0 ? [group, ...inner] : inner;
  };
  return groupsFrom({ name: '', boards: [] }, []);
}
