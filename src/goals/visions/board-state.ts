import { Remembered } from '#foundation/reads.ts';
import { drawNow } from '#foundation/ui/following.ts';

/** A field on the Vision board in which something is named that is to be added. */
export interface BoardField {
  /** The cell that it stands in, or "column" for a new column. */
  readonly place: string;
  /** What was typed so far. */
  text: string;
}

/** The open field of the Vision board; there is one at most. */
export const boardField = new Remembered<BoardField | undefined>(undefined);

/** Says of a button that it opens the field of a place. */
export function opensBoardField<Button extends HTMLElement>(button: Button, place: string): Button {
  button.dataset.opens = place;
  return button;
}

/** Goes on at the button that opens the field of a place, which comes back in place of the field. */
export function focusFieldOpener(place: string): void {
  drawNow();
  document.querySelector<HTMLElement>(`[data-opens="${CSS.escape(place)}"]`)?.focus();
}
