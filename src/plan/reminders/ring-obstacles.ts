import type { ClockTime, DayKey, MinuteStamp } from '#foundation/basic-types.ts';
import { nowStamp, shiftStamp, stampOf } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { taskNotifies } from '#plan/tasks/start-notifications.ts';
import { ringState } from './due-reminders.ts';
import { announcedAt, taskReminderTime } from './reminded-tasks.ts';
import type { ReminderKind } from './reminder-occurrence.ts';
import { allDayStart } from './reminder-rules.ts';
import {
  isQuietMinute,
  reminderAllowedOn,
  reminderGroupOf,
  reminderGroups,
  reminderSettings,
} from './reminder-settings.ts';

/** The device that is to ring, and whether it may show notifications. */
export interface RingingDevice {
  kind: 'phone' | 'computer';
  permission: NotificationPermission | 'unsupported';
}

/** What somebody asks to be reminded of. */
export interface AskedRing {
  kind: ReminderKind;
  /** When it rings, the last time if several times. Null if that never comes, and undefined if it doesn't matter. */
  at?: MinuteStamp | null | undefined;
  /** When the thing itself begins, or only its day. Until then, it rings late. */
  begins?: MinuteStamp | DayKey | undefined;
  /** Whether quiet hours hold it back. */
  isQuiet?: boolean;
}

/** Why something doesn't ring as asked, in one sentence. */
export interface RingObstacle {
  text: string;
  /** Whether the person can turn notifications on. */
  canTurnOn: boolean;
}

const permissionTexts = {
  default: 'Notifications are off here',
  denied: 'Your browser blocks notifications',
  unsupported: 'This browser has no notifications',
};

const told = (text: string, canTurnOn = false): RingObstacle => ({ text, canTurnOn });

/** What keeps something from ringing on a device at its time, if anything does. */
export function ringObstacle(
  plan: PlanDocument,
  { kind, at, begins = '', isQuiet }: AskedRing,
  device: RingingDevice,
): RingObstacle | undefined {
  const prefs = reminderSettings(plan);
  const { permission } = device;
  // This comes first, since people may have meant another day.
  const now = nowStamp();
  if (at === null || (at && ringState(at, begins, now, now) === 'never')) {
    return told('Its time has passed: nothing is left to ring.');
  }
  if (!prefs.enabled) return told('Reminders are off: nothing will ring.', true);
  if (!reminderAllowedOn(plan, kind, device.kind)) {
    const group = reminderGroups.find(({ id }) => id === reminderGroupOf(kind));
    return told(`${group?.label} don’t ring on this device.`);
  }
  if (isQuiet) return told('In your quiet hours, it rings only with a reminder of its own.');
  if (permission === 'granted') return undefined;
  if (device.kind === 'phone') return told('Notifications are off on this phone: nothing will ring.', true);
  return told(
    `${permissionTexts[permission]}: it rings only while you look at Orvane.`,
    permission !== 'unsupported',
  );
}

/** What a task asks for by its day, its time or its reminder, if it does. */
export function ringOfTask(
  plan: PlanDocument,
  task: Pick<
    Task,
    | 'scheduledFor'
    | 'scheduledStart'
    | 'remindAt'
    | 'remindRule'
    | 'repeat'
    | 'notify'
    | 'goalId'
    | 'listId'
    | 'createdAt'
    | 'fieldAt'
  >,
): AskedRing | undefined {
  const { scheduledFor: day, scheduledStart: start, remindAt, remindRule, repeat } = task;
  const date = remindAt?.slice(0, 10) ?? day;
  const notifies = taskNotifies(plan, task);
  const time = date && taskReminderTime(task, date, notifies);
  // It also reminds on the next days of its series, unless these depend on when it is done.
  const comesBack = repeat && repeat.from !== 'completed';
  if (!time) return remindRule ? { kind: 'task', at: comesBack ? undefined : null } : undefined;
  const prefs = reminderSettings(plan);
  const minute = time.exact ? time.at : announcedAt(plan, task, date, time.at);
  return {
    kind: 'task',
    at: comesBack ? undefined : stampOf(date, minute),
    begins: day ? day + (start ? `T${start}` : '') : undefined,
    isQuiet: !time.exact && isQuietMinute(minute, prefs),
  };
}

/** What an event asks for that reminds some minutes before it begins, if it does. */
export function ringOfEvent(
  day: DayKey,
  start: ClockTime | null,
  minutesBefore: readonly number[],
  repeats: boolean,
): AskedRing | undefined {
  if (!minutesBefore.length) return undefined;
  const last = shiftStamp(`${day}T${start ?? allDayStart}`, -Math.min(...minutesBefore));
  return {
    kind: 'event',
    at: repeats ? undefined : last,
    begins: start ? `${day}T${start}` : day,
  };
}
