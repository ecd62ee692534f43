import { reasonOf } from '#cloud/sharing/refusal-words.ts';
import { Trigger, track } from '#foundation/signals.ts';
import { showPlainToast } from '#foundation/ui/toasts.ts';

// A select menu shows the new choice at once. If the server refuses the change, the data stays the same and nothing
// would redraw the menu. This signal does.
const refusals = new Trigger();

/** Called while drawing a control that must be redrawn after a refusal. */
export const noteRefusals = (): void => track(refusals);

/** Redraws these controls, so that they show the stored state again. */
export const showWhatHolds = (): void => refusals.note();

/** Shows the stored state again, and why a change was refused. */
export function sayRefused(failure: unknown): void {
  showWhatHolds();
  showPlainToast(reasonOf(failure));
}
