import type { BoardKind, DayKey, Impact, IsoTime, ItemLink } from '#foundation/basic-types.ts';
import type { RuleGroup } from './rule-types.ts';
import type { SchedulingPreference } from './task-types.ts';

/** A column of a board, or a row that crosses its columns. */
export interface Lane {
  id: string;
  name: string;
  order: number;
  /**
   * The strip of columns it belongs to: "main" (the default), "band" or "notes". "<strip>~band" holds the rows that
   * cross the columns of a strip.
   */
  slot?: string;
  /** The rule by which the lane collects tasks by itself; absent on a plain lane. */
  rule?: string;
  filter?: RuleGroup;
  /** Done tasks gather here. */
  done?: true;
  /** The lane stays visible beside the groups when the board is grouped by something else. */
  beside?: true;
}

/** Link of a board or pillar to a Google Tasks list. */
export interface GtaskBoardLink {
  gtaskListId?: string | null;
  gtaskSyncedAt?: IsoTime | null;
  gtaskLinkedAt?: IsoTime;
  gtaskUnlinkedAt?: IsoTime;
}

/** Fields that every board carries, whichever kind of record it is. */
export interface BoardFields extends GtaskBoardLink {
  lanes?: Lane[];
  glyph?: string;
  hue?: number;
  folderId?: string | null;
  features?: string[];
  calendarId?: string | null;
  notify?: boolean;
  archivedAt?: IsoTime;
  tags?: string[];
  spaceId?: string;
  /** False: its tasks are scheduled inside its dedicated zones only. */
  outsideZones?: false;
  schedPref?: SchedulingPreference | null;
  hideIn?: string[];
  excludeFromViews?: boolean;
  updatedAt?: IsoTime;
}

/** Values that new tasks on a list start with. */
export interface TaskDefaults {
  impact?: Impact;
  estimateMin?: number;
  day?: string;
}

/** A list of tasks, shown as a board. */
export interface PlanList extends BoardFields {
  id: string;
  name: string;
  pillarId: string | null;
  pillarIds?: string[];
  /** Set on the hidden default list of a goal. */
  goalId: string | null;
  /** The project to which the list belongs, or that has become this list. */
  projectId: string | null;
  servesGoalId?: string;
  isDefault: boolean;
  isInbox: boolean;
  /** The list that quick capture fills. */
  isCapture?: boolean;
  order: number;
  createdAt: DayKey;
  description?: string;
  taskDefaults?: TaskDefaults | null;
  someday?: true;
  /** Shown only on its own page. */
  secluded?: true;
  offBalance?: true;
  links?: ItemLink[];
  /** The day by which everything on the list should be done. Stored plans can have one, but no screen sets it. */
  deadline?: DayKey | null;
  targetDate?: DayKey | null;
}

/** A sidebar folder of boards; folders nest. */
export interface BoardFolder {
  id: string;
  name: string;
  hue?: number;
  order: number;
  open?: boolean;
  parentId?: string;
}

/** A sidebar folder of the person's own views. */
export interface ViewFolder {
  id: string;
  name: string;
  hue?: number;
  order: number;
  open?: boolean;
}

/** A part of the plan that can be looked at alone, such as work. */
export interface Space {
  id: string;
  name: string;
  hue: number;
  order: number;
  createdAt: IsoTime;
  updatedAt?: IsoTime;
}

/** One board as the sidebar and pickers see it. */
export interface BoardEntry {
  id: string;
  kind: BoardKind;
  route: BoardKind;
  name: string;
  glyph?: string | undefined;
  hue?: number | undefined;
  calendarId?: string | undefined;
  pillarId: string | null;
  order: number;
  hidden: boolean;
  folderId?: string | undefined;
  archivedAt?: IsoTime | undefined;
  goalId?: string | undefined;
}
