import ICAL from 'ical.js';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays } from '#foundation/dates.ts';
import { groupBy } from '#foundation/grouping.ts';
import { shortEventText } from '#plan/calendar/event-texts.ts';
import type { GoogleAttendee, GoogleEvent, GoogleEventTime } from '#plan/calendar/google-event.ts';
import { calendarTooLarge, roomForCalendar } from '#plan/calendar/subscribed-calendars.ts';
import { Refusal } from '../exchange.ts';
import { KnownZone, registerNamedZones } from './known-zone.ts';

/** The days that are asked for, and the time zone of whoever asks. Times without a zone are taken to be in it. */
export interface AskedDays {
  from: DayKey;
  to: DayKey;
  zone: string;
}

/** With more events from one calendar, a plan would be slow on every device. */
const mostEvents = 5000;

/** A single event, or one event of a series. */
interface Occurrence {
  event: ICAL.Event;
  start: ICAL.Time;
  end: ICAL.Time;
  /** For an event of a series, when it was planned. */
  planned?: ICAL.Time | undefined;
}

/**
 * The events of a published calendar on some days. Each event of a series is listed separately. Throws when the
 * calendar can't be read. A rule can be written so that its next day is never found, so this belongs in a thread with a
 * time limit.
 */
export function readPublishedCalendar(text: string, { from, to, zone }: AskedDays): GoogleEvent[] {
  const here = new KnownZone(zone);
  const momentOf = (time: ICAL.Time): number => {
    const placed = time.clone();
    if (time.zone === ICAL.Timezone.localTimezone) placed.zone = here;
    return placed.toUnixTime() * 1000;
  };
  const first = momentOf(ICAL.Time.fromDateString(from));
  const end = momentOf(ICAL.Time.fromDateString(addDays(to, 1)));
  const isAsked = (occurrence: Occurrence) => {
    const start = momentOf(occurrence.start);
    return start < end && Math.max(momentOf(occurrence.end), start + 1) > first;
  };
  const timeOf = (time: ICAL.Time): GoogleEventTime =>
    time.isDate ? { date: time.toString() } : { dateTime: new Date(momentOf(time)).toISOString() };

  const found = new Map<string, GoogleEvent>();
  let room = roomForCalendar;
  for (const occurrence of occurrencesOf(eventsIn(text), from, to)) {
    const { event, planned } = occurrence;
    if (!isAsked(occurrence) || textOf(event, 'status').toUpperCase() === 'CANCELLED') continue;
    const uid = event.uid || `${occurrence.start} ${event.summary}`;
    let id = planned ? `${uid}_${timeId(momentOf(planned))}` : uid;
    // Some calendars give all their events the same id.
    if (found.has(id)) id += `_${timeId(momentOf(occurrence.start))}`;
    const answered = {
      id,
      ...(planned && { recurringEventId: uid }),
      ...detailsOf(event),
      start: timeOf(occurrence.start),
      end: timeOf(momentOf(occurrence.end) < momentOf(occurrence.start) ? occurrence.start : occurrence.end),
    };
    // Everything that is written about a series is repeated on each of its days.
    room -= JSON.stringify(answered).length;
    if (found.size === mostEvents || room < 0) throw new Refusal(502, { error: calendarTooLarge });
    found.set(id, answered);
  }
  return [...found.values()];
}

/** The events of a calendar as they are written, with the zones that they name. Whatever can't be read is skipped. */
function eventsIn(text: string): ICAL.Event[] {
  const calendar = new ICAL.Component('vcalendar');
  const lines = tidy(text);
  registerNamedZones(lines);
  const parts = [
    ...lines.matchAll(/^BEGIN:VTIMEZONE$.*?^END:VTIMEZONE$/gims),
    ...lines.matchAll(/^BEGIN:VEVENT$.*?^END:VEVENT$/gims),
  ];
  for (const [part] of parts) addReadable(calendar, part);
  // Without a list of changed days, each event would look for its own among all others. They are added later.
  const exceptions: ICAL.Event[] = [];
  return calendar.getAllSubcomponents('vevent').map((component) => new ICAL.Event(component, { exceptions }));
}

/**
 * Adds an event or a zone to a calendar, unless it can't be read. In a calendar with hundreds of events, one mistake
 * must only hide its own event.
 */
function addReadable(calendar: ICAL.Component, part: string): void {
  let component: ICAL.Component | undefined;
  try {
    component = new ICAL.Component(ICAL.parse(part) as [string, object[], object[]]);
    calendar.addSubcomponent(component);
    // Values are only parsed when they are asked for, and times need the zones of the calendar that they are in.
    for (const property of component.getAllProperties()) property.getValues();
  } catch {
    if (component) calendar.removeSubcomponent(component);
  }
}

/** A line with a day, which may lack the note that it is a day and not a time. */
const plainDay = /^(DTSTART|DTEND|EXDATE|RECURRENCE-ID)(?:;[^:]*)?:(\d{8})$/i;

/** A calendar after correcting the mistakes that many programs make. */
function tidy(text: string): string {
  return text
    .replace(/\r?\n[ \t]/g, '')
    .split(/\r?\n/)
    .filter((line) => /^[\w-]+[:;]/.test(line))
    .map((line) => line.trimEnd().replace(plainDay, '$1;VALUE=DATE:$2'))
    .join('\n');
}

