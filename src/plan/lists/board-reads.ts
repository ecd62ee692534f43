import type { BoardKind, BoardRef } from '#foundation/basic-types.ts';
import { recordById } from '#foundation/records.ts';
import type { BoardEntry, BoardFields, PlanList } from '#plan/document/board-types.ts';
import { derived, derivedGroups } from '#plan/document/derived.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { goalsServedByList } from '#plan/links/record-links.ts';
import { isBoardKindShown } from '#plan/settings/test-features.ts';

/** The sides of the application that can list a board: the one for doing, the one for planning, or both. */
export type BoardSide = 'do' | 'plan' | 'both';

/** The goal, project or list that a board stands for. */
export function boardRecord(
  plan: PlanDocument,
  board: BoardRef | undefined,
): (BoardFields & { id: string }) | undefined {
  switch (board?.kind) {
    case 'goal':
      return recordById(plan.goals, board.id);
    case 'project':
      return recordById(plan.projects, board.id);
    case 'list':
      return recordById(plan.lists, board.id);
    default:
      return undefined;
  }
}

/** The kind of the board with an id. */
export function boardKindOf(plan: PlanDocument, id: string): BoardKind {
  if (recordById(plan.goals, id)) return 'goal';
  return recordById(plan.projects, id) ? 'project' : 'list';
}

/** What the board with an id is called. */
export function boardTitleOf(plan: PlanDocument, id: string): string {
  const titled = recordById(plan.goals, id) ?? recordById(plan.projects, id);
  return titled?.title ?? recordById(plan.lists, id)?.name ?? 'that list';
}

/** The calendar that a board is linked to, while its calendar feature is on. */
export function linkedCalendarId(record: Pick<BoardFields, 'calendarId' | 'features'>): string | undefined {
  return (record.features?.includes('calendar') && record.calendarId) || undefined;
}

/** The calendar of a board, when the plan has that calendar. */
export function calendarOfRoot(plan: PlanDocument, kind: BoardKind, id: string): string | undefined {
  const record = boardRecord(plan, { kind, id });
  return record && recordById(plan.calendar?.sources, linkedCalendarId(record))?.id;
}

/** Positions of boards and folders in the order that the person gave the sidebar. */
export const sidebarPositions = derived(
  (plan): ReadonlyMap<string, number> =>
    new Map((plan.settings.boardOrder ?? []).map((id, position) => [id, position])),
);

function entryOf(kind: BoardKind, name: string, record: Goal | PlanList): BoardEntry {
  return {
    id: record.id,
    kind,
    route: kind,
    name,
    glyph: record.glyph,
    hue: record.hue,
    calendarId: linkedCalendarId(record),
    pillarId: record.pillarId,
    order: record.order ?? 0,
    hidden: false,
    folderId: record.folderId ?? undefined,
    archivedAt: record.archivedAt,
  };
}

function entryOfList(list: PlanList): BoardEntry {
  return {
    ...entryOf('list', list.name, list),
    glyph: list.glyph ?? (list.isInbox ? '📥' : undefined),
    hidden: list.isDefault && !list.isInbox,
    goalId: list.servesGoalId,
  };
}

const allBoards = derived((plan): readonly BoardEntry[] => {
  const positions = sidebarPositions(plan);
  // An archived goal can be brought back whatever its status, so it stays among the archived boards.
  const goals = plan.goals.filter((goal) => goal.status === 'active' || goal.archivedAt);
  const boards = [
    ...goals.map((goal) => entryOf('goal', goal.title, goal)),
    ...(plan.lists ?? []).map(entryOfList),
  ];
  return boards.sort((a, b) => {
    const placeA = positions.get(a.id) ?? Number.POSITIVE_INFINITY;
    const placeB = positions.get(b.id) ?? Number.POSITIVE_INFINITY;
    if (placeA !== placeB) return placeA - placeB;
    if (a.kind !== b.kind) return a.kind === 'goal' ? -1 : 1;
    return a.order - b.order || a.name.localeCompare(b.name);
  });
});

