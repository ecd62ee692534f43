import { ChangeSignal, noteRead } from '#foundation/reads.ts';

// A select menu shows the new choice at once. If the server refuses the change, the data stays the same and nothing
// would redraw the menu. This signal does.
const refusals = new ChangeSignal();

/** Called while drawing a control that must be redrawn after a refusal. */
export const noteRefusals = (): void => noteRead(refusals);

/** Redraws these controls, so that they show the stored state again. */
export const showWhatHolds = (): void => refusals.note();
