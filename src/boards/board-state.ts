import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { readStoredText, writeStoredText } from '#foundation/device-storage.ts';
import { reactive, SignalMap, SignalSet, Trigger, track } from '#foundation/signals.ts';
import { onLeavePage } from '#shell/shell-state.ts';

/** The content of the form for a new event of a board. */
export interface BoardEventDraft {
  title: string;
  day: DayKey;
  time: ClockTime;
  minutes: number;
  /**
   * The id that the event will have at Google. It stays the same, so that a second try doesn't create the event twice.
   */
  readonly newId: string;
}

/**
 * What the screens of boards remember until the application is reloaded. What must survive a reload is stored in the
 * plan or on the device.
 */
export interface BoardState {
  /** The key of the button for new columns whose name field is open. */
  laneAdderOpen: string | undefined;
  /** The key of the button for new items whose text field is open. */
  columnAdderOpen: string | undefined;
  /** The id of the board whose form for a new event is open. */
  boardEventFormFor: string | undefined;
  boardEventSaving: boolean;
  boardEventError: string;
  /** The id of the layout whose filter panel is open. */
  filterPanelFor: string | undefined;
}

/** The only instance. */
export const boardState = reactive<BoardState>({
  laneAdderOpen: undefined,
  columnAdderOpen: undefined,
  boardEventFormFor: undefined,
  boardEventSaving: false,
  boardEventError: '',
  filterPanelFor: undefined,
});

/** For each strip, the id of the column that a phone shows. */
export const phoneColumnPick = new SignalMap<string, string>();

/** The keys of the columns on list pages that currently show their done tasks. */
export const listDoneOpen = new SignalSet<string>();

/**
 * What the person is typing or dragging. The element itself already shows it, so a change causes no redraw. But if the
 * element is redrawn for another reason, it starts with these values.
 */
export interface BoardDrafts {
  /** The text in the fields for a new column and a new item. */
  laneAddText: string;
  columnAdderText: string;
  columnAdderTitle: string;
  /** The id of the column whose name is being edited, and the typed text once there is some. */
  laneNameOpen: string | undefined;
  laneNameText: string | undefined;
  boardEvent: BoardEventDraft | undefined;
  /** The id of the column that is being dragged by its head. */
  draggedLaneId: string | undefined;
}

/** The only instance. */
export const boardDrafts: BoardDrafts = {
  laneAddText: '',
  columnAdderText: '',
  columnAdderTitle: '',
  laneNameOpen: undefined,
  laneNameText: undefined,
  boardEvent: undefined,
  draggedLaneId: undefined,
};

/**
 * Turns the name of a column into a text field, which survives redraws until it is left. Without an id, no name is
 * edited.
 */
export function editLaneName(id: string | undefined): void {
  boardDrafts.laneNameOpen = id;
  boardDrafts.laneNameText = undefined;
}

/** A request to open something as soon as its owner is drawn. The owner takes the request, which doesn't redraw it. */
class ToOpen<Asked> {
  readonly #asking = new Trigger();
  #asked: Asked | undefined;

  ask(asked: Asked): void {
    this.#asked = asked;
    this.#asking.note();
  }

  get asked(): Asked | undefined {
    track(this.#asking);
    return this.#asked;
  }

  take(): void {
    this.#asked = undefined;
  }
}

/** Requests to open the settings of a column, by its id. */
export const laneSettingsToOpen = new ToOpen<string>();

/** Requests to open the settings of a board at a section. */
export const boardSettingsToOpen = new ToOpen<{ readonly id: string; readonly section: string }>();

const phoneColumnsKey = 'orvane.phoneColumns';

/** How a phone shows the columns of a list: one below the other, or side by side. */
export type PhoneColumnsMode = 'rows' | 'columns';

export function phoneColumnsMode(): PhoneColumnsMode {
  return readStoredText(phoneColumnsKey) === 'columns' ? 'columns' : 'rows';
}

export function setPhoneColumnsMode(mode: PhoneColumnsMode): void {
  writeStoredText(phoneColumnsKey, mode);
}

onLeavePage(() => {
  Object.assign(boardState, {
    filterPanelFor: undefined,
    boardEventFormFor: undefined,
    boardEventError: '',
  });
  boardDrafts.boardEvent = undefined;
});
