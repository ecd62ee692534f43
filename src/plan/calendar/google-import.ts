import type { IsoTime } from '#foundation/basic-types.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { withoutAbsent } from '#plan/document/record-fields.ts';
import { endSince, storedEnd } from './event-hours.ts';
import { withShortTexts } from './event-texts.ts';
import type { GoogleEvent } from './google-event.ts';
import {
  allDayDates,
  attendeeOf,
  boardPropKey,
  localDateTimeOf,
  maxAttendees,
  meetLinkOf,
  migratePropKeys,
  pillarFromProp,
  pillarPropKey,
  pillarsAndTagsOf,
} from './google-event-fields.ts';

type SharedFields = Omit<CalendarEvent, 'id' | 'date' | 'start' | 'end' | 'allDay'>;

function sharedFields(event: GoogleEvent, sourceId: string, syncedAt: IsoTime): SharedFields {
  const guests = (event.attendees ?? []).filter((guest) => !guest.resource);
  const props = migratePropKeys(event.extendedProperties?.private);
  const boardId = props?.[boardPropKey];
  return withShortTexts({
    sourceId,
    title: (event.summary ?? '(no title)').trim(),
    free: event.transparency === 'transparent',
    seriesId: event.recurringEventId ?? null,
    eventType: event.eventType ?? 'DEFAULT',
    location: event.location ?? null,
    description: event.description?.trim() || null,
    link: event.htmlLink ?? null,
    meetLink: meetLinkOf(event),
    colorId: event.colorId ?? null,
    myResponse: event.attendees?.find((guest) => guest.self)?.responseStatus ?? null,
    organizer: attendeeOf(event.organizer),
    attendees: guests.slice(0, maxAttendees).flatMap((guest) => attendeeOf(guest) ?? []),
    ...(boardId && { boardId }),
    ...pillarFromProp(props?.[pillarPropKey]),
    ...pillarsAndTagsOf(props),
    syncedAt,
  });
}

/**
 * The records that the plan keeps for an event of another calendar. An all-day event has one for each day, any other a
 * single one, and a cancelled event none.
 */
export function importGoogleEvent(
  event: GoogleEvent,
  calendarId: string,
  syncedAt: IsoTime,
): CalendarEvent[] {
  const { id, start, end } = event;
  if (!id || event.status === 'cancelled') return [];
  const shared = sharedFields(event, calendarId, syncedAt);
  if (start?.date) {
    const first = start.date.slice(0, 10);
    return allDayDates(first, end?.date?.slice(0, 10) ?? first).map((date) => ({
      id: `${id}::${date}`,
      ...shared,
      date,
      start: null,
      end: null,
      allDay: true,
    }));
  }
  if (!start?.dateTime || !end?.dateTime) return [];
  const from = localDateTimeOf(start.dateTime);
  const hours = { start: from.clock, end: endSince(from, localDateTimeOf(end.dateTime)) };
  return [withoutAbsent({ id, ...shared, date: from.date, ...hours, ...storedEnd(hours), allDay: false })];
}
