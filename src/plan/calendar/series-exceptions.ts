import type { DayKey } from '#foundation/basic-types.ts';
import { daysBetween } from '#foundation/dates.ts';
import { sameJson } from '#plan/changes/change-lists.ts';
import { instanceOriginalDate, seriesStartDate } from './event-form.ts';
import type { GoogleEvent } from './google-event.ts';
import { localDateTimeOf } from './google-event-fields.ts';

/** An event of a series that was changed or cancelled by itself. */
export interface SeriesException {
  /** The day for which it was planned, in the time zone of the series. */
  day: DayKey;
  /** The fields in which it differs from the series. Undefined if it was cancelled. */
  changes: GoogleEvent | undefined;
  /** Whether somebody is invited to this event only. */
  hasOwnGuests?: boolean;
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

/** The video meeting of an event. The request by which it was once created must not be sent again. */
function meetingOf({ conferenceData }: GoogleEvent): Pick<GoogleEvent, 'conferenceData'> {
  const { createRequest: _, ...meeting } = conferenceData ?? {};
  return meeting.entryPoints ? { conferenceData: meeting } : {};
}

/** What another event takes over from an event, besides its times. */
export function copiedFields(event: GoogleEvent): GoogleEvent {
  const copied = Object.entries(event).filter(([name]) => name in usualFields);
  return { ...Object.fromEntries(copied), ...meetingOf(event) };
}

/** What is saved of a whole series. */
export function seriesFields(series: GoogleEvent): GoogleEvent {
  const { start, end, recurrence } = series;
  return {
    ...copiedFields(series),
    ...(start && { start }),
    ...(end && { end }),
    ...(recurrence && { recurrence }),
  };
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
  // A property that only the series has would stay if it were left out.
  const noProps = Object.keys(series.extendedProperties?.private ?? {}).map((name) => [name, '']);
  const props = { ...Object.fromEntries(noProps), ...event.extendedProperties?.private };
  const [meeting, usualMeeting] = [meetingOf(event), meetingOf(series)];
  return {
    ...Object.fromEntries(fields),
    ...(fields.some(([name]) => name === 'extendedProperties') && { extendedProperties: { private: props } }),
    ...(!sameJson(meeting, usualMeeting) && meeting),
    ...(isMoved && start && end && { start, end }),
  };
}

/** An exception that its calendar has stored, with the id of its event there. */
export type StoredException = SeriesException & { id: string };

/**
 * The exceptions among the events of a series. An event that was put back to what the series says is none. With
 * `isWhole`, an event that was changed in one field keeps all others as well.
 */
export function exceptionsAmong(
  events: readonly (GoogleEvent & { id: string })[],
  series: GoogleEvent,
  isWhole = false,
): StoredException[] {
  const invited = new Set(series.attendees?.map(({ email }) => email));
  return events.flatMap((event): StoredException[] => {
    const { id, status, attendees } = event;
    const day = instanceOriginalDate(event, series.start?.timeZone);
    if (status === 'cancelled') return [{ id, day, changes: undefined }];
    const changes = ownChanges(event, series);
    if (!Object.keys(changes).length) return [];
    const hasOwnGuests = attendees?.some(({ email }) => !invited.has(email)) ?? false;
    return [
      {
        id,
        day,
        changes: isWhole ? { ...usualFields, ...seriesFields(event), ...changes } : changes,
        hasOwnGuests,
      },
    ];
  });
}
