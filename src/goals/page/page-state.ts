import { Signal } from '#foundation/signals.ts';
import { drawNow } from '#foundation/ui/redraw.ts';

/** The id of the goal whose details are shown beside the list. */
export const selectedGoalId = new Signal<string | undefined>(undefined);

/** An open field for the name of a new goal or column. */
export interface OpenAdder {
  /** The place of the field: a category of goals, the id of a column, or "column" for a new column. */
  readonly place: string;
  /** The text that was typed so far. */
  text: string;
}

/** The open field. There is at most one on the page. */
export const openAdder = new Signal<OpenAdder | undefined>(undefined);

/** Closes the details, and returns the focus to the row of their goal. */
export function clearSelection(): void {
  const id = selectedGoalId.value;
  selectedGoalId.value = undefined;
  drawNow();
  const row = id && document.querySelector(`.goal-line[data-record="${CSS.escape(`vision:${id}`)}"]`);
  if (row) row.querySelector<HTMLElement>('.goal-line-name')?.focus();
}
