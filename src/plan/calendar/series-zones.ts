import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dayNumber, daysBetween, momentOnClock } from '#foundation/dates.ts';
import { sameJson } from '#plan/changes/change-lists.ts';
import { instanceOriginalDate } from './event-form.ts';
import type { GoogleEvent, GoogleEventTime } from './google-event.ts';
import { localDateTimeOf } from './google-event-fields.ts';
import { clockTimeOn, type GoogleTimes } from './moved-event-times.ts';
import { dayCode, endRuleBefore, mapRules, rruleDays } from './repeat-lines.ts';
import { expandRecurrence, longestPause } from './series-days.ts';

// A series repeats on the clock of the time zone in which it was made. There, its events can be on other days than in
// the plan: Thursday morning in Singapore is Wednesday evening in New York.

/**
 * The start and end of a whole series with its first event on `date`, based on the changed times of one of its events.
 */
export function seriesTimes(
  date: DayKey,
  occurrence: GoogleEvent,
  { start = occurrence.start, end = occurrence.end }: GoogleEvent,
  zone: string,
): GoogleTimes {
  if (start?.date) {
    const length = end?.date ? daysBetween(start.date, end.date) : 1;
    return { start: { date }, end: { date: addDays(date, Math.max(1, length)) } };
  }
  const from = localDateTimeOf(start?.dateTime ?? '', zone);
  const to = localDateTimeOf(end?.dateTime ?? start?.dateTime ?? '', zone);
  return {
    start: clockTimeOn(date, from.clock, zone),
    end: clockTimeOn(addDays(date, daysBetween(from.date, to.date)), to.clock, zone),
  };
}

/** Times on the clock of a time zone as moments. A time without an offset would be read on the plan's clock. */
export function asMoments({ start, end }: GoogleTimes, zone: string): GoogleTimes {
  const momentOf = (time: GoogleEventTime | undefined) =>
    time?.dateTime ? { ...time, dateTime: momentOnClock(time.dateTime, zone).toISOString() } : time;
  return { start: momentOf(start), end: momentOf(end) } as GoogleTimes;
}

function shiftCodes(codes: string, days: number): string {
  const before = codes.split(',');
  return rruleDays.filter((_, day) => before.includes(rruleDays[(day - days + 7) % 7] ?? '')).join();
}

/** The number of a day in its month, which counts from the end if it is negative, some days later. */
function shiftMonthDay(number: number, days: number): string {
  return String(number + days || -Math.sign(number));
}

/** The last day of a rule some days later. An end that is a moment stays the same in every time zone. */
function shiftLastDay(until: string, days: number): string {
  const [, year, month, day] = /^(\d{4})(\d\d)(\d\d)$/.exec(until) ?? [];
  return year ? addDays(`${year}-${month}-${day}`, days).replaceAll('-', '') : until;
}

/**
 * The lines of a series, of which `day` is one, with all its events some days later. None if no rule says that: the day
 * before the second Thursday of a month isn't always its second Wednesday.
 */
export function linesOnOtherDays(lines: readonly string[], day: DayKey, days: number): string[] | undefined {
  if (!days) return [...lines];
  const shifted = mapRules(lines, (parts) => {
    const isWeekly = new Map(parts).get('FREQ') === 'WEEKLY';
    return parts.map(([key, value]) => {
      if (isWeekly && (key === 'BYDAY' || key === 'WKST')) return [key, shiftCodes(value, days)];
      if (key === 'BYMONTHDAY') return [key, shiftMonthDay(Number(value), days)];
      return [key, key === 'UNTIL' ? shiftLastDay(value, days) : value];
    });
  });
  const daysOf = (rule: readonly string[], first: DayKey) => {
    const last = addDays(first, longestPause);
    return expandRecurrence(endRuleBefore(rule, last, true), first, last);
  };
  const expected = daysOf(lines, day).map((each) => addDays(each, days));
  return sameJson(daysOf(shifted, addDays(day, days)), expected) ? shifted : undefined;
}

/**
 * The lines of a series, of which `day` is one, with the weekday or the number of the day in its month. Without them, a
 * rule means those of its first day, and an event that was moved by itself would seem to repeat on its new day.
 */
function withNamedDay(lines: readonly string[], day: DayKey): string[] {
  return mapRules(lines, (parts) => {
    const rule = new Map(parts);
    if (rule.has('BYDAY') || rule.has('BYMONTHDAY')) return parts;
    if (rule.get('FREQ') === 'WEEKLY') return [...parts, ['BYDAY', dayCode(day)]];
    return rule.get('FREQ') === 'MONTHLY' ? [...parts, ['BYMONTHDAY', String(dayNumber(day))]] : parts;
  });
}

/** The lines of a series with its days in the plan's time zone, as one of its events shows them. */
export function repeatLinesHere({ recurrence = [], start }: GoogleEvent, occurrence: GoogleEvent): string[] {
  const day = instanceOriginalDate(occurrence, start?.timeZone);
  const days = daysBetween(day, instanceOriginalDate(occurrence));
  const lines = withNamedDay(recurrence, day);
  return linesOnOtherDays(lines, day, days) ?? lines;
}
