import type { ClockTime, DayKey, MinuteStamp } from '#foundation/basic-types.ts';
import {
  clockText,
  clockTextOfHours,
  daysBetween,
  nowStamp,
  shiftStamp,
  stampOf,
  todayKey,
} from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { dayTimesOf } from '#plan/tasks/day-times.ts';
import { taskNotifies } from '#plan/tasks/start-notifications.ts';
import { ringState } from './due-reminders.ts';
import { announcedAt, taskReminderTime } from './reminded-tasks.ts';
import { allDayStart, type ReminderKind } from './reminder-rules.ts';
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
  /** Whether it comes back without ringing again. */
  isOnce?: boolean;
  /** Whether it doesn't ring by itself, because it has no time, or because the person has switched that off. */
  isSilent?: boolean;
  /** When it rings, in words, if what was chosen doesn't say so. */
  usual?: string | undefined;
  /** The time from which its reminders are counted, in words, if it has none itself. */
  countsFrom?: string | undefined;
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
  { kind, at, begins = '', isQuiet, isOnce, isSilent }: AskedRing,
  device: RingingDevice,
): RingObstacle | undefined {
  const prefs = reminderSettings(plan);
  const { permission } = device;
  // This comes first, since people may have meant another day.
  const now = nowStamp();
  if (at === null || (at && ringState(at, begins, now, now) === 'never')) {
    return told('Its time has passed: nothing is left to ring.');
  }
  if (isSilent) return told('It rings only with a reminder of its own.');
  if (!prefs.enabled) return told('Reminders are off: nothing will ring.', true);
  if (!reminderAllowedOn(plan, kind, device.kind)) {
    const group = reminderGroups.find(({ id }) => id === reminderGroupOf(kind));
    return told(`${group?.label} don’t ring on this device.`);
  }
  if (isQuiet) return told('In your quiet hours, it rings only with a reminder of its own.');
  if (isOnce) return told('It rings this time only, not when the task comes back.');
  if (permission === 'granted') return undefined;
  if (device.kind === 'phone') return told('Notifications are off on this phone: nothing will ring.', true);
  return told(
    `${permissionTexts[permission]}: it rings only while you look at Orvane.`,
    permission !== 'unsupported',
  );
}

function usualText(minute: number, before: number): string {
  const text = `Rings at ${clockTextOfHours(minute / 60)}`;
  return before > 0 ? `${text}, ${before} min before` : text;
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
  if (!time) {
    if (remindRule) return { kind: 'task', at: comesBack ? undefined : null };
    const isAhead = day && (comesBack || (start ? `${day}T${start}` > nowStamp() : day >= todayKey()));
    return isAhead ? { kind: 'task', isSilent: true } : undefined;
  }
  const prefs = reminderSettings(plan);
  const minute = time.exact ? time.at : announcedAt(plan, task, date, time.at);
  const isAhead = comesBack || stampOf(date, minute) >= nowStamp();
  return {
    kind: 'task',
    usual: !time.exact && isAhead ? usualText(minute, time.at - minute) : undefined,
    at: comesBack ? undefined : stampOf(date, minute),
    begins: day ? day + (start ? `T${start}` : '') : undefined,
    isQuiet: !time.exact && isQuietMinute(minute, prefs),
    isOnce: Boolean(repeat && !remindRule && !(start && notifies)),
  };
}

/**
 * The first of the person's usual times on the day of a deadline that is ahead of now and before the deadline. There is
 * none for a task with a time, because that would no longer ring.
 */
export function reminderForDeadline(
  { settings }: PlanDocument,
  { deadline, deadlineTime, scheduledStart }: Pick<Task, 'deadline' | 'deadlineTime' | 'scheduledStart'>,
): MinuteStamp | undefined {
  if (!deadline || scheduledStart) return undefined;
  const now = nowStamp();
  const last = `${deadline}T${deadlineTime ?? '24'}`;
  return Object.values(dayTimesOf(settings))
    .map((clock) => `${deadline}T${clock}`)
    .find((at) => at > now && at < last);
}

/** When the last reminder of an all-day event rings, in words. */
function allDayRingText(at: MinuteStamp, day: DayKey): string {
  const days = daysBetween(at.slice(0, 10), day);
  const before = days > 1 ? `, ${days} days before` : days === 1 ? ', the day before' : '';
  return `Rings at ${clockText(at.slice(11))}${before}`;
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
  const isAhead = repeats || last >= nowStamp();
  return {
    kind: 'event',
    at: repeats ? undefined : last,
    begins: start ? `${day}T${start}` : day,
    usual: !start && isAhead ? allDayRingText(last, day) : undefined,
    countsFrom: start ? undefined : `Counted from ${clockText(allDayStart)}.`,
  };
}
