import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';
import { onLeavePage } from '#shell/cells.ts';

/** What is typed in the form for a new event of a board. */
export interface BoardEventDraft {
  title: string;
  day: DayKey;
  time: ClockTime;
  minutes: number;
  /** The id that it gets at Google: whoever tries again makes no second one. */
  readonly newId: string;
}

/**
 * What the screens of boards remember from one drawing to the next, for as long as the application runs. What should
 * outlast a reload is in the plan or on the device.
 */
export interface BoardState {
  // Columns
  /** The column that a phone shows of each strip, by strip. */
  phoneColumnPick: Map<string, string>;
  /** The button for a new column whose name field is open, and what is typed there. */
  laneAdderOpen: string | undefined;
  laneAddText: string;
  /** The button for a new item whose field is open, and what is typed there. */
  columnAdderOpen: string | undefined;
  columnAdderText: string;
  columnAdderTitle: string;
  /** The column whose name is edited, and what is typed there once the person has begun. */
  laneNameOpen: string | undefined;
  laneNameText: string | undefined;
  /** The column whose settings open once it is drawn. */
  openLaneSettingsOnNextDraw: string | undefined;
  /** The column that is being dragged by its head. */
  draggedLaneId: string | undefined;
  /** The columns of list pages that show their done tasks. */
  listDoneOpen: Set<string>;

  // Events
  /** The board whose form for a new event is open. */
  boardEventFormFor: string | undefined;
  boardEventDraft: BoardEventDraft | undefined;
  boardEventSaving: boolean;
  boardEventError: string;

  // Page header and settings
  /** The layout whose filter panel is open. */
  filterPanelFor: string | undefined;
  /** The board whose settings open at a section after the next drawing. */
  settingsToOpen: { id: string; section: string } | undefined;
}

/** The one set of these. */
export const boardState: BoardState = {
  phoneColumnPick: new Map(),
  laneAdderOpen: undefined,
  laneAddText: '',
  columnAdderOpen: undefined,
  columnAdderText: '',
  columnAdderTitle: '',
  laneNameOpen: undefined,
  laneNameText: undefined,
  openLaneSettingsOnNextDraw: undefined,
  draggedLaneId: undefined,
  listDoneOpen: new Set(),
  boardEventFormFor: undefined,
  boardEventDraft: undefined,
  boardEventSaving: false,
  boardEventError: '',
  filterPanelFor: undefined,
  settingsToOpen: undefined,
};

/** Has the name of a column be a field, through all redraws until it is left; or, without a column, that of none. */
export function editLaneName(id: string | undefined): void {
  boardState.laneNameOpen = id;
  boardState.laneNameText = undefined;
}

/** Opens the settings of a board at a section after the next drawing. */
export function openSettingsAfterDraw(id: string, section: string): void {
  boardState.settingsToOpen = { id, section };
}

const phoneColumnsKey = 'orvane.phoneColumns';

/** How a phone shows the columns of a list: one under the other, or side by side. */
export type PhoneColumnsMode = 'rows' | 'columns';

export function phoneColumnsMode(): PhoneColumnsMode {
  return readStoredJson(phoneColumnsKey) === 'columns' ? 'columns' : 'rows';
}

export function setPhoneColumnsMode(mode: PhoneColumnsMode): void {
  writeStoredJson(phoneColumnsKey, mode);
}

onLeavePage(() => {
  Object.assign(boardState, {
    filterPanelFor: undefined,
    boardEventFormFor: undefined,
    boardEventDraft: undefined,
    boardEventError: '',
  });
});
