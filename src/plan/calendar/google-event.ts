import type { DayKey, IsoTime } from '#foundation/basic-types.ts';
import type { EventProps, GooglePerson } from './google-event-fields.ts';

/** Of one calendar at Google no more events are read at a time, or only a page more. */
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

/** Minutes before an event at which it is announced. */
export interface GoogleReminder {
  method: string;
  minutes: number;
}

/** An event in the shape of Google Calendar; the application's own calendar answers in it too. */
export interface GoogleEvent {
  /** None while it has not been saved. */
  id?: string;
  status?: string;
  /** Its kind, such as "focusTime"; none for an ordinary one. */
  eventType?: string;
  /** The series of an occurrence. */
  recurringEventId?: string;
  extendedProperties?: { private?: EventProps };
  summary?: string;
  description?: string;
  location?: string;
  start?: GoogleEventTime;
  /** For whole days the first day that no longer belongs to the event. */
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
  /** Where its video meeting is held. */
  hangoutLink?: string;
  conferenceData?: {
    entryPoints?: { entryPointType?: string; uri?: string }[];
    /** Asks for a meeting to be made with it. */
    createRequest?: { requestId: string; conferenceSolutionKey: { type: string } };
  };
}

/**
 * An id for an event that is to be made at Google, from a text or else by chance. Who tries again after the answer was
 * lost then finds the event there, and makes no second one.
 */
export function newGoogleEventId(from: string = crypto.randomUUID()): string {
  return `orvane${Array.from(from, (sign) => sign.charCodeAt(0).toString(16)).join('')}`;
}
