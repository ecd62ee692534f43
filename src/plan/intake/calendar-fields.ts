/*
 * Says what stored calendars, events, repeating events and time zones of the day may hold, and
 * mends them in place when they are read. Events and repeating events share one group of optional
 * fields. Events take a second step after mending: the texts of those from calendars that are not
 * local are shortened.
 */
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { withShortTexts } from '#plan/calendar/event-texts.ts';
import type {
  Attendee,
  CalendarEvent,
  CalendarSource,
  CalendarState,
  LocalSeries,
  TimeBlock,
  ZoneWindow,
} from '#plan/document/calendar-types.ts';
import {
  all,
  clock,
  day,
  type FieldsAtTimes,
  flag,
  id,
  type Kind,
  lateClock,
  listOf,
  mapOf,
  moment,
  number,
  oneOf,
  orNull,
  record,
  text,
  vital,
  words,
} from './field-kinds.ts';
import { link, weekday } from './shared-fields.ts';

// The kinds of all fields of calendars and events.

export const eventType = oneOf('appointment', 'window', 'marker');

/**
 * `showIn` is mended entry by entry, so { month: true, week: 'x' } keeps `month` and loses `week`.
 * The optional flags are not filled in, which leaves "not set" distinct from false.
 */
const source = record<CalendarSource>(
  { id, name: words, hue: number, enabled: flag },
  {
    nickname: words,
    ...all(flag, 'hidden', 'consumesCapacity', 'writable', 'local', 'offBalance', 'primary'),
    showIn: mapOf(flag),
    defaultType: eventType,
    ...all(text, 'ics', 'spaceId'),
    icsError: orNull(words),
    ...all(orNull(text), 'taskListId', 'pillarId'),
    taskShade: oneOf('light', 'dark', 'same', 'muted'),
    pillarIds: listOf(text),
    links: listOf(link),
    defaultReminders: listOf(number),
  },
);

/**
 * Missing `sources` become an empty list, whereas missing `disconnected` ones stay missing.
 */
export const calendar = record<CalendarState>(
  {
    connectedAs: orNull(text),
    sources: listOf(source),
    lastSyncedAt: orNull(moment),
    lastError: orNull(words),
  },
  { disconnected: listOf(source) },
);

/**
 * Both needed fields can be null, so even an empty object is kept as a person. An attendee that is
 * a plain text is no record and is dropped from the list.
 */
const person = record<Attendee>(
  { name: orNull(words), email: orNull(text) },
  { response: text, ...all(flag, 'organizer', 'self') },
);

/** The fields that an event shares with a repeating event. */
const sharedEventFields: FieldsAtTimes<
  Pick<CalendarEvent, 'start' | 'end' | 'lateEnd' | 'location' | 'description' | 'boardId' | 'pillarId'> &
    Pick<CalendarEvent, 'pillarIds' | 'tags' | 'reminders' | 'spaceId'>
> = {
  ...all(orNull(clock), 'start', 'end'),
  lateEnd: lateClock,
  ...all(orNull(words), 'location', 'description'),
  ...all(orNull(text), 'boardId', 'pillarId'),
  ...all(listOf(text), 'pillarIds', 'tags'),
  reminders: listOf(number),
  spaceId: text,
};

/**
 * `date` is vital so that an event with an unreadable day is refused and does not turn up on
 * today. `type` has to be one of the three choices above, while the stored field `eventType` takes
 * any text.
 */
const anyEvent = record<CalendarEvent>(
  { id, sourceId: text, title: words, date: vital(day) },
  {
    ...sharedEventFields,
    ...all(flag, 'allDay', 'free', 'seriesOwn'),
    ...all(orNull(text), 'seriesId', 'link', 'meetLink', 'colorId', 'myResponse'),
    type: eventType,
    eventType: text,
    organizer: orNull(person),
    attendees: listOf(person),
    syncedAt: moment,
  },
);

/** An event. The person's own ones stay whole, however long their texts are. */
export const event: Kind<CalendarEvent> = {
  ...anyEvent,
  // Mending comes first, because only then is `sourceId` sure to be a text. In a list, a result
  // that is another object than the item counts as a mend, so an event that needs no cutting has
  // to come back as the same object; otherwise each read would report a change.
  read(value) {
    const read = anyEvent.read(value);
    return read && !isLocalCalendarId(read.sourceId) ? withShortTexts(read) : read;
  },
};

/**
 * Skipped moments are cut to days: '2026-03-04T09:00' becomes '2026-03-04'. As with events, there
 * is no repeating event without a readable `date`.
 */
export const series = record<LocalSeries>(
  { id, recurrence: listOf(text), date: vital(day), title: words, createdAt: moment },
  { ...sharedEventFields, skip: listOf(day), updatedAt: moment },
);

/**
 * Unlike an event, a zone without a readable `date` is kept and gets today's. In `moved` the date
 * is vital: an entry without one is taken out of the map and the zone stays. With a date, { start:
 * '9:00' } becomes '09:00' with an empty `end`.
 */
export const zone = record<TimeBlock>(
  { id, name: words, hue: number, date: day, ...all(clock, 'start', 'end') },
  {
    dns: flag,
    until: day,
    repeat: listOf(weekday),
    windows: listOf(record<ZoneWindow>({ id, day: weekday, ...all(clock, 'start', 'end') }, {})),
    moved: mapOf(
      record<NonNullable<TimeBlock['moved']>[string]>(
        { date: vital(day), ...all(clock, 'start', 'end') },
        {},
      ),
    ),
    ...all(listOf(text), 'skip', 'boardIds', 'pillarIds', 'habitIds'),
  },
);
