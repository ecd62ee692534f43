import type { DayKey, IsoTime, MinuteStamp } from '#foundation/basic-types.ts';
import {
  addDays,
  daysBetween,
  localDateKey,
  nowStamp,
  shiftStamp,
  stampOf,
  todayKey,
} from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { dayClockOf, endOf } from '#plan/calendar/event-hours.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { reminderDayAhead, remindersOfTasksAhead } from './reminded-tasks.ts';
import type { ReminderKind, ReminderOccurrence } from './reminder-occurrence.ts';
import { isReminderStillDue, remindersForDay } from './reminder-rules.ts';
import { isQuietMinute, reminderSettings } from './reminder-settings.ts';
import { subjectText } from './reminder-texts.ts';

const graceMinutes = 10;
/** For how many minutes somebody may take to save a time that has come meanwhile. */
const savingMinutes = 2;

/**
 * A reminder is due from its own minute until ten minutes after the thing itself begins, or after that minute if it is
 * later, and for something without a time until the end of its day; from then on it is missed. If all of that was over
 * when somebody set it, it never comes.
 *
 * `at` is its minute. `begins` is when the thing begins, or only its day.
 */
export function ringState(
  at: MinuteStamp,
  begins: MinuteStamp | DayKey,
  setAt: MinuteStamp,
  now: MinuteStamp,
): 'ahead' | 'due' | 'missed' | 'never' {
  const last = begins > at ? begins : at;
  if (shiftStamp(last, savingMinutes) < setAt) return 'never';
  if (now < at) return 'ahead';
  // What has no time is on for all of its day.
  return now.slice(0, 10) === begins || now <= shiftStamp(last, graceMinutes) ? 'due' : 'missed';
}

/** Whether a reminder is due or missed, if nobody was shown it and the quiet night does not hold it back. */
export function untoldState(
  plan: PlanDocument,
  reminder: ReminderOccurrence,
  now: MinuteStamp,
): 'due' | 'missed' | undefined {
  const { date, fireAt, atMinutes, subjectAt, isForWholeDay, setAt, exact } = reminder;
  const at = stampOf(date, fireAt);
  if (at > now || wasTold(plan, reminder)) return undefined;
  if (!exact && isQuietMinute(fireAt, reminderSettings(plan))) return undefined;
  const begins = subjectAt ?? (isForWholeDay ? date : stampOf(date, atMinutes));
  const state = ringState(at, begins, setAt ? nowStamp(new Date(setAt)) : '', now);
  return state === 'due' || state === 'missed' ? state : undefined;
}

/** What identifies a reminder that somebody was shown. */
export type ShownReminder = Pick<ReminderOccurrence, 'kind' | 'objectId' | 'key' | 'date' | 'fireAt'>;

/**
 * The mark in the plan that says that a reminder was shown. It contains the minute, so a reminder that moves to another
 * minute is shown again.
 */
export function toldMark({ kind, objectId, key, date, fireAt }: ShownReminder): string {
  const subject = kind === 'task' ? `task:${objectId}` : key.slice(0, -date.length - 1);
  return `${subject}~${fireAt}:${date}`;
}

/** The mark in the plan that says that somebody has closed a reminder, so that no device shows it any longer. */
export function closedMark(reminder: ShownReminder): string {
  return `closed:${toldMark(reminder)}`;
}

/** Whether a reminder was closed on any device. */
export function wasClosed({ notified = {} }: PlanDocument, reminder: ShownReminder): boolean {
  return closedMark(reminder) in notified;
}

/** Whether a reminder was shown on any device. */
export function wasTold({ notified = {} }: PlanDocument, reminder: ShownReminder): boolean {
  if (notified[toldMark(reminder)]) return true;
  // Earlier builds did not store the minute, so their mark says nothing about reminders that came due later that day.
  const at = notified[reminder.key];
  return at ? stampOf(reminder.date, reminder.fireAt) <= nowStamp(new Date(at)) : false;
}

/** The days whose reminders may still be due or reported as missed, whatever they are about, including today. */
function remindedDays(today: DayKey): DayKey[] {
  return Array.from({ length: 8 }, (_, index) => addDays(today, index - 7));
}

/** The marks of the reminders that would otherwise be told again. */
export function lastingMarks(
  { notified = {}, tasks }: PlanDocument,
  today: DayKey = todayKey(),
): Record<string, IsoTime> {
  const days = remindedDays(today);
  const isLasting = (mark: string) => {
    const day = mark.slice(-10);
    if (days.includes(day)) return true;
    const task = recordById(tasks, /\btask:([^~:]+)/.exec(mark)?.[1]);
    return task !== undefined && reminderDayAhead(task, today) === day;
  };
  return Object.fromEntries(Object.entries(notified).filter(([mark]) => isLasting(mark)));
}

