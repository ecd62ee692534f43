import type { DayKey } from '#foundation/basic-types.ts';
import { buildConfig, canReachGoogle } from '#foundation/build-settings.ts';
import { currentTimeZone, momentOnClock } from '#foundation/dates.ts';
import { hasGuestsToTell } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import {
  calendarErrorText,
  calendarWriteErrorText,
  EventGoneError,
  isQuotaRefusal,
  QuotaError,
} from '#plan/calendar/google-access.ts';
import {
  type GoogleEvent,
  type GoogleEventTime,
  type GoogleReminder,
  mostListedEvents,
  newGoogleEventId,
} from '#plan/calendar/google-event.ts';
import { type EventFields, googleEventBody } from '#plan/calendar/google-event-body.ts';
import { timeWithoutOffset } from '#plan/calendar/google-event-fields.ts';
import { importGoogleEvent } from '#plan/calendar/google-import.ts';
import { repeatLinesForGoogle, repeatLinesFromGoogle } from '#plan/calendar/google-repeat-lines.ts';
import { changeSeries, type WholeSeries } from '#plan/calendar/series-changes.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { Calendars, EventCalendar, MoveOptions, SavedEvent, WriteOptions } from './event-calendar.ts';
import { GoogleConnection, type GoogleRequest } from './google-connection.ts';
import { googleLinkIn } from './google-link.ts';
import { makeLocalCalendarSource } from './own-calendar.ts';
import { ownCalendarStore } from './own-calendar-store.ts';
import { sendPatiently } from './patient-sending.ts';
import { leaveUnsentEvent, noteUnsentEvent, settleUnsentEvent } from './unsent-events.ts';
import { createSeries, readSeries } from './whole-series.ts';

/** A calendar of the person's Google account. */
export interface GoogleCalendarEntry {
  id: string;
  summary?: string;
  accessRole?: string;
  primary?: boolean;
  defaultReminders?: GoogleReminder[];
}

interface Page {
  items?: SavedEvent[];
  nextPageToken?: string;
}

const searchedDays = 365;
/** Enough for a daily event. */
const mostFound = 1000;
const dayMs = 24 * 60 * 60_000;

const eventsPath = (calendarId: string) => `/calendars/${encodeURIComponent(calendarId)}/events`;
const eventPath = (calendarId: string, eventId: string) =>
  `${eventsPath(calendarId)}/${encodeURIComponent(eventId)}`;

function fromGoogle(event: SavedEvent): SavedEvent {
  const { recurrence } = event;
  return recurrence ? { ...event, recurrence: repeatLinesFromGoogle(recurrence) } : event;
}

/** An event that begins in the hour that the clocks skip begins an hour later at Google. Its end moves if needed. */
function withLength(event: GoogleEvent): GoogleEvent {
  const { start, end } = event;
  const [from = '', to = ''] = [start?.dateTime, end?.dateTime];
  if (!timeWithoutOffset.test(from) || !timeWithoutOffset.test(to)) return event;
  const { timeZone = currentTimeZone() } = start ?? {};
  const begins = momentOnClock(from, timeZone);
  if (momentOnClock(to, timeZone) > begins) return event;
  const ends = begins.getTime() + Date.parse(`${to}Z`) - Date.parse(`${from}Z`);
  return { ...event, end: { dateTime: new Date(ends).toISOString(), timeZone } };
}

function toGoogle(body: GoogleEvent): GoogleEvent {
  const { recurrence } = body;
  return recurrence ? { ...body, recurrence: repeatLinesForGoogle(recurrence) } : body;
}

/**
 * A complete time that replaces another one. Google keeps fields that are missing in a change, so they have to be set
 * to null.
 */
function wholeTime({ date, dateTime, timeZone }: GoogleEventTime): object {
  return date ? { date, dateTime: null, timeZone: null } : { date: null, dateTime, timeZone };
}

