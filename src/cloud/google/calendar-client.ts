import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { NeedsConsentError } from '#plan/calendar/google-access.ts';
import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import { makeLocalCalendarSource } from './own-calendar.ts';
import { ownCalendarStore } from './own-calendar-store.ts';

/** What is known of an event that is made or changed; only what is there is written. */
export interface EventFields {
  title?: string;
  date?: DayKey;
  /** Nothing for whole days. */
  start?: ClockTime | null;
  end?: ClockTime | null;
  timeZone?: string;
  description?: string | null;
  location?: string | null;
  /** Minutes before the event. */
  reminders?: number[];
  boardId?: string | null;
  pillarId?: string | null;
  pillarIds?: string[];
  tags?: string[];
}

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

/** How an event is written: whether its guests are told, and whether a video meeting is made with it. */
export interface WriteOptions {
  notify?: boolean;
  withMeet?: boolean;
}

/**
 * The one way to the events of every calendar. All of them answer in one form, so no screen asks which calendar it
 * works on.
 */
export class GoogleCalendarClient {
  #local: EventCalendar | undefined;

  /** Takes the application's own calendar in. */
  useLocal(calendar: EventCalendar): void {
    this.#local = calendar;
  }

  /** Whether this build can reach Google at all. */
  isConfigured(): boolean {
    return false;
  }

  #calendar(id: string): EventCalendar {
    if (!isLocalCalendarId(id)) throw new NeedsConsentError();
    if (!this.#local) throw new Error('Orvane’s calendar is not ready yet.');
    return this.#local;
  }

  async searchEvents(calendarId: string, text: string): Promise<SavedEvent[]> {
    return this.#calendar(calendarId).search(text);
  }

  async getEvent(calendarId: string, eventId: string): Promise<SavedEvent> {
    return this.#calendar(calendarId).get(eventId);
  }

  async createEvent(calendarId: string, fields: EventFields): Promise<SavedEvent> {
    const made = this.#calendar(calendarId).create(fields);
    trackEvent('event_created', undefined, { type: 'event', id: made.id });
    return made;
  }

  async updateEvent(calendarId: string, eventId: string, fields: EventFields): Promise<SavedEvent> {
    return this.#calendar(calendarId).update(eventId, fields);
  }

  async deleteEvent(calendarId: string, eventId: string): Promise<void> {
    this.#calendar(calendarId).remove(eventId);
  }

  async deleteEventNotify(calendarId: string, eventId: string, _notify: boolean): Promise<void> {
    this.#calendar(calendarId).remove(eventId);
  }

  async saveRaw(
    calendarId: string,
    eventId: string | null,
    body: GoogleEvent,
    _options: WriteOptions = {},
  ): Promise<SavedEvent> {
    return this.#calendar(calendarId).saveRaw(eventId, body);
  }

  /** Takes an event to another calendar, where it may get another id. */
  async moveEvent(calendarId: string, eventId: string, targetId: string): Promise<SavedEvent> {
    const { id: _, ...body } = await this.getEvent(calendarId, eventId);
    const moved = await this.saveRaw(targetId, null, body);
    await this.deleteEvent(calendarId, eventId);
    return moved;
  }
}

let client: GoogleCalendarClient | undefined;

/** The client of this page, made on first use. */
export function googleClient(): GoogleCalendarClient {
  if (client) return client;
  client = new GoogleCalendarClient();
  const store = ownCalendarStore();
  if (store) client.useLocal(makeLocalCalendarSource(store));
  return client;
}
