import type { DayKey, IsoTime } from '#foundation/basic-types.ts';
import type { EventProps, GooglePerson } from './google-event-fields.ts';

/** The most events that are read from one Google calendar at a time. The last page may exceed this. */
export const mostListedEvents = 2000;

/** A day, or a moment in a zone. */
export interface GoogleEventTime {
  date?: DayKey;
  dateTime?: IsoTime;
  timeZone?: string;
}

/** A guest, or a room that was booked with an event. */
export interface GoogleAttendee extends GooglePerson {
  resource?: boolean;
}

/** A reminder, some minutes before an event. */
export interface GoogleReminder {
  method: string;
  minutes: number;
}

/** An event in the form that Google Calendar uses. The application's own calendar answers in the same form. */
export interface GoogleEvent {
  /** Missing until the event is saved. */
  id?: string;
  status?: string;
  /** The id that a series and all its events have in common. */
  iCalUID?: string;
  /** Its type, such as "focusTime"; missing for an ordinary event. */
  eventType?: string;
  /** The id of the series, if this is one of its events. */
  recurringEventId?: string;
  extendedProperties?: { private?: EventProps };
  summary?: string;
  description?: string;
  location?: string;
  start?: GoogleEventTime;
  /** For an all-day event, this is the first day that no longer belongs to it. */
  end?: GoogleEventTime;
  originalStartTime?: GoogleEventTime;
  recurrence?: string[];
  attendees?: GoogleAttendee[];
  organizer?: GooglePerson;
  guestsCanModify?: boolean;
  guestsCanInviteOthers?: boolean;
  guestsCanSeeOtherGuests?: boolean;
  transparency?: string;
  visibility?: string;
  reminders?: { useDefault?: boolean; overrides?: GoogleReminder[] };
  colorId?: string | null;
  /** Its page in the calendar service. */
  htmlLink?: string;
  /** The address of its video meeting. */
  hangoutLink?: string;
  conferenceData?: {
    entryPoints?: { entryPointType?: string; uri?: string }[];
    /** Asks for a meeting to be created with the event. */
    createRequest?: { requestId: string; conferenceSolutionKey: { type: string } };
  };
}

/**
 * An id for an event that is to be created at Google, derived from a text or random. If the answer is lost and the
 * event is sent again, Google finds it under this id and does not create a second one.
 */
export function newGoogleEventId(from: string = crypto.randomUUID()): string {
  return `orvane${Array.from(from, (sign) => sign.charCodeAt(0).toString(16)).join('')}`;
}
