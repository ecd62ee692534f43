import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';
import { Changes, noteRead, RememberedMap, RememberedSet, remembered } from '#foundation/reads.ts';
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
 * What the screens of boards remember for as long as the application runs, and are drawn from. What should outlast a reload
 * is in the plan or on the device.
 */
export interface BoardState {
  /** The button for a new column whose name field is open. */
  laneAdderOpen: string | undefined;
  /** The button for a new item whose field is open. */
  columnAdderOpen: string | undefined;
  /** The board whose form for a new event is open. */
  boardEventFormFor: string | undefined;
  boardEventSaving: boolean;
  boardEventError: string;
  /** The layout whose filter panel is open. */
  filterPanelFor: string | undefined;
}

/** The one set of these. */
export const boardState = remembered<BoardState>({
  laneAdderOpen: undefined,
  columnAdderOpen: undefined,
  boardEventFormFor: undefined,
  boardEventSaving: false,
  boardEventError: '',
  filterPanelFor: undefined,
});

/** The column that a phone shows of each strip, by strip. */
export const phoneColumnPick = new RememberedMap<string, string>();

/** The columns of list pages that show their done tasks. */
export const listDoneOpen = new RememberedSet<string>();

/**
 * What the person is at in a field or with the pointer. The element that they do it in shows it by itself: nothing is drawn
 * for it, but what is drawn meanwhile begins with it.
 */
export interface BoardDrafts {
  /** What is typed for a new column, and for a new item. */
  laneAddText: string;
  columnAdderText: string;
  columnAdderTitle: string;
  /** The column whose name is edited, and what is typed there once the person has begun. */
  laneNameOpen: string | undefined;
  laneNameText: string | undefined;
  boardEvent: BoardEventDraft | undefined;
  /** The column that is being dragged by its head. */
  draggedLaneId: string | undefined;
}

/** The one set of these. */
export const boardDrafts: BoardDrafts = {
  laneAddText: '',
  columnAdderText: '',
  columnAdderTitle: '',
  laneNameOpen: undefined,
  laneNameText: undefined,
  boardEvent: undefined,
  draggedLaneId: undefined,
};

/** Has the name of a column be a field, through all redraws until it is left; or, without a column, that of none. */
export function editLaneName(id: string | undefined): void {
  boardDrafts.laneNameOpen = id;
  boardDrafts.laneNameText = undefined;
}

/** Something that is to open once what it belongs to is drawn. That takes it, and is not drawn again for it. */
class ToOpen<Asked> {
  readonly #asking = new Changes();
  #asked: Asked | undefined;

  ask(asked: Asked): void {
    this.#asked = asked;
    this.#asking.note();
  }

  get asked(): Asked | undefined {
    noteRead(this.#asking);
    return this.#asked;
  }

  take(): void {
    this.#asked = undefined;
  }
}

/** The column whose settings are to open. */
export const laneSettingsToOpen = new ToOpen<string>();

/** The board whose settings are to open, and the section of them. */
export const boardSettingsToOpen = new ToOpen<{ readonly id: string; readonly section: string }>();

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
    boardEventError: '',
  });
  boardDrafts.boardEvent = undefined;
});
