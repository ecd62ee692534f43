import { Remembered } from '#foundation/reads.ts';

/**
 * The id of the widget whose settings are open. Null after the person has closed them, and undefined while none was
 * chosen.
 */
export const openWidget = new Remembered<number | null | undefined>(undefined);
