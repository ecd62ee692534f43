import { Remembered } from '#foundation/reads.ts';

/** The widget whose settings are open; `null` when the person has closed them, undefined while none was chosen. */
export const openWidget = new Remembered<number | null | undefined>(undefined);
