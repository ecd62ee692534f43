import type { MinuteStamp } from '#foundation/basic-types.ts';
import { addDays, localDateKey, stampOf, stampToLocalDate } from '#foundation/dates.ts';
import { readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';
import type { ReminderOccurrence } from '#plan/reminders/reminder-occurrence.ts';

/** The alarms that were set on this phone: the key of each reminder, and when it rings or has rung. */
type GivenAlarms = Readonly<Record<string, MinuteStamp>>;

const givenKey = 'orvane.alarms.given.v1';
/** How many days they are kept. */
const keptDays = 8;

/** The alarms that are set on this phone now, or that have rung here in the last days. */
export function givenAlarms(): GivenAlarms {
  return readStoredJson<GivenAlarms>(givenKey) ?? {};
}

/** Remembers the alarms that are now set on the phone, together with those that have already rung. */
export function noteGivenAlarms(held: readonly { key: string; at: MinuteStamp }[]): void {
  const now = new Date();
  const oldest = addDays(localDateKey(now), -keptDays);
  // When the clock goes back at night, it shows an earlier time again than that of an alarm that has rung.
  const rung = Object.entries(givenAlarms()).filter(([, at]) => at > oldest && stampToLocalDate(at) <= now);
  writeStoredJson(givenKey, Object.fromEntries([...rung, ...held.map(({ key, at }) => [key, at])]));
}

/**
 * Returns a function that says whether the phone has rung for a due reminder. It hasn't if the alarm was never set
 * there.
 */
export function rungByPhone(): (reminder: Pick<ReminderOccurrence, 'key' | 'date' | 'fireAt'>) => boolean {
  const given = givenAlarms();
  return ({ key, date, fireAt }) => given[key] === stampOf(date, fireAt);
}
