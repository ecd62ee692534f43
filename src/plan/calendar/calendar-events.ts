import type { DayKey } from '#foundation/basic-types.ts';
import { daysBetween } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import { searchForm } from '#foundation/text-match.ts';
import type { CalendarEvent, EventType } from '#plan/document/calendar-types.ts';
import { derived } from '#plan/document/derived.ts';
import { parseSeriesCopyId } from '#plan/document/ids.ts';
import { defaultEventType, takesTime } from '#plan/document/plan-constants.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { currentSpace, currentSpaceId, inCurrentSpace } from '#plan/lists/current-space.ts';
import { isLocalCalendarId, sourceById, sourceShownIn, sourceShownInView } from './calendar-sources.ts';
import { plainDescriptionText } from './event-form.ts';
import { isLong, shownDays } from './event-hours.ts';
import { eventsAhead } from './series-ahead.ts';

/** The plan's events. */
export function planEvents(plan: PlanDocument): CalendarEvent[] {
  return plan.events ?? [];
}

function byTimeOfDay(a: CalendarEvent, b: CalendarEvent): number {
  if (Boolean(a.allDay) !== Boolean(b.allDay)) return a.allDay ? -1 : 1;
  const [startA, startB] = [a.start ?? '', b.start ?? ''];
  return startA < startB ? -1 : startA > startB ? 1 : 0;
}

const enabledEventsByDay = derived((plan): ReadonlyMap<DayKey, CalendarEvent[]> => {
  const days = new Map<DayKey, CalendarEvent[]>();
  for (const event of planEvents(plan)) {
    if (!sourceById(plan, event.sourceId)?.enabled) continue;
    for (const shown of shownDays(event)) {
      const events = days.get(shown.date);
      if (events) events.push(shown);
      else days.set(shown.date, [shown]);
    }
  }
  for (const events of days.values()) events.sort(byTimeOfDay);
  return days;
});

/**
 * The events of a day from calendars that are on: all-day ones first, then by their start. Of an event that began on an
 * earlier day, this is what is left of it.
 */
export function eventsOnDate(plan: PlanDocument, day: DayKey): CalendarEvent[] {
  const events = enabledEventsByDay(plan).get(day) ?? [];
  const ahead = eventsAhead(plan, day);
  return ahead.length ? [...events, ...ahead].sort(byTimeOfDay) : [...events];
}

/**
 * The id by which its calendar knows an event, and under which everything is found that belongs to the event. The plan
 * holds a record of its own for each day of a longer event, and the ids of these records change when the event moves.
 */
export function calendarEventId({ id }: { readonly id: string }): string {
  return id.split('::', 1)[0] ?? id;
}

const eventIds = (ids: readonly string[] = []): ReadonlySet<string> =>
  new Set(ids.map((id) => calendarEventId({ id })));
const hiddenEventIds = derived((plan) => eventIds(plan.settings.hiddenEvents));
const pinnedEventIds = derived((plan) => eventIds(plan.settings.pinnedEvents));

/** Whether the person hid a whole series. */
export function isSeriesHidden(plan: PlanDocument, seriesId: string): boolean {
  return hiddenEventIds(plan).has(`series:${seriesId}`);
}

/** Whether the person hid an event, or the series to which it belongs. */
export function isEventHidden(plan: PlanDocument, event: Pick<CalendarEvent, 'id' | 'seriesId'>): boolean {
  return (
    hiddenEventIds(plan).has(calendarEventId(event)) ||
    (!!event.seriesId && isSeriesHidden(plan, event.seriesId))
  );
}

/** Whether the person pinned an event. */
export function isEventPinned(plan: PlanDocument, event: Pick<CalendarEvent, 'id'>): boolean {
  return pinnedEventIds(plan).has(calendarEventId(event));
}

/** Whether an event of the application's own calendar has a space of its own. */
function hasOwnSpace(event: CalendarEvent): boolean {
  return isLocalCalendarId(event.sourceId) && Boolean(event.spaceId);
}

/** Whether an event belongs to the space that the person is looking at. */
export function eventInSpace(plan: PlanDocument, event: CalendarEvent): boolean {
  if (currentSpace() === 'all') return true;
  return inCurrentSpace(plan, hasOwnSpace(event) ? event.spaceId : sourceById(plan, event.sourceId)?.spaceId);
}

/** Whether the current space shows a new event of a calendar. The own calendar adds its events to that space. */
export function newEventInSpace(plan: PlanDocument, calendarId: string): boolean {
  if (isLocalCalendarId(calendarId) && currentSpaceId()) return true;
  return inCurrentSpace(plan, sourceById(plan, calendarId)?.spaceId);
}

/** Whether an event is shown: it belongs to the space that the person is looking at, and is not hidden. */
export function isEventVisible(plan: PlanDocument, event: CalendarEvent): boolean {
  if (!eventInSpace(plan, event)) return false;
  return plan.settings.showHiddenEvents === true || !isEventHidden(plan, event);
}

/** The events that a view shows on a day. */
export function eventsForView(plan: PlanDocument, day: DayKey, view?: string): CalendarEvent[] {
  return eventsOnDate(plan, day).filter((event) => {
    const source = sourceById(plan, event.sourceId);
    if (!source || !isEventVisible(plan, event)) return false;
    return hasOwnSpace(event) ? sourceShownInView(source, view) : sourceShownIn(source, view);
  });
}

