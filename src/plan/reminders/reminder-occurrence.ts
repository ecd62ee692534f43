import type { DayKey, IsoTime, MinuteStamp } from '#foundation/basic-types.ts';
import { minuteOnClock } from '#foundation/dates.ts';

export type ReminderKind = 'task' | 'followup' | 'habit' | 'event' | 'recap' | 'plan';

/** One reminder on one day. Its minutes are counted from midnight in the plan's time zone. */
export interface ReminderOccurrence {
  /**
   * "<kind>:<objectId>:<day>", the same on every device. Events write "<objectId>~<minutes before>", and repeating
   * tasks that also remind on later days of their series "<objectId>~<day of the series>".
   */
  key: string;
  kind: ReminderKind;
  objectId: string;
  date: DayKey;
  /** The minute that the reminder is about, and the one at which it fires. */
  atMinutes: number;
  fireAt: number;
  /**
   * When the thing begins that a reminder is about, if the reminder comes earlier, perhaps by days. Only a day if it
   * has no time. Events always have this.
   */
  subjectAt?: MinuteStamp | DayKey;
  /** Whether it is about something that can be done on all of its day. */
  isForWholeDay?: boolean;
  /** When somebody last set the time of a task or an event. */
  setAt?: IsoTime | undefined;
  /** Whether the person chose exactly this time, so that the quiet night does not hold it back. */
  exact: boolean;
  title: string;
  body: string;
  /** What a tap opens. */
  url: string;
}

/** Makes a reminder with its usual key, that comes at the minute it is about unless another one is given. */
export function makeReminder(
  fields: Omit<ReminderOccurrence, 'key' | 'fireAt'> & { key?: string; fireAt?: number },
): ReminderOccurrence {
  const { kind, objectId, date, atMinutes, fireAt = atMinutes } = fields;
  return { key: `${kind}:${objectId}:${date}`, ...fields, fireAt: minuteOnClock(date, fireAt) };
}
