import { Remembered } from '#foundation/reads.ts';

/** A field on the Vision board in which something is named that is to be added. */
export interface BoardField {
  /** The cell that it stands in, or "column" for a new column. */
  readonly place: string;
  /** What was typed so far. */
  text: string;
}

/** The open field of the Vision board; there is one at most. */
export const boardField = new Remembered<BoardField | undefined>(undefined);
