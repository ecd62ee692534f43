import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays, currentTimeZone, daysBetween, minutesOf, padClock, shiftStamp } from '#foundation/dates.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { endOf, endSince, lastMinuteOfDay } from './event-hours.ts';
import { eventMinutes } from './event-timing.ts';
import type { GoogleEvent, GoogleEventTime } from './google-event.ts';
import { localDateTimeOf } from './google-event-fields.ts';
import { googleTimesOf } from './own-event-form.ts';

/** When an event is to take place; without times it lasts all day. */
export interface EventTime {
  date: DayKey;
  start?: ClockTime | null | undefined;
  /** In hours since the day began, as the event may end on a later one. */
  end?: ClockTime | null | undefined;
}

/** When an event takes place. */
export function timeOfEvent(event: CalendarEvent): EventTime {
  const { allDay, date, start } = event;
  return allDay ? { date, start: null, end: null } : { date, start, end: endOf(event) };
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
  return googleTimesOf(date, start && end ? { start, end } : {}, currentTimeZone());
}

/**
 * Whether the plan may know only a part of an event: one of its days, or what an older build has kept of it, which is
 * the part before midnight.
 */
export function isShownInPart({ allDay, end, lateEnd }: CalendarEvent): boolean {
  return allDay === true || (end === lastMinuteOfDay && !lateEnd);
}

const dayMinutes = 24 * 60;

/** What was changed on one of the days on which an event is shown, in minutes after midnight. */
export interface ShownChange {
  start: number;
  length: number;
  mode: 'move' | 'resize';
  /** The new day, or undefined if it is the same. */
  day: DayKey | undefined;
}

/**
 * The new time of an event after what is shown of it on a day was moved or given another length. The event moves as a
 * whole, and keeps its start if only its end was changed.
 */
export function timeAfterChange(
  event: CalendarEvent,
  shown: CalendarEvent,
  { start, length, mode, day = shown.date }: ShownChange,
): EventTime {
  const before = daysBetween(shown.date, event.date) * dayMinutes + minutesOf(event.start ?? '');
  const begins = mode === 'move' ? before + start - minutesOf(shown.start ?? '') : before;
  const ends = mode === 'move' ? begins + (eventMinutes(event) ?? length) : start + length;
  const [date = day, clock = ''] = shiftStamp(`${day}T00:00`, begins).split('T');
  return { date, start: clock, end: padClock(minutesOf(clock) + ends - begins) };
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
  const minutes = minutesOf(endSince(from, localDateTimeOf(end.dateTime))) - minutesOf(from.clock);
  return timesAsTold({ ...to, end: padClock(minutesOf(to.start) + minutes) });
}
