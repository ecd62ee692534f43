import type { DayKey } from '#foundation/basic-types.ts';
import { currentTimeZone, daysBetween, momentOnClock } from '#foundation/dates.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { instanceOriginalDate, seriesStartDate } from '#plan/calendar/event-form.ts';
import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import { localDateTimeOf } from '#plan/calendar/google-event-fields.ts';
import { sameJson } from '#plan/changes/change-lists.ts';
import { seriesCopyId } from '#plan/document/ids.ts';
import type { SavedEvent } from './event-calendar.ts';

/** The functions of the calendar client that are used here. */
interface Calendars {
  listExceptions(calendarId: string, series: SavedEvent): Promise<SavedEvent[]>;
  deleteEvent(calendarId: string, eventId: string): Promise<void>;
  saveRaw(
    calendarId: string,
    eventId: string,
    body: GoogleEvent,
    options?: { notify?: boolean; withMeet?: boolean },
  ): Promise<SavedEvent>;
}

/** The fields, besides times, that each event of a series can have of its own, with what they are if they are missing. */
export const usualFields = {
  summary: '',
  description: '',
  location: '',
  colorId: null,
  transparency: 'opaque',
  visibility: 'default',
  reminders: { useDefault: true },
  attendees: [],
  extendedProperties: {},
  guestsCanModify: false,
  guestsCanInviteOthers: true,
  guestsCanSeeOtherGuests: true,
} satisfies GoogleEvent;

/** A single event of a series that was changed or cancelled by itself. */
export interface SeriesException {
  id: string;
  seriesId: string;
  /** The day for which it was planned, in the time zone of the series. */
  day: DayKey;
  /** The fields in which it differs from the series. Undefined if it was cancelled. */
  changes: GoogleEvent | undefined;
  /** Whether somebody is invited to this event only. */
  hasOwnGuests: boolean;
}

/** The video meeting of an event. The request by which it was once created must not be sent again. */
export function meetingOf({ conferenceData }: GoogleEvent): Pick<GoogleEvent, 'conferenceData'> {
  const { createRequest: _, ...meeting } = conferenceData ?? {};
  return meeting.entryPoints ? { conferenceData: meeting } : {};
}

/** At what time of the day an event begins, and how long it lasts. */
function hoursOf({ start, end }: GoogleEvent, zone: string | undefined): unknown {
  if (start?.date) return daysBetween(start.date, end?.date ?? start.date);
  const [from, to] = [start, end].map((time) => localDateTimeOf(time?.dateTime ?? '', zone));
  return from && to && [from.clock, daysBetween(from.date, to.date), to.clock];
}

/** The fields of a single event that differ from its series. */
function ownChanges(event: GoogleEvent, series: GoogleEvent): GoogleEvent {
  const { start, end } = event;
  const zone = series.start?.timeZone;
  const isMoved =
    seriesStartDate(event, zone) !== instanceOriginalDate(event, zone) ||
    !sameJson(hoursOf(event, zone), hoursOf(series, zone));
  const fields = Object.entries(usualFields).flatMap(([name, usual]) => {
    const [own, common] = [event, series].map((each) => each[name as keyof GoogleEvent] ?? usual);
    return sameJson(own, common) ? [] : [[name, own]];
  });
  const [meeting, usualMeeting] = [meetingOf(event), meetingOf(series)];
  return {
    ...Object.fromEntries(fields),
    ...(!sameJson(meeting, usualMeeting) && meeting),
    ...(isMoved && start && end && { start, end }),
  };
}

/** Finds the events of a series that were changed or cancelled by themselves. */
export async function exceptionsOf(
  client: Calendars,
  calendarId: string,
  series: SavedEvent,
): Promise<SeriesException[]> {
  const invited = new Set(series.attendees?.map(({ email }) => email));
  return (await client.listExceptions(calendarId, series)).map((event) => ({
    id: event.id,
    seriesId: series.id,
    day: instanceOriginalDate(event, series.start?.timeZone),
    changes: event.status === 'cancelled' ? undefined : ownChanges(event, series),
    hasOwnGuests: event.attendees?.some(({ email }) => !invited.has(email)) ?? false,
  }));
}

/** The id at Google of the event that a series has on a day. All-day ones have the same form as here. */
function idAtGoogle(seriesId: string, day: DayKey, { start }: GoogleEvent): string {
  if (!start?.dateTime) return seriesCopyId(seriesId, day);
  const { timeZone: zone = currentTimeZone() } = start;
  const { clock } = localDateTimeOf(start.dateTime, zone);
  const moment = momentOnClock(`${day}T${clock}:00`, zone).toISOString();
  return `${seriesId}_${moment.slice(0, 19).replace(/[-:]/g, '')}Z`;
}

/**
 * Applies the changes of single events to a series that was moved, or that was created from another one. `nextDay`
 * converts the old day of an event to the new one, each in the time zone of its series. It returns undefined if the
 * series doesn't take place then.
 */
export async function carryExceptions(
  client: Calendars,
  exceptions: readonly SeriesException[],
  calendarId: string,
  to: SavedEvent,
  { nextDay = (day: DayKey): DayKey | undefined => day, notify = false } = {},
): Promise<void> {
  const next = new Map<string, SeriesException>();
  for (const exception of exceptions) {
    const { id, seriesId } = exception;
    const day = nextDay(exception.day);
    // At Google, the events of a series don't always have ids that begin with that of the series.
    const common = seriesId === to.id ? id.replace(/_[^_]*$/, '') : to.id;
    const idOn = isLocalCalendarId(calendarId) ? seriesCopyId : idAtGoogle;
    if (day) next.set(idOn(common, day, to), exception);
  }
  for (const [id, { changes, hasOwnGuests }] of next) {
    if (!changes) await client.deleteEvent(calendarId, id);
    else if (Object.keys(changes).length) {
      const options = { notify: notify && hasOwnGuests, withMeet: Boolean(changes.conferenceData) };
      await client.saveRaw(calendarId, id, changes, options);
    }
  }
}
