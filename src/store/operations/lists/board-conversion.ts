import type { BoardKind, BoardRef, DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { BoardFields, PlanList } from '#plan/document/board-types.ts';
import { assignChanges, type Changes } from '#plan/document/record-fields.ts';
import { sortedPillars } from '#plan/goals/pillars.ts';
import { pillarFields, pillarIdsOf } from '#plan/links/record-links.ts';
import { boardRecord, boardTitleOf } from '#plan/lists/board-reads.ts';
import { moveBoardReferences } from '#plan/lists/board-references.ts';
import { defaultListFor, isUnfiled } from '#plan/lists/inbox.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** What a board can bring along when it becomes another kind; each kind of board has only some of it. */
interface ConvertedBoard extends BoardFields {
  id: string;
  pillarId?: string | null;
  pillarIds?: string[];
  order?: number;
  createdAt?: DayKey;
  targetDate?: DayKey | null;
  context?: string;
  plan?: string;
  description?: string;
  why?: string;
  outcome?: string;
  definitionOfDone?: string;
}

const lookFields = ['lanes', 'glyph', 'hue', 'folderId'] as const;
const linkFields = ['gtaskListId', 'gtaskSyncedAt', 'gtaskLinkedAt', 'features', 'calendarId'] as const;
const keptFields = [
  ...lookFields,
  ...linkFields,
  'archivedAt',
  'tags',
  'spaceId',
  'notify',
  'outsideZones',
] as const;

type KeptFields = Pick<BoardFields, (typeof keptFields)[number]>;

function keptBy(board: BoardFields): KeptFields {
  const kept = keptFields.filter((field) => board[field] !== undefined);
  return structuredClone(Object.fromEntries(kept.map((field) => [field, board[field]])));
}

const without = <Field extends string>(fields: readonly Field[]) =>
  Object.fromEntries(fields.map((field) => [field, undefined])) as Record<Field, undefined>;

/**
 * Gives a new list the tasks of a goal that lie where new tasks of goals land; those filed on other lists stay there.
 */
function gatherTasks(store: PlanStore, goalId: string, listId: string): void {
  for (const task of store.data.tasks) {
    if (task.goalId === goalId && isUnfiled(store.data, task)) store.edit(task).listId = listId;
  }
}

/** Makes the goal or project that a board becomes. Its tasks stay on a list, which is hidden from then on. */
function makeOwner(
  store: PlanStore,
  kind: 'goal' | 'project',
  board: ConvertedBoard,
  title: string,
  list: PlanList,
): BoardRef {
  const pillarId = board.pillarId ?? sortedPillars(store.data)[0]?.id ?? null;
  const common = {
    ...keptBy(board),
    title,
    why: board.why ?? board.description ?? '',
    status: 'active' as const,
    targetDate: board.targetDate ?? null,
    createdAt: board.createdAt ?? todayKey(),
    order: board.order ?? 0,
    ...(board.context && { context: board.context }),
  };
  const id = store.id(kind === 'goal' ? 'g' : 'pr');
  if (kind === 'goal') {
    const outcome = board.definitionOfDone;
    store.data.goals.push({
      ...common,
      id,
      pillarId,
      measure: { kind: 'binary', done: false },
      ...(outcome && { outcome }),
    });
    for (const task of store.data.tasks)
      if (task.listId === list.id && !task.goalId) store.edit(task).goalId = id;
  } else {
    const definitionOfDone = board.outcome ?? '';
    store.data.projects.push({ ...common, id, pillarId: pillarId ?? '', goalId: null, definitionOfDone });
  }
  assignChanges<Changes<PlanList>>(list, {
    ...without([...lookFields, ...linkFields]),
    // Quick capture must not add to a list that nobody sees any more.
    isCapture: undefined,
    name: title,
    isDefault: true,
    goalId: kind === 'goal' ? id : null,
    projectId: kind === 'project' ? id : null,
  });
  if (kind === 'goal') delete list.servesGoalId;
  return { kind, id };
}

/** Turns the hidden list of a goal or project into a visible one that looks like the board. */
function showList(board: ConvertedBoard, name: string, list: PlanList): BoardRef {
  const { outcome, definitionOfDone, why, plan } = board;
  // A list that has been a goal before still has the description from which the goal took its why.
  const written = new Set([list.description, outcome, definitionOfDone, why, plan].filter(Boolean));
  assignChanges<Changes<PlanList>>(list, {
    ...without(keptFields),
    ...keptBy(board),
    ...pillarFields(pillarIdsOf(board)),
    name,
    description: [...written].join('\n\n') || undefined,
    order: board.order ?? 0,
    isDefault: false,
    goalId: null,
    projectId: null,
  });
  return { kind: 'list', id: list.id };
}

/** Turning a board into one of another kind. */
export const boardConversionOperations = {
  /**
   * Turns a list, goal or project into another kind, with its tasks, columns, notes and name. Returns the board that it
   * has become. The Inbox stays a list.
   */
  convertBoard(this: PlanStore, kind: BoardKind, id: string, newKind: BoardKind): BoardRef {
    const from: BoardRef = { kind, id };
    const board: ConvertedBoard | undefined = boardRecord(this.data, from);
    const own = kind === 'list' ? recordById(this.data.lists, id) : undefined;
    if (!board || kind === newKind || own?.isInbox) return from;
    const name = boardTitleOf(this.data, id).trim() || 'List';

    return this.batch(`Changed what ${name} is`, () => {
      this.editAll();
      const list =
        recordById(this.data.lists, own?.id) ??
        defaultListFor(this.data, { type: kind as 'goal' | 'project', id, name });
      if (kind === 'goal') gatherTasks(this, id, list.id);
      const to =
        newKind === 'list' ? showList(board, name, list) : makeOwner(this, newKind, board, name, list);
      moveBoardReferences(this.data, { from, to, listId: list.id }, new Date().toISOString());
      // The board lives on as another kind, so nothing goes to the trash.
      this.discard(() => {
        if (kind === 'goal') this.deleteGoal(id);
        if (kind === 'project') this.deleteProject(id);
      });
      return to;
    });
  },
};
