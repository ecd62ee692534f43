import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import type { EventFields } from '#plan/calendar/google-event-body.ts';
import type { WholeSeries } from '#plan/calendar/series-changes.ts';
import type { SeriesException } from '#plan/calendar/series-exceptions.ts';

/** An event that exists in a calendar and therefore has an id. */
export type SavedEvent = GoogleEvent & { id: string };

/** The functions for reading and changing events of one calendar. */
export interface EventCalendar {
  create(fields: EventFields): SavedEvent;
  update(id: string, fields: EventFields): SavedEvent;
  remove(id: string): void;
  /** Throws if the event doesn't exist. */
  get(id: string): SavedEvent;
  /** Creates an event, or changes the one with this id. A series also gets its exceptions, in place of those so far. */
  saveRaw(id: string | null, body: GoogleEvent, exceptions?: readonly SeriesException[]): SavedEvent;
  search(text: string): SavedEvent[];
  /** The events of a series that were changed or cancelled by themselves. */
  exceptions(seriesId: string): SavedEvent[];
}

/** How to save an event. */
export interface WriteOptions {
  /** Whether to notify its guests. */
  notify?: boolean;
  /** Whether to create a video meeting. */
  withMeet?: boolean;
  /** All exceptions to a series. Only the plan's own calendar stores them together with it. */
  exceptions?: readonly SeriesException[];
}

/** Options for moving an event to another calendar. */
export interface MoveOptions {
  notify?: boolean;
  /** Called when the event will arrive even if the page is closed. */
  onNoted?: (() => void) | undefined;
  /**
   * What becomes of a series that changes at the same time. If only an event and the following ones move, `ended` has
   * the recurrence lines with which the old series ends.
   */
  as?: (WholeSeries & { ended?: string[] | undefined }) | undefined;
}

/** The functions for reading and changing events in all calendars. */
export interface Calendars {
  getEvent(calendarId: string, eventId: string, interactive?: boolean): Promise<SavedEvent>;
  listExceptions(calendarId: string, series: SavedEvent): Promise<SavedEvent[]>;
  createEvent(calendarId: string, fields: EventFields): Promise<SavedEvent>;
  updateEvent(calendarId: string, eventId: string, fields: EventFields): Promise<SavedEvent>;
  saveRaw(
    calendarId: string,
    eventId: string | null,
    body: GoogleEvent,
    options?: WriteOptions,
  ): Promise<SavedEvent>;
  moveEvent(
    calendarId: string,
    eventId: string,
    targetId: string,
    options?: MoveOptions,
  ): Promise<SavedEvent>;
  deleteEvent(calendarId: string, eventId: string): Promise<void>;
  deleteEventNotify(calendarId: string, eventId: string, notify: boolean): Promise<void>;
}
