import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, localDateKey } from '#foundation/dates.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { instanceOriginalDate, seriesStartDate } from '#plan/calendar/event-form.ts';
import type { GoogleEvent, GoogleEventTime } from '#plan/calendar/google-event.ts';
import type { GoogleCalendarClient, SavedEvent } from './calendar-client.ts';

/** A series, or another event, in its calendar. */
export interface EventPlace {
  calendarId: string;
  id: string;
}

// The plan's own calendar has copies of a series for so long. One that was moved by some weeks is still found.
const [daysBack, daysAhead, margin] = [30, 180, 28];

/** The events of a series by the days for which they were planned. */
async function occurrencesOf(
  client: GoogleCalendarClient,
  { calendarId, id }: EventPlace,
  today: DayKey,
): Promise<Map<DayKey, SavedEvent>> {
  const events = isLocalCalendarId(calendarId)
    ? await client.searchEvents(calendarId, '')
    : await client.listEvents(calendarId, addDays(today, -daysBack), addDays(today, daysAhead));
  const own = events.filter(({ recurringEventId }) => recurringEventId === id);
  return new Map(own.map((event) => [instanceOriginalDate(event), event]));
}

const momentOf = ({ date, dateTime = '' }: GoogleEventTime = {}) => date ?? new Date(dateTime).getTime();

function whatItSays({ summary = '', location = '', description = '', start, end }: GoogleEvent): string {
  return JSON.stringify([summary, location, description, momentOf(start), momentOf(end)]);
}

/**
 * Does to the events of a series what was done to single ones of the series that it was made from: some were called off,
 * others take place at another time or are called something else.
 */
export async function carryExceptions(
  client: GoogleCalendarClient,
  from: EventPlace,
  to: EventPlace,
  series: GoogleEvent,
): Promise<void> {
  // The rule of a series in another zone may name other days than those of this device.
  if (seriesStartDate(series) !== seriesStartDate(series, series.start?.timeZone)) return;
  const today = localDateKey(new Date());
  const before = await occurrencesOf(client, from, today);
  for (const [day, event] of await occurrencesOf(client, to, today)) {
    if (day < addDays(today, margin - daysBack) || day > addDays(today, daysAhead - margin)) continue;
    const was = before.get(day);
    if (!was) await client.deleteEvent(to.calendarId, event.id);
    else if (whatItSays(was) !== whatItSays(event)) {
      const { summary = '', location = '', description = '', start, end } = was;
      const times = { ...(start && { start }), ...(end && { end }) };
      await client.saveRaw(to.calendarId, event.id, { summary, location, description, ...times });
    }
  }
}