function untoldReminders(
  plan: PlanDocument,
  state: 'due' | 'missed',
  firstDay: DayKey,
  now: MinuteStamp,
  as = (reminder: ReminderOccurrence) => reminder,
): ReminderOccurrence[] {
  if (!reminderSettings(plan).enabled) return [];
  const today = now.slice(0, 10);
  const days = remindedDays(today);
  const reminders = [
    ...remindersOfTasksAhead(plan, firstDay, days[0] ?? today, today),
    ...days.filter((day) => day >= firstDay).flatMap((day) => remindersForDay(plan, day)),
  ];
  return reminders.map(as).filter((reminder) => untoldState(plan, reminder, now) === state);
}

/**
 * The reminders to show at a minute of a day. Those of earlier days than the one before only matter if nobody has
 * looked since: then, `firstDay` is an earlier one.
 */
export function dueReminders(
  plan: PlanDocument,
  minute: number,
  day: DayKey = todayKey(),
  firstDay: DayKey = addDays(day, -1),
): ReminderOccurrence[] {
  return untoldReminders(plan, 'due', firstDay, stampOf(day, minute)).map((reminder) =>
    reminder.date === day && reminder.fireAt === minute ? reminder : asLate(reminder),
  );
}

/** A reminder that comes late, with the time until its subject as it is now. */
export function asLate(reminder: ReminderOccurrence): ReminderOccurrence {
  const namesTime = reminder.kind === 'task' || reminder.kind === 'event';
  return namesTime ? { ...reminder, body: subjectText(reminder) } : reminder;
}

/**
 * For how many days after its own day, or that of what it is about, a reminder may still matter. Tasks are never over,
 * only settled. Kinds that are not listed only matter on their day: nobody plans yesterday any more.
 */
const lastingDays: Readonly<Partial<Record<ReminderKind, number>>> = {
  task: Number.POSITIVE_INFINITY,
  followup: 7,
  event: 1,
  habit: 1,
};

function isTooLate({ kind, date, subjectAt = date }: ReminderOccurrence, today: DayKey): boolean {
  return daysBetween(subjectAt.slice(0, 10), today) > (lastingDays[kind] ?? 0);
}

/**
 * The reminders that came due after `since`, were missed by `now`, and still matter. `shown` is the minute that the
 * plan's clock showed at `since`. When the plan changes to a time zone farther east, that clock jumps ahead, and what
 * lies in between was missed as well.
 */
export function missedReminders(
  plan: PlanDocument,
  since: Date,
  now: Date,
  shown: MinuteStamp = nowStamp(since),
): ReminderOccurrence[] {
  const [first = shown] = [shown, nowStamp(since)].sort();
  // What was set before `since` was set in time, whatever the clock of the new time zone showed then.
  const asKnown = (reminder: ReminderOccurrence) =>
    reminder.setAt && new Date(reminder.setAt) <= since ? { ...reminder, setAt: undefined } : reminder;
  return untoldReminders(plan, 'missed', first.slice(0, 10), nowStamp(now), asKnown).filter(
    (reminder) =>
      stampOf(reminder.date, reminder.fireAt) > first &&
      !isTooLate(reminder, localDateKey(now)) &&
      isReminderStillDue(plan, reminder, now),
  );
}

/** Whether an event has ended. Without a time to end, it goes on until the end of its day. */
function hasEnded({ date, start, ...hours }: CalendarEvent, now: MinuteStamp): boolean {
  const end = dayClockOf(date, (start && endOf(hours)) || '24:00');
  return now >= `${end.date}T${end.clock}`;
}

/**
 * The reminder with a key, if it has come due and is still open: nobody has closed it, and its subject is neither
 * settled nor put off. Once somebody has seen it, it is also over with its subject. Nobody has to see that they should
 * have planned yesterday.
 */
export function openReminder(
  plan: PlanDocument,
  key: string,
  now: Date,
  isSeen = false,
): ReminderOccurrence | undefined {
  const reminder = remindersForDay(plan, key.slice(-10)).find((each) => each.key === key);
  if (!reminder || stampOf(reminder.date, reminder.fireAt) > nowStamp(now)) return undefined;
  if (wasClosed(plan, reminder)) return undefined;
  const { kind, objectId } = reminder;
  // Tasks are never over, only settled.
  const canBeOver = kind === 'plan' || kind === 'recap' || (isSeen && kind === 'habit');
  if (canBeOver && isTooLate(reminder, localDateKey(now))) return undefined;
  const event = isSeen && kind === 'event' && recordById(plan.events, objectId);
  if (event && hasEnded(event, nowStamp(now))) return undefined;
  return isReminderStillDue(plan, reminder, now) ? reminder : undefined;
}

/**
 * The reminders that came due after `since` and were shown on some device, if they are still open: nobody may have been
 * there to see them.
 */
export function unansweredSince(plan: PlanDocument, since: MinuteStamp, now: Date): ReminderOccurrence[] {
  return remindedDays(localDateKey(now))
    .filter((day) => day >= since.slice(0, 10))
    .flatMap((day) => remindersForDay(plan, day))
    .filter((reminder) => stampOf(reminder.date, reminder.fireAt) > since && wasTold(plan, reminder))
    .filter(({ key }) => openReminder(plan, key, now, true));
}
