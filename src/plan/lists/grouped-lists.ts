import type { BoardEntry, PlanList } from '#plan/document/board-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { listBoards } from './board-reads.ts';
import { boardFolderChildren } from './folders.ts';
import { isListLive, listLabel } from './owned-lists.ts';

/** A list that can be chosen; an empty id stands for no list. */
export interface ListOption {
  id: string;
  label: string;
  /** Its entry in the sidebar, which tells its glyph and colour. */
  board?: BoardEntry | undefined;
}

/** The lists of one folder of the sidebar; the first group has no folder. */
export interface ListGroup {
  folder?: string;
  lists: ListOption[];
}

/**
 * All lists that tasks or habits can be put on, in the folders and the order of the sidebar. Lists that are not in the
 * sidebar come last.
 */
export function groupedListOptions(
  plan: PlanDocument,
  { forHabit = false }: { forHabit?: boolean | undefined } = {},
): ListGroup[] {
  const lists = plan.lists.filter((list) => isListLive(plan, list));
  const inbox = lists.find(({ isInbox }) => isInbox);
  const left = new Set(lists);
  const listOfBoard = new Map<string, PlanList>();
  for (const list of lists) {
    listOfBoard.set((list.isDefault && (list.goalId ?? list.projectId)) || list.id, list);
  }

  const top: ListGroup = { lists: [] };
  if (forHabit) top.lists.push({ id: '', label: 'No list' });
  else if (inbox) {
    const board = listBoards(plan).find(({ id }) => id === inbox.id);
    top.lists.push({ id: inbox.id, label: inbox.name, board });
  }
  if (inbox) left.delete(inbox);

  const groups = [top];
  const walk = (group: ListGroup, folderId?: string) => {
    for (const item of boardFolderChildren(plan, folderId)) {
      if (item.kind === 'folder') {
        const { id, name } = item.folder;
        const inner = { folder: group.folder ? `${group.folder} › ${name}` : name, lists: [] };
        groups.push(inner);
        walk(inner, id);
        continue;
      }
      const { board } = item;
      const list = listOfBoard.get(board.id);
      if (!list || !left.delete(list)) continue;
      group.lists.push({ id: list.id, label: list.isDefault ? board.name : list.name, board });
    }
  };
  walk(top);

  const others = [...left].filter(({ isDefault, goalId, projectId }) => !isDefault || goalId || projectId);
  groups.push({
    folder: 'Not in the sidebar',
    lists: others.map((list) => ({ id: list.id, label: listLabel(plan, list) })),
  });
  return groups.filter(({ lists: shown }) => shown.length > 0);
}