/** A moment in the form that ids use. */
function timeId(moment: number): string {
  return new Date(moment).toISOString().replace(/[-:]|\.\d+/g, '');
}

/**
 * Makes days that a series lists with their ends into plain ones, as the library can't go through the others. Returns
 * when each of them ends, by its start in seconds.
 */
function takeListedEnds({ component }: ICAL.Event): Map<number, ICAL.Time> {
  const ends = new Map<number, ICAL.Time>();
  for (const dates of component.getAllProperties('rdate')) {
    if (dates.type !== 'period') continue;
    const periods = dates.getValues() as ICAL.Period[];
    for (const period of periods) ends.set(period.start.toUnixTime(), period.getEnd());
    dates.resetType('date-time');
    dates.setValues(periods.map(({ start }) => start));
  }
  return ends;
}

/**
 * Adds to a series what the library needs to find its first and its last day. It leaves out the first one if the days
 * are only listed, and the last one if the rule names it without a time.
 */
function nameFirstAndLast({ component, startDate }: ICAL.Event): void {
  const rules = component.getAllProperties('rrule').map((rule) => rule.getFirstValue());
  for (const rule of rules) {
    if (!(rule instanceof ICAL.Recur) || !rule.until?.isDate || startDate.isDate) continue;
    const { year, month, day } = rule.until;
    rule.until = new ICAL.Time({ year, month, day, hour: 23, minute: 59, second: 59 }, startDate.zone);
  }
  const listed = component.getAllProperties('rdate').flatMap((dates) => dates.getValues());
  const isFirst = (day: unknown) => day instanceof ICAL.Time && day.compare(startDate) === 0;
  if (!rules.length && !listed.some(isFirst)) component.addPropertyWithValue('rdate', startDate.clone());
}

/** The events that may fall on some days, and others close to these days. */
function* occurrencesOf(events: readonly ICAL.Event[], from: DayKey, to: DayKey): Generator<Occurrence> {
  const changed = groupBy(
    events.filter((event) => event.isRecurrenceException()),
    ({ uid }) => uid,
  );
  for (const event of events) {
    if (!event.startDate) continue;
    if (event.isRecurrenceException()) {
      // This one may have been moved to the requested days from any other day.
      yield { event, start: event.startDate, end: event.endDate, planned: event.recurrenceId };
      continue;
    }
    if (!event.isRecurring()) {
      yield { event, start: event.startDate, end: event.endDate };
      continue;
    }
    const own = changed.get(event.uid) ?? [];
    for (const each of own) event.relateException(each);
    const changedDays = new Set(own.map(({ recurrenceId }) => recurrenceId.toUnixTime()));
    const listedEnds = takeListedEnds(event);
    const longest = [...listedEnds].reduce(
      (most, [start, end]) => Math.max(most, end.toUnixTime() - start),
      Math.max(...[event, ...own].map(({ duration }) => duration.toSeconds())),
    );
    // Two more days on both sides, because the zone of the event may be far from the one in which the days are meant.
    const tooEarly = addDays(from, -Math.ceil(longest / 86_400) - 2);
    const tooLate = addDays(to, 2);
    nameFirstAndLast(event);
    const days = event.iterator();
    for (let planned = days.next(); planned; planned = days.next()) {
      const day = planned.toString();
      if (day > tooLate) break;
      if (day < tooEarly || changedDays.has(planned.toUnixTime())) continue;
      const { item, startDate, endDate } = event.getOccurrenceDetails(planned);
      const end = listedEnds.get(planned.toUnixTime()) ?? endDate;
      yield { event: item, start: startDate, end, planned: planned.clone() };
    }
  }
}

function textOf({ component }: ICAL.Event, property: string): string {
  return String(component.getFirstPropertyValue(property) ?? '');
}

function detailsOf(event: ICAL.Event): GoogleEvent {
  const [summary, description, location, url] = ['summary', 'description', 'location', 'url'].map((name) =>
    textOf(event, name),
  );
  const organizer = event.component.getFirstProperty('organizer');
  return {
    ...(summary && { summary: shortEventText('title', summary) }),
    ...(description && { description: shortEventText('description', description) }),
    ...(location && { location: shortEventText('location', location) }),
    ...(url && { htmlLink: url }),
    ...(textOf(event, 'transp').toUpperCase() === 'TRANSPARENT' && { transparency: 'transparent' }),
    ...(organizer && { organizer: personOf(organizer) }),
    ...(event.attendees.length > 0 && { attendees: event.attendees.map(personOf) }),
  };
}

const responses: Readonly<Record<string, string>> = {
  ACCEPTED: 'accepted',
  DECLINED: 'declined',
  TENTATIVE: 'tentative',
};

function personOf(property: ICAL.Property): GoogleAttendee {
  const parameter = (name: string) => String(property.getParameter(name) ?? '');
  const address = String(property.getFirstValue());
  const email = /^mailto:(.+)/i.exec(address)?.[1];
  const displayName = parameter('cn');
  return {
    ...(email && { email }),
    ...(displayName && { displayName }),
    responseStatus: responses[parameter('partstat').toUpperCase()] ?? 'needsAction',
    ...(['ROOM', 'RESOURCE'].includes(parameter('cutype').toUpperCase()) && { resource: true }),
  };
}
