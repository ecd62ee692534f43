import type { BoardKind, BoardRef } from '#foundation/basic-types.ts';
import { remembered } from '#foundation/reads.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { TaskLens } from '#plan/document/rule-types.ts';
import type { ViewHost } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Something that can be set about a goal. */
export interface GoalSetting {
  /** The heading under which it stands. */
  group: string;
  label: string;
  blurb?: string;
  control: HTMLElement;
  wide?: boolean;
}

/** Something that has happened to a goal or project. */
export interface BoardHistoryEntry {
  /** A moment or a day. */
  at: string;
  kind: string;
  text: string;
  detail?: string;
}

/** What other rooms give to boards. What none has given is not offered. */
export interface BoardPieces {
  /** The lists, tasks, habits and notes that are linked to a goal, in columns. */
  renderGoalColumns(
    store: PlanStore,
    goalId: string,
    host: ViewHost | undefined,
    lens?: TaskLens,
  ): HTMLElement;
  /** How something is shared with others, for its settings. */
  shareSettingsPane(
    store: PlanStore,
    item: { kind: BoardKind | 'view'; id: string; name: string },
  ): HTMLElement;
  /** Keeps the tasks of a board the same as those of a list in Google Tasks. */
  gtasksLinkControl(store: PlanStore, kind: BoardKind, id: string): HTMLElement;
  /** Chooses the list in Google Tasks for a list that is still to be made. */
  gtasksListPicker(
    store: PlanStore,
    picked: string | undefined,
    onPick: (googleListId: string | undefined) => void,
  ): HTMLElement;
  /** Brings a board and its list in Google Tasks up to date at once. */
  syncGtasksBoard(store: PlanStore, kind: BoardKind, id: string): void;
  /** What can be set about a goal, part by part. */
  goalSettingsSections(store: PlanStore, goal: Goal): readonly GoalSetting[];
  /** When and how often a goal is worked on. */
  renderGoalPlan(store: PlanStore, goal: Goal): HTMLElement;
  /** Where a goal began, where it stands and where it leads. */
  renderGoalMeasure(goal: Goal, options: { store: PlanStore }): HTMLElement;
  renderMilestoneEditor(store: PlanStore, goalId: string): HTMLElement;
  /** What has happened to a goal or project, the newest first. */
  boardHistoryEntries(store: PlanStore, board: BoardRef): readonly BoardHistoryEntry[];
  /** What is coming up for a board on the calendar, with the way to add more. */
  renderBoardEvents(store: PlanStore, boardId: string): HTMLElement;
  /** Makes a goal a someday goal or an achieved one, or deletes it. */
  renderGoalVerbs(store: PlanStore, goal: Goal, afterDelete: () => void): HTMLElement;
  /** When the Assistant comes back to the person about a board. */
  checkInControl(store: PlanStore, kind: Exclude<BoardKind, 'list'>, id: string): HTMLElement;
  /** Begins to talk with the Assistant about a goal or project. */
  talkItOver(kind: 'goal' | 'project', title: string): void;
  /** How many others a board is shared with. */
  sharedWith(board: BoardRef): number;
}

/** The pieces there are. */
export const boardPieces = remembered<Partial<BoardPieces>>({});

/** Registers pieces of boards. */
export function registerBoardPieces(added: Partial<BoardPieces>): void {
  Object.assign(boardPieces, added);
}
