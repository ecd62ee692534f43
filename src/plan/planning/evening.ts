const eveningStart = 17 * 60;

/** Whether a minute of the day is in the evening, when planning is about the next day. */
export function isEvening(minute: number): boolean {
  return minute >= eveningStart;
}
