import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import type { EventFields } from '#plan/calendar/google-event-body.ts';

/** An event that is there for sure, as a calendar names it. */
export type SavedEvent = GoogleEvent & { id: string };

/** Writes and reads the events of one calendar. */
export interface EventCalendar {
  create(fields: EventFields): SavedEvent;
  update(id: string, fields: EventFields): SavedEvent;
  remove(id: string): void;
  /** Fails when there is no such event any more. */
  get(id: string): SavedEvent;
  /** Makes an event, or changes the one with this id, to what the body says. */
  saveRaw(id: string | null, body: GoogleEvent): SavedEvent;
  search(text: string): SavedEvent[];
}
