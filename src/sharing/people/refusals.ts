import { ChangeSignal, noteRead } from '#foundation/reads.ts';

// A menu shows at once what was chosen in it. When the account has refused that, nothing has changed that would draw it
// anew.
const refusals = new ChangeSignal();

/** Has what is being drawn shown anew once the account has refused something. */
export const noteRefusals = (): void => noteRead(refusals);

/** Shows again what holds, after the account has refused something. */
export const showWhatHolds = (): void => refusals.note();