/** The boards in sidebar order: active goals and lists, or all that are archived. */
export function listBoards(
  plan: PlanDocument,
  options: { archived?: boolean | undefined; includeHidden?: boolean | undefined } = {},
): BoardEntry[] {
  return allBoards(plan).filter(
    (board) =>
      Boolean(board.archivedAt) === Boolean(options.archived) && (options.includeHidden || !board.hidden),
  );
}

/** Whether the sidebar always shows a board, never does, or only while the board holds something ("auto"). */
export function boardShowMode(plan: PlanDocument, board: BoardRef): 'show' | 'hide' | 'auto' {
  const chosen = plan.settings.boardShow?.[board.id];
  if (chosen === 'show' || chosen === 'hide' || chosen === 'auto') return chosen;
  return board.kind === 'list' && recordById(plan.lists, board.id)?.isInbox ? 'auto' : 'show';
}

/** The open tasks on each list. */
export const openTasksByList = derivedGroups(
  'tasks',
  () =>
    ({ status, listId }) =>
      status === 'open' ? [listId] : [],
);

const notesByPlace = derivedGroups(
  'notes',
  () =>
    ({ attachedToId }) =>
      attachedToId ? [attachedToId] : [],
);

/** The lists that are part of each board: a list itself, and those of a goal or project. */
const listsByBoard = derivedGroups('lists', () => ({ id, goalId, projectId }) => [
  id,
  ...[goalId, projectId].filter((board) => board !== null && board !== undefined),
]);

/** How many open tasks and notes a board holds. */
export function boardItemCount(plan: PlanDocument, { id }: Pick<BoardRef, 'id'>): number {
  const tasks = openTasksByList(plan);
  return (listsByBoard(plan).get(id) ?? []).reduce(
    (count, list) => count + (tasks.get(list.id)?.length ?? 0),
    notesByPlace(plan).get(id)?.length ?? 0,
  );
}

/** Whether the sidebar shows a board. */
export function boardVisible(plan: PlanDocument, board: BoardRef): boolean {
  if (!isBoardKindShown(plan, board)) return false;
  const mode = boardShowMode(plan, board);
  return mode === 'auto' ? boardItemCount(plan, board) > 0 : mode === 'show';
}

/** The side that a board was put on. */
export function boardSideOf(plan: PlanDocument, board: Pick<BoardRef, 'id'>): BoardSide {
  return plan.settings.boardSide?.[board.id] ?? 'do';
}

/** Whether a board is offered on a side; the side for doing offers every board. */
export function boardInSide(plan: PlanDocument, board: BoardRef, side: BoardSide): boolean {
  if (!isBoardKindShown(plan, board)) return false;
  if (side === 'do') return true;
  const own = boardSideOf(plan, board);
  return own === side || own === 'both';
}

/** What a board belongs to: the goal that it serves, else its pillar. */
export function boardAnchor(
  board: Pick<BoardEntry, 'goalId' | 'pillarId'>,
): { kind: 'goal' | 'pillar'; id: string } | { kind: 'none' } {
  if (board.goalId) return { kind: 'goal', id: board.goalId };
  if (board.pillarId) return { kind: 'pillar', id: board.pillarId };
  return { kind: 'none' };
}

/** The boards that serve a goal. */
export function boardsOfGoal(plan: PlanDocument, goalId: string): BoardEntry[] {
  return listBoards(plan).filter((board) => {
    const list = board.kind === 'list' ? recordById(plan.lists, board.id) : undefined;
    return list !== undefined && goalsServedByList(list).includes(goalId);
  });
}

/** The board that a task belongs to: its goal, else the project or goal whose hidden list it is on, else its list. */
export function rootOfTask(
  plan: PlanDocument,
  task: { goalId?: string | null; listId?: string | null },
): BoardRef | undefined {
  if (task.goalId) return { kind: 'goal', id: task.goalId };
  const list = recordById(plan.lists, task.listId);
  if (!list) return undefined;
  if (list.projectId && list.isDefault) return { kind: 'project', id: list.projectId };
  if (list.goalId) return { kind: 'goal', id: list.goalId };
  return { kind: 'list', id: list.id };
}
