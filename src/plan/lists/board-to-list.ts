import type { DayKey } from '#foundation/basic-types.ts';
import type { BoardFields, PlanList } from '#plan/document/board-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import { pillarFields, pillarIdsOf } from '#plan/links/record-links.ts';

/** What a board can bring along when it becomes another kind; each kind of board has only some of it. */
export interface ConvertedBoard extends BoardFields {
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

/** The fields by which a board is recognised. */
export const lookFields = ['lanes', 'glyph', 'hue', 'folderId'] as const;
/** The fields that connect a board to calendars and to Google. */
export const linkFields = [
  'gtaskListId',
  'gtaskSyncedAt',
  'gtaskLinkedAt',
  'features',
  'calendarId',
] as const;
/** The fields that a board keeps, whatever kind it becomes. */
export const keptFields = [
  ...lookFields,
  ...linkFields,
  'archivedAt',
  'tags',
  'spaceId',
  'notify',
  'outsideZones',
] as const;

type KeptFields = Pick<BoardFields, (typeof keptFields)[number]>;

/** What a board keeps, whatever kind it becomes. */
export function keptBy(board: BoardFields): KeptFields {
  const kept = keptFields.filter((field) => board[field] !== undefined);
  return structuredClone(Object.fromEntries(kept.map((field) => [field, board[field]])));
}

/** What turns the hidden list of a goal or project into a visible one that looks like the board. */
export function shownListFields(board: ConvertedBoard, name: string, list: PlanList): Changes<PlanList> {
  const { outcome, definitionOfDone, why, plan } = board;
  // A list that has been a goal before still has the description from which the goal took its why.
  const written = new Set([list.description, outcome, definitionOfDone, why, plan].filter(Boolean));
  return {
    ...keptBy(board),
    ...pillarFields(pillarIdsOf(board)),
    name,
    description: [...written].join('\n\n') || undefined,
    order: board.order ?? 0,
    isDefault: false,
    goalId: null,
    projectId: null,
  };
}
