import type { ClockTime, DayKey, MinuteStamp } from '#foundation/basic-types.ts';
import {
  clockTextOfHours,
  localDateKey,
  relativeDay,
  shortDayOrYear,
  stampOf,
  stampToLocalDate,
} from '#foundation/dates.ts';
import { plural, withCapital } from '#foundation/text.ts';

/** A time of day in minutes after midnight, or null when the text is not a time. */
export function parseClockMinutes(text: ClockTime | null | undefined): number | null {
  const [, hour, minute] = text?.trim().match(/^(\d{1,2}):(\d{2})$/) ?? [];
  return minutesFrom(hour, minute);
}

/** The minutes after midnight of a stamp; null when it is missing, or on another day. */
export function stampMinuteOnDay(stamp: string | null | undefined, day: string): number | null {
  const [, date, hour, minute] = stamp?.trim().match(/^(\d{4}-\d{2}-\d{2})T(\d{1,2}):(\d{2})/) ?? [];
  return date === day ? minutesFrom(hour, minute) : null;
}

function minutesFrom(hour: string | undefined, minute: string | undefined): number | null {
  if (!hour || !minute || Number(hour) > 23 || Number(minute) > 59) return null;
  return Number(hour) * 60 + Number(minute);
}

/** The text of a reminder for something at a minute of the day, `lead` minutes before it. */
export function reminderLeadText(minute: number, lead: number): string {
  const clock = clockTextOfHours(minute / 60);
  return lead > 0 ? `${clock} — in ${plural(lead, 'minute')}` : `Now, ${clock}`;
}

/** What a reminder says about the time of its subject. */
interface RemindedTime {
  date: DayKey;
  atMinutes: number;
  subjectAt?: MinuteStamp | DayKey;
}

/** The day and time of what a reminder is about, which may be later than the reminder. Without a time, only the day. */
function subjectOf({ date, atMinutes, subjectAt }: RemindedTime): { day: DayKey; minute: number | null } {
  if (!subjectAt) return { day: date, minute: atMinutes };
  const [day = date, clock] = subjectAt.split('T');
  return { day, minute: parseClockMinutes(clock) };
}

/** For a longer time than this, in minutes, the clock says more than the number of minutes. */
const longestCount = 90;

/** When the thing is that a reminder is about, as of now or another moment: how long until then, or when it was. */
export function subjectText(reminder: RemindedTime, now: Date = new Date()): string {
  const { day, minute } = subjectOf(reminder);
  if (minute !== null) {
    const lead = Math.ceil((Number(stampToLocalDate(stampOf(day, minute))) - Number(now)) / 60_000);
    if (lead >= 0 && lead <= longestCount) return reminderLeadText(minute, lead);
    if (lead < 0 && -lead <= longestCount) {
      return `${clockTextOfHours(minute / 60)} — ${plural(-lead, 'minute')} ago`;
    }
  }
  const words = [withCapital(relativeDay(day, localDateKey(now)))];
  if (minute !== null) words.push(clockTextOfHours(minute / 60));
  return words.join(', ');
}

/**
 * The time of what a reminder is about, not of the reminder itself: 9 AM. With the day if that is another one than the
 * reminder's, or if there is no time: Wed Dec 30, 9 AM.
 */
export function subjectTimeText(reminder: RemindedTime): string {
  const { day, minute } = subjectOf(reminder);
  const words = day !== reminder.date || minute === null ? [shortDayOrYear(day)] : [];
  if (minute !== null) words.push(clockTextOfHours(minute / 60));
  return words.join(', ');
}

const minutesPerDay = 1440;

/** The text of the reminder of an event, some minutes before its start. */
export function eventReminderText(start: ClockTime | null | undefined, minutesBefore: number): string {
  const clock = clockTextOfHours((parseClockMinutes(start) ?? 0) / 60);
  if (minutesBefore <= 0) return `Now, ${clock}`;
  if (minutesBefore % minutesPerDay === 0) return `${daysAheadText(minutesBefore / minutesPerDay)}, ${clock}`;
  if (minutesBefore % 60 !== 0) return `${clock} — in ${minutesBefore} minutes`;
  const hours = minutesBefore / 60;
  return `${clock} — in ${plural(hours, 'hour')}`;
}

/** The text of the reminder of an all-day event, some days before it. */
export function allDayReminderText(daysBefore: number): string {
  return `${daysAheadText(daysBefore)}, all day`;
}

function daysAheadText(days: number): string {
  if (days <= 0) return 'Today';
  return days === 1 ? 'Tomorrow' : `In ${days} days`;
}
