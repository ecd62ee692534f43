import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays, currentTimeZone, daysBetween, minutesOf, shiftStamp } from '#foundation/dates.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { GoogleEvent, GoogleEventTime } from './google-event.ts';
import { lastMinuteOfDay, localDateTimeOf } from './google-event-fields.ts';

/** When an event is to take place; without times it lasts all day. */
export interface EventTime {
  date: DayKey;
  start?: ClockTime | null | undefined;
  end?: ClockTime | null | undefined;
}

/** When an event begins and ends, in the form that its calendar takes. */
export type GoogleTimes = Pick<GoogleEvent, 'start' | 'end'>;

/** A time on the clock of a time zone, by default that of the plan. */
export function clockTimeOn(
  date: DayKey,
  clock: ClockTime,
  timeZone: string = currentTimeZone(),
): GoogleEventTime {
  return { dateTime: `${date}T${clock}:00`, timeZone };
}

/** The times of an event in the form that its calendar takes. */
export function timesAsTold({ date, start, end }: EventTime): GoogleTimes {
  if (start && end) return { start: clockTimeOn(date, start), end: clockTimeOn(date, end) };
  return { start: { date }, end: { date: addDays(date, 1) } };
}

/** Whether the plan shows only a part of an event: one of its days, or the part before midnight. */
export function isShownInPart({ allDay, end }: CalendarEvent): boolean {
  return allDay === true || end === lastMinuteOfDay;
}

/**
 * The new times of an event of which the plan shows only a part, after that part was dragged elsewhere. The whole event
 * moves along and keeps its length, unless the part was given another end.
 */
export function carriedTimes(event: GoogleEvent, part: CalendarEvent, to: EventTime): GoogleTimes {
  const { start, end } = event;
  if (part.allDay && start?.date && !to.start) {
    const days = daysBetween(part.date, to.date);
    const lastDay = end?.date ?? addDays(start.date, 1);
    return { start: { date: addDays(start.date, days) }, end: { date: addDays(lastDay, days) } };
  }
  const hasNewEnd = part.date === to.date && part.start === to.start;
  if (!to.start || hasNewEnd || !start?.dateTime || !end?.dateTime) return timesAsTold(to);
  const from = localDateTimeOf(start.dateTime);
  const until = localDateTimeOf(end.dateTime);
  const minutes =
    daysBetween(from.date, until.date) * 24 * 60 + minutesOf(until.clock) - minutesOf(from.clock);
  const [date = to.date, clock = lastMinuteOfDay] = shiftStamp(`${to.date}T${to.start}`, minutes).split('T');
  return { start: clockTimeOn(to.date, to.start), end: clockTimeOn(date, clock) };
}
