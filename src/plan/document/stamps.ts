import type { IsoTime } from '#foundation/basic-types.ts';

/**
 * The stamp of a change that was made now. It is later than the stamp it replaces, which a device with a fast clock
 * may have left: else a merge would take the older version for the newer.
 */
export function stampAfter(old: unknown, now: IsoTime): IsoTime {
  const replaced = typeof old === 'string' ? Date.parse(old) : Number.NaN;
  return replaced >= Date.parse(now) ? new Date(replaced + 1).toISOString() : now;
}

/** The moment so many milliseconds before a time. */
export function shortlyBefore(time: IsoTime | number, ms: number): IsoTime {
  return new Date(new Date(time).getTime() - ms).toISOString();
}

/** The last moment that is over: an edit made from now on is stamped later. */
export const lastMoment = (time: IsoTime | number = Date.now()): IsoTime => shortlyBefore(time, 1);
