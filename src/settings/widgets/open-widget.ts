import { Signal } from '#foundation/signals.ts';

/**
 * The id of the widget whose settings are open. Null after the person has closed them, and undefined while none was
 * chosen.
 */
export const openWidget = new Signal<number | null | undefined>(undefined);