const daysByEvent = derived((plan): ReadonlyMap<string, CalendarEvent[]> => {
  const days = new Map<string, CalendarEvent[]>();
  for (const event of planEvents(plan)) {
    const key = calendarEventId(event);
    if (key !== event.id) days.set(key, [...(days.get(key) ?? []), event]);
  }
  return days;
});

/**
 * The event that an id names. If the id names a day that an event of several days no longer covers, this is the event's
 * nearest day.
 */
export function eventById(plan: PlanDocument, id: string | null | undefined): CalendarEvent | undefined {
  const event = recordById(planEvents(plan), id);
  if (event || !id) return event;
  const [key = id, day = ''] = id.split('::', 2);
  const distance = ({ date }: CalendarEvent) => (day ? Math.abs(daysBetween(day, date)) : 0);
  const nearest = daysByEvent(plan)
    .get(key)
    ?.reduce((best, other) => (distance(other) < distance(best) ? other : best));
  if (nearest) return nearest;
  // The rest of an event after its first day has no record of its own.
  if (key !== id) return eventById(plan, key);
  return eventsAhead(plan, parseSeriesCopyId(id)?.day ?? '').find((ahead) => ahead.id === id);
}

/** Whether an event is shown above the hours of its days, as it lasts all day or longer. */
export function isAboveHours(plan: PlanDocument, event: CalendarEvent): boolean {
  return event.allDay || !event.start || isLong(eventById(plan, event.id) ?? event);
}

/**
 * The days of an event of the own calendar, by the id that they share. Only an event that lasts several days has more
 * than one.
 */
export function daysOfOwnEvent(events: readonly CalendarEvent[], id: string): CalendarEvent[] {
  return events
    .filter((event) => isLocalCalendarId(event.sourceId) && calendarEventId(event) === id)
    .sort((one, other) => compareKeys(one.date, other.date));
}

/** The events, with each that lasts several days only once, on the first of its days among them. */
export function eachEventOnce(events: readonly CalendarEvent[]): CalendarEvent[] {
  const seen = new Set<string>();
  return events.filter((event) => {
    const key = `${event.sourceId} ${calendarEventId(event)}`;
    return !seen.has(key) && seen.add(key);
  });
}

/** Whether an event contains a text, however either is written. */
export function eventSays({ title, description, location }: CalendarEvent, text: string): boolean {
  const said = [title, plainDescriptionText(description), location].join(' ');
  return searchForm(said).includes(searchForm(text));
}

/** Whether an event is the person's own and has guests, who have to be told when it is cancelled. */
export function hasGuestsToTell({ organizer, attendees }: CalendarEvent): boolean {
  return (!organizer || organizer.self === true) && Boolean(attendees?.some((guest) => !guest.self));
}

/** The id that all days and copies of an event share. The type that the person chose for it is stored under this id. */
export function wholeEventId(event: Pick<CalendarEvent, 'id' | 'seriesId'>): string {
  return event.seriesId || calendarEventId(event);
}

/** A guessed type of event, with the reason for the guess. */
export interface EventTypeGuess {
  type: EventType;
  reason: string;
}

/** The type that an event seems to have, if anything about it tells. */
export function guessEventType(event: CalendarEvent): EventTypeGuess | undefined {
  const serviceType = event.eventType?.toLowerCase();
  if (serviceType === 'workinglocation') return { type: 'marker', reason: 'a working location' };
  if (event.allDay) return { type: 'marker', reason: 'all day' };
  if (serviceType === 'focustime') return { type: 'window', reason: 'focus time' };
  if (event.meetLink) return { type: 'appointment', reason: 'it has a meeting link' };
  if (event.location?.trim()) return { type: 'appointment', reason: 'it has a place' };
  if (event.attendees?.some((person) => !person.self)) {
    return { type: 'appointment', reason: 'other people are invited' };
  }
  if (event.seriesId) return { type: 'window', reason: 'it repeats with no place, link or guests' };
  return undefined;
}

/** How an event counts against its day, and who decided that: the person, a guess from its looks, or its calendar. */
export function eventTypeWhy(
  plan: PlanDocument,
  event: CalendarEvent,
): { type: EventType; why: 'yours' | 'guess' | 'calendar'; reason?: string } {
  const chosen = plan.settings.eventTypes?.[wholeEventId(event)] ?? event.type;
  if (chosen) return { type: chosen, why: 'yours' };
  const guess = guessEventType(event);
  if (guess) return { ...guess, why: 'guess' };
  const source = sourceById(plan, event.sourceId);
  return { type: source ? defaultEventType(source) : 'appointment', why: 'calendar' };
}

/** How an event counts against its day. */
export function eventTypeOf(plan: PlanDocument, event: CalendarEvent): EventType {
  return eventTypeWhy(plan, event).type;
}

/** Whether an event stands for busy hours, whoever goes there. */
export function isBusyEvent(plan: PlanDocument, event: CalendarEvent): boolean {
  if (event.allDay || event.free || !event.start || !event.end) return false;
  return Boolean(sourceById(plan, event.sourceId)?.enabled) && takesTime(eventTypeOf(plan, event));
}

/** Whether an event keeps its hours of the day busy for the person, who hasn't declined it. */
export function isBusyTimed(plan: PlanDocument, event: CalendarEvent): boolean {
  return event.myResponse !== 'declined' && isBusyEvent(plan, event);
}