/** Converts an event to the form of a change for Google. */
function toGoogleChange(body: GoogleEvent): object {
  const { start, end, reminders } = body;
  return {
    ...toGoogle(body),
    ...(start && { start: wholeTime(start) }),
    ...(end && { end: wholeTime(end) }),
    ...(reminders?.useDefault && { reminders: { useDefault: true, overrides: [] } }),
  };
}

async function refusalBy(response: Response, say: typeof calendarErrorText): Promise<Error> {
  const text = await say(response);
  return (await isQuotaRefusal(response)) ? new QuotaError(text) : new Error(text);
}

async function savedEvent(response: Response): Promise<SavedEvent> {
  if (!response.ok) throw await refusalBy(response, calendarWriteErrorText);
  return fromGoogle(await response.json());
}

const sendUpdates = (notify = false) => (notify ? 'all' : 'none');

/**
 * The client for events in all calendars, including the plan's own. Its answers have the same form for every calendar,
 * so screens don't have to distinguish them.
 */
export class GoogleCalendarClient extends GoogleConnection implements Calendars {
  #local: EventCalendar | undefined;

  /** Adds the plan's own calendar. */
  useLocal(calendar: EventCalendar): void {
    this.#local = calendar;
  }

  /** The plan's own calendar if this is its id. Undefined for a Google calendar. */
  #own(calendarId: string): EventCalendar | undefined {
    if (!isLocalCalendarId(calendarId)) return undefined;
    if (!this.#local) throw new Error('Orvane’s calendar is not ready yet.');
    return this.#local;
  }

