import type { DayKey } from '#foundation/basic-types.ts';
import { currentTimeZone } from '#foundation/dates.ts';
import { sameJson } from '#plan/changes/change-lists.ts';
import { instanceOriginalDate, seriesStartDate } from './event-form.ts';
import type { GoogleEvent } from './google-event.ts';
import { seriesTimes } from './series-zones.ts';

/** An event of a series that was changed or cancelled by itself. */
export interface SeriesException {
  /** The day for which it was planned, in the time zone of the series. */
  day: DayKey;
  /** The fields in which it differs from the series. Undefined if it was cancelled. */
  changes: GoogleEvent | undefined;
  /** Whether somebody is invited to this event only. */
  hasOwnGuests?: boolean;
}

/** The fields, besides times, that each event of a series can have of its own, with their values if missing. */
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

/**
 * What another event takes over from an event, besides its times. The request by which its video meeting was once
 * created must not be sent again.
 */
export function copiedFields(event: GoogleEvent): GoogleEvent {
  const copied = Object.entries(event).filter(([name]) => name in usualFields);
  const { createRequest: _, ...meeting } = event.conferenceData ?? {};
  return { ...Object.fromEntries(copied), ...(meeting.entryPoints && { conferenceData: meeting }) };
}

/** The fields of a single event that differ from its series. */
function ownChanges(event: GoogleEvent, series: GoogleEvent): GoogleEvent {
  const { start, end } = event;
  const zone = series.start?.timeZone ?? currentTimeZone();
  const planned = seriesTimes(instanceOriginalDate(event, zone), series, {}, zone);
  const isMoved = !sameJson(seriesTimes(seriesStartDate(event, zone), event, {}, zone), planned);
  // A property that only the series has would stay if it were left out.
  const noProps = Object.keys(series.extendedProperties?.private ?? {}).map((name) => [name, '']);
  const [own, common] = [event, series].map((each) => {
    const props = { ...Object.fromEntries(noProps), ...each.extendedProperties?.private };
    return { ...usualFields, ...copiedFields(each), extendedProperties: { private: props } };
  }) as [GoogleEvent, GoogleEvent];
  const fields = Object.entries(own).filter(
    ([name, value]) => !sameJson(value, common[name as keyof GoogleEvent]),
  );
  return { ...Object.fromEntries(fields), ...(isMoved && start && end && { start, end }) };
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
    const { start, end } = event as Required<GoogleEvent>;
    const all = { ...usualFields, ...copiedFields(event), start, end, ...changes };
    return [{ id, day, changes: isWhole ? all : changes, hasOwnGuests }];
  });
}
