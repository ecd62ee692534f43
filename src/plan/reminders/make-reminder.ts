import { minuteOnClock } from '#foundation/dates.ts';
import type { ReminderOccurrence } from './reminder-rules.ts';

/** Makes a reminder with its usual key, that comes at the minute it is about unless another one is given. */
export function makeReminder(
  fields: Omit<ReminderOccurrence, 'key' | 'fireAt'> & { key?: string; fireAt?: number },
): ReminderOccurrence {
  const { kind, objectId, date, atMinutes, fireAt = atMinutes } = fields;
  return { key: `${kind}:${objectId}:${date}`, ...fields, fireAt: minuteOnClock(date, fireAt) };
}
