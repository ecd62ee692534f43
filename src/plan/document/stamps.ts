import type { IsoTime } from '#foundation/basic-types.ts';

/**
 * The time stamp of a change that is made now. It is always later than the stamp it replaces, even if a device with a
 * fast clock left that one. Otherwise a merge would take the older version for the newer one.
 */
export function stampAfter(old: unknown, now: IsoTime): IsoTime {
  const replaced = typeof old === 'string' ? Date.parse(old) : Number.NaN;
  return replaced >= Date.parse(now) ? new Date(replaced + 1).toISOString() : now;
}

/** The time this many milliseconds before another one. */
export function shortlyBefore(time: IsoTime | number, ms: number): IsoTime {
  return new Date(new Date(time).getTime() - ms).toISOString();
}