  async #read<Answer>(path: string, query: GoogleRequest['query'], interactive: boolean): Promise<Answer> {
    const address = buildConfig.services.googleCalendar + path;
    const response = await this.request(address, { query }, () => this.token(interactive));
    if (response.status === 404 || response.status === 410) {
      throw new EventGoneError(await calendarErrorText(response));
    }
    if (!response.ok) throw await refusalBy(response, calendarErrorText);
    return response.json();
  }

  #send(path: string, request: GoogleRequest): Promise<Response> {
    return this.request(buildConfig.services.googleCalendar + path, request, () => this.tokenForWrite());
  }

  async #write(path: string, request: GoogleRequest): Promise<SavedEvent> {
    return savedEvent(await this.#send(path, request));
  }

  async #delete(calendarId: string, eventId: string, query: GoogleRequest['query']): Promise<void> {
    const response = await this.#send(eventPath(calendarId, eventId), { method: 'DELETE', query });
    // If the event was already deleted (status 410), there is nothing left to do.
    if (!response.ok && response.status !== 410) throw await refusalBy(response, calendarWriteErrorText);
  }

  /** The calendars of the person's Google account. */
  async listCalendars(interactive = true): Promise<GoogleCalendarEntry[]> {
    const query = { maxResults: '250', minAccessRole: 'reader' };
    const { items = [] } = await this.#read<{ items?: GoogleCalendarEntry[] }>(
      '/users/me/calendarList',
      query,
      interactive,
    );
    return items;
  }

  /** The events of a Google calendar between two days. Each occurrence of a series is a separate event. */
  async listEvents(
    calendarId: string,
    firstDay: DayKey,
    lastDay: DayKey,
    interactive = true,
  ): Promise<SavedEvent[]> {
    const zone = currentTimeZone();
    const query = {
      timeMin: momentOnClock(`${firstDay}T00:00:00`, zone).toISOString(),
      timeMax: momentOnClock(`${lastDay}T23:59:59`, zone).toISOString(),
      singleEvents: 'true',
      orderBy: 'startTime',
    };
    return this.#readPages(calendarId, query, interactive, mostListedEvents);
  }

  async #readPages(
    calendarId: string,
    query: GoogleRequest['query'],
    interactive: boolean,
    most: number,
  ): Promise<SavedEvent[]> {
    const events: SavedEvent[] = [];
    let pageToken: string | undefined;
    do {
      const asked = { ...query, maxResults: '250', showDeleted: 'false', pageToken };
      const page: Page = await this.#read(eventsPath(calendarId), asked, interactive);
      events.push(...(page.items ?? []));
      pageToken = page.nextPageToken;
    } while (pageToken && events.length < most);
    return events;
  }

  /** The events of a series that were changed or cancelled by themselves, however far off. */
  async listExceptions(calendarId: string, { id, iCalUID }: SavedEvent): Promise<SavedEvent[]> {
    const own = this.#own(calendarId);
    if (own) return own.exceptions(id);
    const query = { iCalUID, singleEvents: 'false' };
    const events = await this.#readPages(calendarId, query, true, Number.POSITIVE_INFINITY);
    return events.filter(({ recurringEventId }) => recurringEventId === id);
  }

  /** Finds events that contain a text, up to a year back and a year ahead. Never asks the person for access. */
  async searchEvents(calendarId: string, text: string): Promise<SavedEvent[]> {
    const own = this.#own(calendarId);
    if (own) return own.search(text);
    const query = {
      q: text,
      singleEvents: 'true',
      orderBy: 'startTime',
      timeMin: new Date(Date.now() - searchedDays * dayMs).toISOString(),
      timeMax: new Date(Date.now() + searchedDays * dayMs).toISOString(),
    };
    return this.#readPages(calendarId, query, false, mostFound);
  }

  async getEvent(calendarId: string, eventId: string, interactive = true): Promise<SavedEvent> {
    const own = this.#own(calendarId);
    if (own) return own.get(eventId);
    return fromGoogle(await this.#read(eventPath(calendarId, eventId), {}, interactive));
  }

  async createEvent(calendarId: string, fields: EventFields): Promise<SavedEvent> {
    const made = this.#own(calendarId)?.create(fields) ?? (await this.#createAtGoogle(calendarId, fields));
    trackEvent('event_created', undefined, { type: 'event', id: made.id });
    return made;
  }

  async #createAtGoogle(calendarId: string, fields: EventFields): Promise<SavedEvent> {
    const body = { id: newGoogleEventId(), ...googleEventBody(fields) };
    const create = () => this.saveRaw(calendarId, null, body);
    // If only the answer was lost, the event exists and is found by its id.
    return create().catch((error: unknown) => {
      if (error instanceof TypeError) return create();
      throw error;
    });
  }

  async updateEvent(calendarId: string, eventId: string, fields: EventFields): Promise<SavedEvent> {
    const own = this.#own(calendarId);
    if (own) return own.update(eventId, fields);
    return this.saveRaw(calendarId, eventId, googleEventBody(fields));
  }

  async deleteEvent(calendarId: string, eventId: string): Promise<void> {
    const own = this.#own(calendarId);
    if (own) own.remove(eventId);
    else await this.#delete(calendarId, eventId, {});
  }

  /** Deletes an event. `notify` says whether its guests are told. */
  async deleteEventNotify(calendarId: string, eventId: string, notify: boolean): Promise<void> {
    const own = this.#own(calendarId);
    if (own) own.remove(eventId);
    else await this.#delete(calendarId, eventId, { sendUpdates: sendUpdates(notify) });
  }

  /**
   * Creates an event, or changes the one with this id. In a Google calendar, a new event gets the id from the body if
   * there is one.
   */
  async saveRaw(
    calendarId: string,
    eventId: string | null,
    body: GoogleEvent,
    { notify, withMeet, exceptions }: WriteOptions = {},
  ): Promise<SavedEvent> {
    const own = this.#own(calendarId);
    if (own) return own.saveRaw(eventId, body, exceptions);
    const event = withLength(body);
    const query = { sendUpdates: sendUpdates(notify), conferenceDataVersion: withMeet ? '1' : undefined };
    if (!eventId) {
      const made = await this.#send(eventsPath(calendarId), { method: 'POST', query, body: toGoogle(event) });
      if (made.status !== 409 || !event.id) return savedEvent(made);
    }
    const { id = '', ...changes } = event;
    // An earlier attempt to create the event may have been taken back.
    const news = eventId ? changes : { ...changes, status: 'confirmed' };
    const request: GoogleRequest = { method: 'PATCH', query, body: toGoogleChange(news) };
    return this.#write(eventPath(calendarId, eventId ?? id), request);
  }

  /**
   * Moves an event or a series to another calendar. It may get another id there. In the plan's own calendar, an event
   * has no guests: `notify` then says whether they are told that it is cancelled for them.
   */
  async moveEvent(
    calendarId: string,
    eventId: string,
    targetId: string,
    { notify = false, onNoted = () => {}, as }: MoveOptions = {},
  ): Promise<SavedEvent> {
    const [own, target] = [this.#own(calendarId), this.#own(targetId)];
    if (!own && !target) {
      const query = { destination: targetId };
      return this.#write(`${eventPath(calendarId, eventId)}/move`, { method: 'POST', query });
    }
    const event = await this.getEvent(calendarId, eventId);
    const whole = as ?? (await this.#movedWhole(calendarId, event, target ? 'own' : 'other'));
    const moved = await createSeries(this, targetId, whole, { id: newGoogleEventId(eventId), notify });
    try {
      const ended = as?.ended;
      if (!own) await this.#deleteMoved(calendarId, event, moved.id, { notify, onNoted, ended });
      else if (ended) own.saveRaw(event.recurringEventId ?? eventId, { recurrence: ended });
      else own.remove(eventId);
    } catch (error) {
      await this.deleteEvent(targetId, moved.id).catch(() => {});
      throw error;
    }
    return moved;
  }

  /** What an event is in another calendar. */
  async #movedWhole(calendarId: string, event: SavedEvent, goesTo: 'own' | 'other'): Promise<WholeSeries> {
    if (!event.recurrence?.length) return { event, exceptions: [] };
    const series = await readSeries(this, calendarId, event, '');
    return changeSeries(series, { occurrence: event, scope: 'all', changes: {}, goesTo });
  }

  /**
   * Deletes an event at Google that was copied to the plan's own calendar, or ends its series if the following ones
   * were copied, too. Only fails if the event is still at Google. Until Google has answered, the deletion is stored, so
   * that the event is neither lost nor there twice.
   */
  async #deleteMoved(
    calendarId: string,
    event: SavedEvent,
    movedTo: string,
    { notify, onNoted, ended }: { notify: boolean; onNoted: () => void; ended: string[] | undefined },
  ): Promise<void> {
    const { id, recurrence, recurringEventId = id } = event;
    const [first] = importGoogleEvent(event, calendarId, '');
    // Somebody else has deleted it.
    if (!first) return;
    const which = recurrence?.length
      ? ({ event: { ...first, seriesId: id }, scope: 'all' } as const)
      : ({ event: first, scope: ended ? 'following' : 'this' } as const);
    const tellsGuests = notify && hasGuestsToTell(first);
    const unsent = noteUnsentEvent({ ...which, firstDay: first.date, movedTo, notify: tellsGuests });
    onNoted();
    const remove = async () => {
      if (!ended) await this.deleteEventNotify(calendarId, id, tellsGuests);
      else await this.saveRaw(calendarId, recurringEventId, { recurrence: ended }, { notify: tellsGuests });
    };
    try {
      await sendPatiently(remove, unsent);
      settleUnsentEvent(unsent, true);
    } catch (error) {
      const isThere = await this.getEvent(calendarId, id, false).then(
        ({ status }) => status !== 'cancelled',
        (problem) => (problem instanceof EventGoneError ? false : undefined),
      );
      if (isThere === undefined) leaveUnsentEvent(unsent);
      else settleUnsentEvent(unsent, !isThere);
      if (isThere) throw error;
    }
  }
}

let client: GoogleCalendarClient | undefined;
let connectedStore: PlanStore | undefined;

/** The client of this page. It is created on first use, which can be before the plan is open. */
export function googleClient(): GoogleCalendarClient {
  client ??= new GoogleCalendarClient(canReachGoogle() ? buildConfig.googleClientId : '');
  const store = ownCalendarStore();
  if (store && store !== connectedStore) {
    connectedStore = store;
    client.useLocal(makeLocalCalendarSource(store));
    client.useServer(googleLinkIn(store));
  }
  return client;
}
