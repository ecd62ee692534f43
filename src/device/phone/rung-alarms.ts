import type { MinuteStamp } from '#foundation/basic-types.ts';
import { addDays, nowStamp, stampOf } from '#foundation/dates.ts';
import { readStoredJson, writeStoredJson } from '#foundation/device-storage.ts';
import type { ReminderOccurrence } from '#plan/reminders/reminder-rules.ts';

/** For which reminders, by key, this phone was given an alarm, and when each rings or has rung. */
type GivenAlarms = Readonly<Record<string, MinuteStamp>>;

const givenKey = 'orvane.alarms.given.v1';
/** Nobody asks about older ones. */
const keptDays = 8;

/** Remembers the alarms that the phone holds from now on, beside those that have rung by now. */
export function noteGivenAlarms(held: readonly { key: string; at: MinuteStamp }[]): void {
  const now = nowStamp();
  const oldest = addDays(now.slice(0, 10), -keptDays);
  const rung = Object.entries(readStoredJson<GivenAlarms>(givenKey) ?? {}).filter(
    ([, at]) => at <= now && at > oldest,
  );
  writeStoredJson(givenKey, Object.fromEntries([...rung, ...held.map(({ key, at }) => [key, at])]));
}

/** Gives what tells whether the phone has rung for a reminder that has come due: it can't for those it never heard of. */
export function rungByPhone(): (reminder: Pick<ReminderOccurrence, 'key' | 'date' | 'fireAt'>) => boolean {
  const given = readStoredJson<GivenAlarms>(givenKey) ?? {};
  return ({ key, date, fireAt }) => given[key] === stampOf(date, fireAt);
}
