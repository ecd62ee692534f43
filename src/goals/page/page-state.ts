import { Remembered } from '#foundation/reads.ts';
import { drawNow } from '#foundation/ui/following.ts';
import { afterTwoFrames } from '#foundation/ui/frames.ts';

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

/** On narrower screens the details stand below all goals. */
const detailsBelowQuery = '(width <= 68.75em)';

/** Shows the details of a goal, and has them seen. */
export function selectGoal(id: string): void {
  selectedGoalId.value = id;
  if (!window.matchMedia(detailsBelowQuery).matches) return;
  afterTwoFrames(() => document.querySelector('.goal-side')?.scrollIntoView({ block: 'start' }));
}

/** Puts the details away; the person is back at the goal that they belonged to. */
export function clearSelection(): void {
  const id = selectedGoalId.value;
  selectedGoalId.value = undefined;
  drawNow();
  const row = id && document.querySelector(`.goal-line[data-record="${CSS.escape(`vision:${id}`)}"]`);
  if (row) row.querySelector<HTMLElement>('.goal-line-name')?.focus();
}
