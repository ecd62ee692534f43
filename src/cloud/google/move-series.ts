import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, localDateKey } from '#foundation/dates.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { instanceOriginalDate, laterDay, seriesStartDate } from '#plan/calendar/event-form.ts';
import { type GoogleEvent, type GoogleEventTime, mostListedEvents } from '#plan/calendar/google-event.ts';
import { localDateTimeOf } from '#plan/calendar/google-event-fields.ts';
import { expandRecurrence } from '#plan/calendar/series-days.ts';
import type { SavedEvent } from './event-calendar.ts';

/** The functions of the calendar client that are used here. */
interface Calendars {
  searchEvents(calendarId: string, text: string): Promise<SavedEvent[]>;
  listEvents(calendarId: string, firstDay: DayKey, lastDay: DayKey): Promise<SavedEvent[]>;
  deleteEvent(calendarId: string, eventId: string): Promise<void>;
  saveRaw(calendarId: string, eventId: string, body: GoogleEvent): Promise<SavedEvent>;
}

/** An event or a series in its calendar. */
export interface EventPlace {
  calendarId: string;
  id: string;
}

// How many days back and ahead single changes are searched for. This is the period for which the plan's own calendar
// stores copies of a series. The margin also finds events that were moved by some weeks.
const [daysBack, daysAhead, margin] = [30, 180, 28];

/** The events of a series by their originally planned days, and the last day up to which they are known. */
async function occurrencesOf(
  client: Calendars,
  { calendarId, id }: EventPlace,
  today: DayKey,
): Promise<{ known: Map<DayKey, SavedEvent>; until: DayKey }> {
  const events = isLocalCalendarId(calendarId)
    ? await client.searchEvents(calendarId, '')
    : await client.listEvents(calendarId, addDays(today, -daysBack), addDays(today, daysAhead));
  const own = events.filter(({ recurringEventId }) => recurringEventId === id);
  const [lastRead] = events.slice(-1);
  const isCutShort = events.length >= mostListedEvents && lastRead;
  return {
    known: new Map(own.map((event) => [instanceOriginalDate(event), event])),
    until: addDays(isCutShort ? seriesStartDate(lastRead) : addDays(today, daysAhead), -margin),
  };
}

const momentOf = ({ date, dateTime = '' }: GoogleEventTime = {}): number => Date.parse(date ?? dateTime);
const lengthOf = ({ start, end }: GoogleEvent): number => momentOf(end) - momentOf(start);

/** The fields of a single event that differ from its series. */
function ownChanges(event: GoogleEvent, series: GoogleEvent): GoogleEvent {
  const { start, end } = event;
  const zone = series.start?.timeZone;
  const clockOf = ({ dateTime }: GoogleEventTime = {}) => dateTime && localDateTimeOf(dateTime, zone).clock;
  const isMoved =
    seriesStartDate(event) !== instanceOriginalDate(event) ||
    clockOf(start) !== clockOf(series.start) ||
    lengthOf(event) !== lengthOf(series);
  const texts = (['summary', 'location', 'description'] as const).flatMap((name) => {
    const text = event[name] ?? '';
    return text === (series[name] ?? '') ? [] : [[name, text]];
  });
  return { ...Object.fromEntries(texts), ...(isMoved && start && end && { start, end }) };
}

/** Changes of single events in a series, by their originally planned days. */
export interface Exceptions {
  calledOff: readonly DayKey[];
  /** The events with another time, title or other fields. */
  changed: ReadonlyMap<DayKey, GoogleEvent>;
}

/** Finds the changes of single events in a series, in the period around today. */
export async function exceptionsOf(
  client: Calendars,
  { series, ...place }: EventPlace & { series: GoogleEvent },
): Promise<Exceptions> {
  // If the rule counts its days in another time zone, they may differ from those of the plan.
  if (seriesStartDate(series) !== seriesStartDate(series, series.start?.timeZone)) {
    return { calledOff: [], changed: new Map() };
  }
  const { known, until } = await occurrencesOf(client, place, localDateKey(new Date()));
  const planned = expandRecurrence(series.recurrence, seriesStartDate(series), until);
  const changed = [...known].flatMap(([day, event]) => {
    const changes = ownChanges(event, series);
    return Object.keys(changes).length ? [[day, changes] as const] : [];
  });
  return { calledOff: planned.filter((day) => !known.has(day)), changed: new Map(changed) };
}

/**
 * Applies the changes of single events to a series that was moved, or that was created from another one. `nextDay`
 * converts the old day of an event to the new one. With `after`, only changes after that day are applied.
 */
export async function carryExceptions(
  client: Calendars,
  { calledOff, changed }: Exceptions,
  to: EventPlace,
  { nextDay = (day: DayKey) => day, after = '' } = {},
): Promise<void> {
  if (!calledOff.length && !changed.size) return;
  const today = localDateKey(new Date());
  const first = laterDay(after, addDays(today, margin - daysBack));
  const left = new Set(calledOff.map(nextDay));
  const changes = new Map([...changed].map(([day, each]) => [nextDay(day), each]));
  const made = await occurrencesOf(client, to, today);
  for (const [day, { id }] of made.known) {
    if (day <= first) continue;
    const change = changes.get(day);
    if (left.has(day)) await client.deleteEvent(to.calendarId, id);
    else if (change) await client.saveRaw(to.calendarId, id, change);
  }
}
