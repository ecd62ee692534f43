import { isValidTimeZone, momentOnClock, zoneOffsetMinutes } from '#foundation/dates.ts';
import type { GoogleEventTime } from '#plan/calendar/google-event.ts';
import { invalid } from './refusals.ts';

const minute = 60_000;

/** What clocks in a zone show at a moment, as "2026-03-04T19:00:00". */
export function wallOf(moment: Date, zone: string): string {
  const shown = new Date(moment.getTime() + zoneOffsetMinutes(zone, moment) * minute);
  return shown.toISOString().slice(0, 19);
}

/** A written time in the form in which it is stored: a day, or a moment in UTC with its zone. */
export function settleTime(
  { date, dateTime, timeZone }: GoogleEventTime,
  which: 'start' | 'end',
  usualZone: string,
): GoogleEventTime {
  if (timeZone && !isValidTimeZone(timeZone))
    throw invalid(`Invalid time zone definition for ${which} time.`);
  if (Boolean(date) === Boolean(dateTime)) throw invalid(`Invalid ${which} time.`);
  if (date) {
    if (!/^\d{4}-\d\d-\d\d$/.test(date) || Number.isNaN(Date.parse(date)))
      throw invalid(`Invalid ${which} time.`);
    return { date };
  }
  const [, wall = '', offset] =
    /^(\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d)(?:\.\d+)?(Z|[+-]\d\d:\d\d)?$/.exec(dateTime ?? '') ?? [];
  if (!wall || Number.isNaN(Date.parse(`${wall}Z`))) throw invalid(`Invalid ${which} time.`);
  if (!offset && !timeZone) throw invalid(`Missing time zone definition for ${which} time.`);
  const moment = offset ? new Date(wall + offset) : momentOnClock(wall, timeZone ?? usualZone);
  return { dateTime: moment.toISOString(), timeZone: timeZone ?? usualZone };
}

/** A stored time as Google shows it: on the clock of the calendar, whatever zone it was written in. */
export function showTime(time: GoogleEventTime, calendarZone: string): GoogleEventTime {
  if (!time.dateTime) return time;
  const moment = new Date(time.dateTime);
  const offset = zoneOffsetMinutes(calendarZone, moment);
  const two = (value: number) => String(Math.floor(Math.abs(value))).padStart(2, '0');
  const shownOffset = offset ? `${offset < 0 ? '-' : '+'}${two(offset / 60)}:${two(offset % 60)}` : 'Z';
  return { ...time, dateTime: wallOf(moment, calendarZone) + shownOffset };
}

/** The moment of a stored time. A day begins at midnight in the zone of its calendar. */
export function momentOfTime({ date, dateTime }: GoogleEventTime, calendarZone: string): number {
  return date ? momentOnClock(`${date}T00:00:00`, calendarZone).getTime() : Date.parse(dateTime ?? '');
}

/** A stored time, moved by some milliseconds. */
export function shiftTime(time: GoogleEventTime, by: number): GoogleEventTime {
  if (time.date) return { date: new Date(Date.parse(time.date) + by).toISOString().slice(0, 10) };
  return { ...time, dateTime: new Date(Date.parse(time.dateTime ?? '') + by).toISOString() };
}

/** How long a stored event lasts, in milliseconds. Each of its whole days counts as 24 hours. */
export function lengthOf(start: GoogleEventTime, end: GoogleEventTime): number {
  return Date.parse(end.date ?? end.dateTime ?? '') - Date.parse(start.date ?? start.dateTime ?? '');
}
