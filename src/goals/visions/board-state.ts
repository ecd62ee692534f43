import { Signal } from '#foundation/signals.ts';

/** An open field for the name of a new goal or column. */
export interface BoardField {
  /** The cell of the field, or "column" for a new column. */
  readonly place: string;
  /** The text that was typed so far. */
  text: string;
}

/** The open field. There is at most one on the Vision board. */
export const boardField = new Signal<BoardField | undefined>(undefined);
