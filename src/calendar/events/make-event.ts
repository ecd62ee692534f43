import { googleClient } from '#cloud/google/calendar-client.ts';
import type { SavedEvent } from '#cloud/google/event-calendar.ts';
import { answeredCalendars } from '#cloud/google/resumable-changes.ts';
import { noteUnsentEvent, sendNoted, type UnsentEvent } from '#cloud/google/unsent-events.ts';
import { todayKey } from '#foundation/dates.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { newGoogleEventId } from '#plan/calendar/google-event.ts';
import type { EventFields } from '#plan/calendar/google-event-body.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { showMade } from './calendar-sync.ts';

/** Sends a new event to its outside calendar, and shows it. */
export async function sendNewEvent(
  store: PlanStore,
  unsent: UnsentEvent,
  fields: EventFields,
): Promise<SavedEvent> {
  const { sourceId } = unsent.event;
  const client = answeredCalendars(googleClient(), unsent);
  const made = await sendNoted(unsent, () => client.createEvent(sourceId, fields));
  showMade(store, sourceId, made);
  return made;
}

/** Creates an event in a calendar. An outside calendar gets it even if the page is closed before it was sent. */
export async function makeEvent(
  store: PlanStore,
  calendarId: string,
  given: EventFields,
): Promise<SavedEvent> {
  if (isLocalCalendarId(calendarId)) return googleClient().createEvent(calendarId, given);
  const fields = { ...given, newId: given.newId ?? newGoogleEventId() };
  const { newId: id, title = '', date = todayKey() } = fields;
  const event = { id, sourceId: calendarId, title, date };
  return sendNewEvent(store, noteUnsentEvent({ event, firstDay: date, scope: 'this', fields }), fields);
}
