import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays, clockText, daysBetween, minutesOf, padClock, shiftStamp } from '#foundation/dates.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { assignChanges, type Changes } from '#plan/document/record-fields.ts';

// An event that goes on past midnight is a single record on its first day. Everybody who asks for the events of a day
// also gets what is left of it on that day, as an event that begins at midnight.

/** When an event begins and ends. */
export type EventHours = Changes<Pick<CalendarEvent, 'start' | 'end' | 'lateEnd'>>;

/** A time of a day. */
interface DayClock {
  date: DayKey;
  clock: ClockTime;
}

const dayMinutes = 24 * 60;

/** Where an event that goes on past midnight ends on its first day. */
export const lastMinuteOfDay: ClockTime = '23:59';

/** The most days that an event can have. */
export const mostEventDays = 400;

/** When an event ends, in hours since its first day began: "30:45" is 6:45 AM on the next day. */
export function endOf({ end, lateEnd }: EventHours): ClockTime | null | undefined {
  return (end === lastMinuteOfDay && lateEnd) || end;
}

/** The time of day at which an event ends, perhaps on a later day. */
export function endClock(event: EventHours): ClockTime | null | undefined {
  const end = endOf(event);
  return end && padClock(minutesOf(end) % dayMinutes);
}

/** The end of an event in the form of `endOf`. An event never ends before it begins, not even if the clocks change. */
export function endSince(from: DayClock, to: DayClock): ClockTime {
  const minutes = daysBetween(from.date, to.date) * dayMinutes + minutesOf(to.clock);
  return padClock(Math.max(minutes, minutesOf(from.clock)));
}

/** The day and the time of day that some hours after the beginning of a day are. */
export function dayClockOf(date: DayKey, hours: ClockTime): DayClock {
  const [day = date, clock = hours] = shiftStamp(`${date}T00:00`, minutesOf(hours)).split('T');
  return { date: day, clock };
}

/** The fields that store when an event ends. An end before the start is on the next day. */
export function storedEnd(hours: EventHours): Pick<EventHours, 'end' | 'lateEnd'> {
  const { start } = hours;
  const end = endOf(hours);
  if (!start || !end) return { end, lateEnd: undefined };
  const minutes = minutesOf(end) + (minutesOf(end) < minutesOf(start) ? dayMinutes : 0);
  return minutes < dayMinutes
    ? { end, lateEnd: undefined }
    : { end: lastMinuteOfDay, lateEnd: padClock(minutes) };
}

/** Changes an event or a series in place. */
export function assignEventChanges<Kind extends EventHours>(event: Kind, changes: Changes<Kind>): void {
  if ('end' in changes) delete event.lateEnd;
  assignChanges(event, changes);
  assignChanges<EventHours>(event, storedEnd(event));
}

/** An event with other values. */
export function changedEvent(event: CalendarEvent, changes: Changes<CalendarEvent>): CalendarEvent {
  const changed = { ...event };
  assignEventChanges(changed, changes);
  return changed;
}

/** Whether this is what is left of an event on a day after its first one. */
export function isRest({ id, allDay }: Pick<CalendarEvent, 'id' | 'allDay'>): boolean {
  return !allDay && id.includes('::');
}

/** An event as it is shown: once for each of its days, the record itself first. */
export function shownDays(event: CalendarEvent): CalendarEvent[] {
  const days = [event];
  const last = minutesOf(endOf(event) ?? '');
  for (let after = 1; after * dayMinutes < last && after < mostEventDays; after++) {
    const date = addDays(event.date, after);
    const end = padClock(last - after * dayMinutes);
    days.push(changedEvent(event, { id: `${event.id}::${date}`, date, start: '00:00', end }));
  }
  return days;
}

/** Whether an event with a time lasts a day or longer. */
export function isLong(event: EventHours): boolean {
  return minutesOf(endOf(event) ?? '') - minutesOf(event.start ?? '') >= dayMinutes;
}

/**
 * The end up to which the time of an event is counted. An event of several days would outweigh everything else, so only
 * its first day counts.
 */
export function countedEnd(event: EventHours): ClockTime | null | undefined {
  return isLong(event) ? event.end : endOf(event);
}

/** When an event begins on the day on which it is shown, or until when it goes on. Empty if it takes the whole day. */
export function startText(event: CalendarEvent): string {
  const { allDay, start, end, lateEnd } = event;
  if (allDay || !isRest(event)) return allDay ? '' : clockText(start);
  return lateEnd ? '' : `until ${clockText(end)}`;
}

/** When an event takes place on the day on which it is shown. */
export function hoursText(event: CalendarEvent): string {
  const begins = startText(event);
  const end = endClock(event);
  if (!begins || !end || isRest(event)) return begins || 'all day';
  return isLong(event) ? `from ${begins}` : `${begins}–${clockText(end)}`;
}
