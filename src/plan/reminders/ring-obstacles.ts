import type { ClockTime, DayKey, MinuteStamp } from '#foundation/basic-types.ts';
import { minutesOf, nowStamp, shiftStamp } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { taskNotifies } from '#plan/tasks/start-notifications.ts';
import { dueWindowMinutes, type ReminderKind } from './reminder-rules.ts';
import {
  isQuietMinute,
  reminderAllowedOn,
  reminderFireMinute,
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
  /** Until when it can ring. Null if its time was over before it was set, and undefined if there is always a next time. */
  until?: MinuteStamp | null | undefined;
  /** The minute of the day at which it rings, if quiet hours can hold it back. */
  minute?: number;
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
  { kind, until, minute }: AskedRing,
  device: RingingDevice,
): RingObstacle | undefined {
  const prefs = reminderSettings(plan);
  const { permission } = device;
  if (!prefs.enabled) return told('Reminders are off: nothing will ring.', true);
  if (!reminderAllowedOn(plan, kind, device.kind)) {
    const group = reminderGroups.find(({ id }) => id === reminderGroupOf(kind));
    return told(`${group?.label} don’t ring on this device.`);
  }
  if (until === null || (until && until < shiftStamp(nowStamp(), -dueWindowMinutes))) {
    return told('Its time has passed: nothing is left to ring.');
  }
  if (minute !== undefined && isQuietMinute(minute, prefs)) {
    return told('In your quiet hours, it rings only with a reminder of its own.');
  }
  if (permission === 'granted') return undefined;
  if (device.kind === 'phone') return told('Notifications are off on this phone: nothing will ring.', true);
  return told(
    `${permissionTexts[permission]}: it rings only while you look at Orvane.`,
    permission !== 'unsupported',
  );
}

/** What a task asks for by its time or its reminder, if it does. */
export function ringOfTask(
  plan: PlanDocument,
  task: Pick<
    Task,
    'scheduledFor' | 'scheduledStart' | 'remindAt' | 'remindRule' | 'repeat' | 'notify' | 'goalId' | 'listId'
  >,
): AskedRing | undefined {
  const { scheduledFor: day, scheduledStart: start, remindAt, remindRule, repeat } = task;
  const begins = day && start ? `${day}T${start}` : '';
  const ring = (until: MinuteStamp | null): AskedRing => ({
    kind: 'task',
    until: repeat ? undefined : until,
  });
  // A reminder before the start can still ring late, until the task begins.
  if (remindAt) return ring([remindAt, begins].sort()[1] ?? null);
  if (start && begins && taskNotifies(plan, task)) {
    return { ...ring(begins), minute: reminderFireMinute(minutesOf(start), reminderSettings(plan)) };
  }
  return remindRule ? ring(null) : undefined;
}

/** What an event asks for that reminds some minutes before it begins, if it does. */
export function ringOfEvent(
  day: DayKey,
  start: ClockTime | null,
  minutesBefore: readonly number[],
  repeats: boolean,
): AskedRing | undefined {
  if (!minutesBefore.length) return undefined;
  const until = start ? `${day}T${start}` : shiftStamp(`${day}T09:00`, -Math.min(...minutesBefore));
  return { kind: 'event', until: repeats ? undefined : until };
}
