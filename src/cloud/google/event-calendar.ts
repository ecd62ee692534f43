import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import type { EventFields } from '#plan/calendar/google-event-body.ts';

/** An event that exists in a calendar and therefore has an id. */
export type SavedEvent = GoogleEvent & { id: string };

/** The functions for reading and changing events of one calendar. */
export interface EventCalendar {
  create(fields: EventFields): SavedEvent;
  update(id: string, fields: EventFields): SavedEvent;
  remove(id: string): void;
  /** Throws if the event doesn't exist. */
  get(id: string): SavedEvent;
  /** Creates an event, or changes the one with this id. */
  saveRaw(id: string | null, body: GoogleEvent): SavedEvent;
  search(text: string): SavedEvent[];
  /** The events of a series that were changed or cancelled by themselves. */
  exceptions(seriesId: string): SavedEvent[];
}
