import type { DayKey, MinuteStamp } from '#foundation/basic-types.ts';
import { addDays, nowStamp, stampOf, stampToLocalDate, todayKey } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { alarmDays, alarmId, alarmTitle, mostAlarms } from './alarm-rules.ts';
import { asLate, untoldState } from './due-reminders.ts';
import type { ReminderOccurrence } from './reminder-occurrence.ts';
import { isReminderStillDue, remindersForDay } from './reminder-rules.ts';
import { isQuietMinute, nativeAlarmRoute, reminderSettings } from './reminder-settings.ts';

/** An alarm that the phone has to ring while the application is closed. */
export interface NativeAlarm {
  id: number;
  /** The key of the reminder that it rings for. */
  key: string;
  title: string;
  body: string;
  /** The minute at which it rings, in the plan's zone. */
  at: MinuteStamp;
  /** Whether that minute is over, but its subject is still ahead and nobody was reminded yet. Then it rings at once. */
  isLate: boolean;
  /** What a tap opens. */
  url: string;
  /** Whether the watch gets it as well. */
  route: 'both' | 'phone';
}

/** An alarm that the phone already holds. */
type HeldAlarm = Omit<NativeAlarm, 'route' | 'isLate'> & Partial<Pick<NativeAlarm, 'route'>>;

/** The alarms of some days, the nearest first: everything that will be reminded of, unless the plan changes before. */
export function alarmsForNextDays(
  plan: PlanDocument,
  firstDay: DayKey = todayKey(),
  days = alarmDays,
): NativeAlarm[] {
  const prefs = reminderSettings(plan);
  if (!prefs.enabled) return [];
  const taken = new Set<number>();
  const now = nowStamp();
  const alarmOf = (reminder: ReminderOccurrence): NativeAlarm[] => {
    const { key, kind, date, fireAt, exact, url } = reminder;
    const route = nativeAlarmRoute(plan, kind);
    if (!route || (!exact && isQuietMinute(fireAt, prefs))) return [];
    const at = stampOf(date, fireAt);
    // The plan can't be checked when an alarm rings. So a weekly recap would ring every day, and a habit even after it
    // was done.
    if (!isReminderStillDue(plan, reminder, stampToLocalDate(at))) return [];
    const isLate = at < now && untoldState(plan, reminder, now) === 'due';
    const { body } = isLate ? asLate(reminder) : reminder;
    return [{ id: alarmId(key, taken), key, title: alarmTitle(reminder), body, at, isLate, url, route }];
  };
  return Array.from({ length: days }, (_, day) => addDays(firstDay, day))
    .flatMap((day) => remindersForDay(plan, day).flatMap(alarmOf))
    .slice(0, mostAlarms);
}

const isSameAlarm = (held: HeldAlarm, wanted: NativeAlarm) =>
  held.at === wanted.at &&
  held.title === wanted.title &&
  held.body === wanted.body &&
  held.url === wanted.url &&
  // Not every phone reports the route.
  (held.route ?? wanted.route) === wanted.route;

/**
 * What has to be cancelled and scheduled so that the phone holds the wanted alarms. Those that are already right are
 * left alone.
 */
export function diffAlarms(
  scheduled: readonly HeldAlarm[],
  wanted: readonly NativeAlarm[],
): { cancel: number[]; schedule: NativeAlarm[] } {
  const wantedByKey = new Map(wanted.map((alarm) => [alarm.key, alarm]));
  const kept = new Set<string>();
  const cancel: number[] = [];
  for (const held of scheduled) {
    const alarm = wantedByKey.get(held.key);
    if (alarm && !kept.has(held.key) && isSameAlarm(held, alarm)) kept.add(held.key);
    else cancel.push(held.id);
  }
  return { cancel, schedule: wanted.filter(({ key }) => !kept.has(key)) };
}
