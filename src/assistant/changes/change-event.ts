import { writeToCalendar } from '#assistant/proposals/calendar-write.ts';
import { moveRecurringEvent } from '#calendar/events/recurring-events.ts';
import type { GoogleCalendarClient } from '#cloud/google/calendar-client.ts';
import { recordById } from '#foundation/records.ts';
import type { ChangeProposal } from '#plan/assistant/proposals.ts';
import { calendarEventId } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { isShownInPart } from '#plan/calendar/carried-event.ts';
import type { EventFields } from '#plan/calendar/google-event-body.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

type EventChanges = Pick<EventFields, 'title' | 'date' | 'start' | 'end' | 'location'>;

/** Changes an event of a calendar at Google, of which the plan may show one day only. */
async function writeToGoogle(
  client: GoogleCalendarClient,
  event: CalendarEvent,
  { date, start, end, ...words }: EventChanges,
): Promise<void> {
  const isMoved = Boolean(date ?? start ?? end);
  const time = {
    date: date ?? event.date,
    start: start ?? event.start ?? null,
    end: end ?? event.end ?? null,
  };
  const isCarried = isMoved && isShownInPart(event);
  if (isCarried) await moveRecurringEvent(event, 'this', time);
  const fields = { ...words, ...(isMoved && !isCarried && time) };
  if (Object.keys(fields).length) await client.updateEvent(event.sourceId, calendarEventId(event), fields);
}

/** Changes an event in its calendar; the plan shows that at once, and no longer when the calendar does not take it. */
export function changeEvent(store: PlanStore, id: string, patch: ChangeProposal['patch']): void {
  const event = recordById(store.events, id);
  if (!event) return;
  const before = { ...event };
  const { sourceId: calendarId } = event;
  const changes = patch as EventChanges;
  const failure = 'Assistant event change not saved';
  if (isLocalCalendarId(calendarId)) {
    // It lies in the plan: this is written before the step to undo ends.
    const write = (client: GoogleCalendarClient) => client.updateEvent(calendarId, id, changes);
    void writeToCalendar(store, { calendarId, write, failure });
    return;
  }
  const shown = { ...changes, ...(changes.start && { allDay: false }) };
  store.patchEvent(id, shown);
  void writeToCalendar(store, {
    calendarId,
    write: (client) => writeToGoogle(client, before, changes),
    failure,
    takeBack: () => {
      const { title, date, start, end, location, allDay } = before;
      store.patchEvent(id, { title, date, start, end, location, allDay });
    },
  });
}
