import { momentOnClock } from '#foundation/dates.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { isLocalCalendarId } from './calendar-sources.ts';
import { lastMinuteOfDay, localDateTimeOf } from './google-event-fields.ts';
import { isShownInPart } from './moved-event-times.ts';

/**
 * An event after the plan has changed to another time zone. An event of an outside calendar takes place at the same
 * moment, so it gets another time. One of the plan's own calendar keeps its time, as tasks do.
 */
export function eventAfterZoneChange(event: CalendarEvent, from: string, to: string): CalendarEvent {
  const { sourceId, date, start, end } = event;
  if (!start || !end || isLocalCalendarId(sourceId)) return event;
  const inNewZone = (clock: string) =>
    localDateTimeOf(momentOnClock(`${date}T${clock}:00`, from).toISOString(), to);
  const starts = inNewZone(start);
  const ends = inNewZone(end);
  // When an event ends that goes on past midnight is only known after the next sync.
  const isPart = isShownInPart(event) || ends.date > starts.date;
  return { ...event, date: starts.date, start: starts.clock, end: isPart ? lastMinuteOfDay : ends.clock };
}
