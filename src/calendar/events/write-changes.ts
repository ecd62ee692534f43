import { googleClient } from '#cloud/google/calendar-client.ts';
import type { Calendars } from '#cloud/google/event-calendar.ts';
import { type EventChanges, noteUnsentEvent, sendNoted } from '#cloud/google/unsent-events.ts';
import { calendarEventId } from '#plan/calendar/calendar-events.ts';
import { endOf } from '#plan/calendar/event-hours.ts';
import { isShownInPart } from '#plan/calendar/moved-event-times.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { moveRecurringEvent } from './recurring-events.ts';

/** Answers an invitation, and tells the others. */
async function sendAnswer(client: Calendars, event: CalendarEvent, responseStatus: string): Promise<void> {
  const id = calendarEventId(event);
  const { attendees = [] } = await client.getEvent(event.sourceId, id);
  const answered = attendees.map((guest) => (guest.self ? { ...guest, responseStatus } : guest));
  await client.saveRaw(event.sourceId, id, { attendees: answered }, { notify: true });
}

/** Changes an event in Google Calendar. The plan may contain only a part of the event, such as one of its days. */
export async function writeChanges(
  client: Calendars,
  event: CalendarEvent,
  { date, start, end, myResponse, ...words }: EventChanges,
): Promise<void> {
  if (myResponse) await sendAnswer(client, event, myResponse);
  const isMoved = Boolean(date ?? start ?? end);
  const time = {
    date: date ?? event.date,
    start: start ?? event.start ?? null,
    end: end ?? endOf(event) ?? null,
  };
  const isCarried = isMoved && isShownInPart(event);
  if (isCarried) await moveRecurringEvent(event, 'this', time, { client });
  const fields = { ...words, ...(isMoved && !isCarried && time) };
  if (Object.keys(fields).length) await client.updateEvent(event.sourceId, calendarEventId(event), fields);
}

/**
 * Changes an event in Google Calendar, which gets the change even if the page is closed before it was sent. `send` does
 * it, if there is more to do than that.
 */
export function sendChanges(
  event: CalendarEvent,
  changes: EventChanges,
  send = () => writeChanges(googleClient(), event, changes),
): Promise<void> {
  return sendNoted(noteUnsentEvent({ event, firstDay: event.date, scope: 'this', changes }), send);
}
