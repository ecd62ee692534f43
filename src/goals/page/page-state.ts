import { Remembered } from '#foundation/reads.ts';
import { drawNow } from '#foundation/ui/following.ts';

/** The goal whose details stand beside the others. */
export const selectedGoalId = new Remembered<string | undefined>(undefined);

/** A field on the page in which something is named that is to be added. */
export interface OpenAdder {
  /** Where it stands: a box, the id of a column, or "column" for a new one. */
  readonly place: string;
  /** What was typed so far. */
  text: string;
}

/** The open field of the page; there is one at most. */
export const openAdder = new Remembered<OpenAdder | undefined>(undefined);

/** Puts the details away; the person is back at the goal that they belonged to. */
export function clearSelection(): void {
  const id = selectedGoalId.value;
  selectedGoalId.value = undefined;
  drawNow();
  const row = id && document.querySelector(`.goal-line[data-record="${CSS.escape(`vision:${id}`)}"]`);
  if (row) row.querySelector<HTMLElement>('.goal-line-name')?.focus();
}
