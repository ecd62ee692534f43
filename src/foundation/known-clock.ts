let isRight = (): boolean => true;

/** Sets the function that tells whether the clock of this device is known to be right. Without one, it counts as right. */
export function askOfClock(ask: () => boolean): void {
  isRight = ask;
}

/** Whether the clock of this device is known to be right. Otherwise, nothing may be removed because it seems to be old. */
export const isClockKnown = (): boolean => isRight();
