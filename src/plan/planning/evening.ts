const eveningStart = 17 * 60;

/** Whether a minute of the day lies in its evening, when planning is about the next one. */
export function isEvening(minute: number): boolean {
  return minute >= eveningStart;
}
