import type { DayKey, MinuteStamp } from '#foundation/basic-types.ts';
import { stampToLocalDate } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { habitEntryState } from '#plan/habits/habit-marks.ts';
import { habitRule } from '#plan/habits/habit-rules.ts';
import type { ReminderOccurrence } from './reminder-occurrence.ts';

/** For how many days, including today, the phone holds alarms. */
export const alarmDays = 14;

/** How many alarms are set on the phone at most. Phones refuse more than 500, and the person can snooze some. */
export const mostAlarms = 450;

/** For how long a snoozed alarm is put off. */
export const snoozeMinutes = 60;

/** A button on an alarm. */
export type AlarmAction = 'done' | 'focus' | 'snooze';

/**
 * The number by which the phone identifies an alarm. The same key gives the same number on every device.
 *
 * If two keys have the same number, the later one gets the next free number, which then counts as taken as well.
 */
export function alarmId(key: string, taken?: Set<number>): number {
  let hash = 2_166_136_261;
  for (let index = 0; index < key.length; index++) {
    hash = Math.imul(hash ^ key.charCodeAt(index), 16_777_619);
  }
  let id = hash >>> 1 || 1;
  while (taken?.has(id)) id = id === 0x7fff_ffff ? 1 : id + 1;
  taken?.add(id);
  return id;
}

/** The title of an alarm. */
export function alarmTitle({ kind, title }: Pick<ReminderOccurrence, 'kind' | 'title'>): string {
  return kind === 'followup' ? `Follow up: ${title}` : title;
}

/** The alarms that are still to come. */
export function alarmsAfterNow<Alarm extends { at: MinuteStamp }>(
  alarms: readonly Alarm[],
  now: Date = new Date(),
): Alarm[] {
  return alarms.filter(({ at }) => stampToLocalDate(at) > now);
}

/** The buttons of an alarm. */
export function alarmActions(plan: PlanDocument, kind: string, objectId: string): AlarmAction[] {
  if (kind === 'task') return ['done', 'focus', 'snooze'];
  if (kind === 'followup') return ['snooze'];
  const habit = kind === 'habit' ? recordById(plan.habits, objectId) : undefined;
  if (!habit) return [];
  return habitRule(habit).kind === 'limit' ? ['snooze'] : ['done', 'snooze'];
}

/** The kind and the id that the key of a reminder contains. For events, the minutes belong to the id. */
export function parseReminderKey(key: string): { kind: string; objectId: string } {
  const [kind = '', objectId = ''] = key.split(':');
  return { kind, objectId: kind === 'task' ? objectId.replace(/~.*/, '') : objectId };
}

/** Whether a key is that of a reminder of the same thing, perhaps for another time or day. */
export function isSameThing(
  key: string,
  { kind, objectId }: Pick<ReminderOccurrence, 'kind' | 'objectId'>,
): boolean {
  return [':', '~'].some((end) => key.startsWith(`${kind}:${objectId}${end}`));
}

/** Whether the thing that an alarm is about still has to be done. */
export function isAlarmObjectOpen(plan: PlanDocument, kind: string, objectId: string, day: DayKey): boolean {
  if (kind === 'task' || kind === 'followup') return recordById(plan.tasks, objectId)?.status === 'open';
  if (kind !== 'habit') return true;
  const state = habitEntryState(plan, objectId, day);
  return recordById(plan.habits, objectId) !== undefined && state !== 'done' && state !== 'auto';
}
