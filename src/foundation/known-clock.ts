let isRight = (): boolean => true;

/** Sets the function that tells whether the clock of this device is known to be right. By default, it is. */
export function setClockCheck(ask: () => boolean): void {
  isRight = ask;
}

/** Whether the clock of this device is known to be right. Otherwise, nothing may be removed for seeming old. */
export const isClockKnown = (): boolean => isRight();
