import type { BoardKind, BoardRef } from '#foundation/basic-types.ts';
import { reactive } from '#foundation/signals.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A setting of a goal. */
export interface GoalSetting {
  /** The heading above the setting. */
  group: string;
  label: string;
  blurb?: string;
  control: HTMLElement;
  wide?: boolean;
}

/** An entry in the history of a goal or project. */
export interface BoardHistoryEntry {
  /** A timestamp or a day. */
  at: string;
  kind: string;
  text: string;
  detail?: string;
}

/**
 * Functions for boards, registered by `rooms.ts`, because boards can't import the rooms above them. The optional ones
 * follow when their code has loaded, and those for Google Tasks are absent if the build can't reach Google.
 */
export interface BoardPieces {
  /** The settings for sharing a board or view. */
  shareSettingsPane?(
    store: PlanStore,
    item: { kind: BoardKind | 'view'; id: string; name: string },
  ): HTMLElement;
  /** The control that links a list to one in Google Tasks. */
  gtasksLinkControl?(store: PlanStore, kind: BoardKind, id: string): HTMLElement;
  /** Chooses a list in Google Tasks for a list that hasn't been created yet. */
  gtasksListPicker?(
    store: PlanStore,
    picked: string | undefined,
    onPick: (googleListId: string | undefined) => void,
  ): HTMLElement;
  /** Syncs a board with its list in Google Tasks now. */
  syncGtasksBoard?(store: PlanStore, kind: BoardKind, id: string): void;
  /** The settings of a goal. */
  goalSettingsSections?(store: PlanStore, goal: Goal): readonly GoalSetting[];
  /** When and how often the person works on a goal. */
  renderGoalPlan?(store: PlanStore, goal: Goal): HTMLElement;
  /** The start, the current state and the target of a goal. */
  renderGoalMeasure?(goal: Goal, options: { store: PlanStore }): HTMLElement;
  renderMilestoneEditor?(store: PlanStore, goalId: string): HTMLElement;
  /** The history of a goal or project, newest first. */
  boardHistoryEntries?(store: PlanStore, board: BoardRef): readonly BoardHistoryEntry[];
  /** The coming events of a board, with a form for new ones. */
  renderBoardEvents(store: PlanStore, boardId: string): HTMLElement;
  /** The buttons that mark a goal as someday or achieved, or delete it. */
  renderGoalVerbs?(store: PlanStore, goal: Goal, afterDelete: () => void): HTMLElement;
  /** The setting for when the Assistant asks the person about a board again. */
  checkInControl(store: PlanStore, kind: Exclude<BoardKind, 'list'>, id: string): HTMLElement;
  /** Starts a conversation with the Assistant about a goal or project. */
  talkItOver(kind: 'goal' | 'project', title: string): void;
  /** The number of other people with whom a board is shared. */
  sharedWith?(board: BoardRef): number;
}

/** The registered functions. */
export const boardPieces = reactive({} as BoardPieces);

export function registerBoardPieces(added: Partial<BoardPieces>): void {
  Object.assign(boardPieces, added);
}
