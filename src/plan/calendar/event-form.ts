import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays, currentTimeZone, minutesOf, padClock, todayKey } from '#foundation/dates.ts';
import { readMarkup } from '#foundation/markup-reader.ts';
import { dayClockOf, endOf, storedEnd } from './event-hours.ts';
import type { GoogleAttendee, GoogleEvent, GoogleEventTime } from './google-event.ts';
import { localDateTimeOf } from './google-event-fields.ts';
import { buildRepeatLines, defaultRepeatForm, parseRepeatForm, type RepeatForm } from './repeat-lines.ts';

/** A guest of an event; `raw` is the calendar's own record of a guest who was already there. */
export interface EventGuest {
  email: string;
  raw?: GoogleAttendee;
}

/** An event in the form in which the editor works on it. */
export interface EventForm extends RepeatForm {
  title: string;
  allDay: boolean;
  startDate: DayKey;
  startTime: ClockTime;
  /** The last day that belongs to the event. */
  endDate: DayKey;
  endTime: ClockTime;
  location: string;
  description: string;
  guests: EventGuest[];
  /** Booked rooms and things. The form does not show them, but they stay booked. */
  rooms: GoogleAttendee[];
  /** Whether a video meeting is to be created with the event. */
  addMeet: boolean;
  free: boolean;
  visibility: string;
  /** Whether the default reminders of its calendar apply. */
  remindDefault: boolean;
  reminders: { minutes: number; method: 'popup' | 'email' }[];
  /** Empty for the colour of its calendar. */
  colorId: string;
}

/** What is known of an event before its form opens; a start of null makes it last all day. */
export interface EventSeed {
  title?: string;
  date?: DayKey;
  lastDay?: DayKey;
  start?: ClockTime | null;
  end?: ClockTime | null;
  recurrence?: readonly string[] | null;
  location?: string | null;
  description?: string | null;
  reminders?: readonly number[] | null;
  calendarId?: string;
  pillarId?: string | null;
  pillarIds?: readonly string[];
  /** The list that it belongs to. */
  boardId?: string;
  /** The id with which it was already tried to create the event at Google. */
  newId?: string | undefined;
}

const dayStart: ClockTime = '09:00';
const lastMinute = 23 * 60 + 59;

/** A clock time some minutes later, at most the last minute of the day. */
export function addMinutesToClock(clock: ClockTime, minutes: number): ClockTime {
  return padClock(Math.min(lastMinute, minutesOf(clock) + minutes));
}

const lineEnds: ReadonlySet<string> = new Set(['p', 'div', 'li']);
const silentElements: ReadonlySet<string> = new Set(['script', 'style']);

/** The beginning of an address in angle brackets, as people write them. It must not be taken for an element. */
const addressStart = /<(?=(?:[a-z]+:\/\/|mailto:|www\.|[^\s<>@"'=]+@)[^\s<>]+>)/gi;

/** The description of an event as plain text. Calendars keep it either as markup or as plain text. */
export function plainDescriptionText(description: string | null | undefined): string {
  if (!description || !/[<&]/.test(description)) return description ?? '';
  let text = '';
  let inside = '';
  for (const token of readMarkup(description.replace(addressStart, '&lt;'))) {
    if (token.kind === 'text') text += silentElements.has(inside) ? '' : token.text;
    else if (token.name === 'br' || (token.kind === 'close' && lineEnds.has(token.name))) text += '\n';
    inside = token.kind === 'open' ? token.name : '';
  }
  return text.replace(/\n{3,}/g, '\n\n').trim();
}

/** A typed description as it has to be stored for `plainDescriptionText` to read back what was typed. */
function typedDescription(typed: string): string {
  const escaped = typed.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
  return plainDescriptionText(typed) === plainDescriptionText(escaped) ? typed : escaped;
}

function dayOfTime(time: GoogleEventTime | undefined, today: DayKey, zone?: string): DayKey {
  return time?.date ?? (time?.dateTime ? localDateTimeOf(time.dateTime, zone).date : today);
}

/**
 * The day for which one event of a series was planned, even if it was moved since. The day is that of a time zone, or
 * of the plan's.
 */
export function instanceOriginalDate(
  event: Pick<GoogleEvent, 'originalStartTime' | 'start'>,
  zone?: string,
): DayKey {
  return dayOfTime(event.originalStartTime ?? event.start, todayKey(), zone);
}

/** The first day of a series, in the plan's time zone or in another. */
export function seriesStartDate(event: Pick<GoogleEvent, 'start'>, zone?: string): DayKey {
  return dayOfTime(event.start, todayKey(), zone);
}

/** The earlier one of two days. */
export function earlierDay(...days: [DayKey, DayKey]): DayKey {
  return days.sort()[0];
}

/** The later one of two days. */
export function laterDay(...days: [DayKey, DayKey]): DayKey {
  return days.sort()[1];
}

type EventSpan = Pick<EventForm, 'allDay' | 'startDate' | 'startTime' | 'endDate' | 'endTime'>;

function spanOf({ start, end }: GoogleEvent, now: Date): EventSpan {
  if (start?.date) {
    const lastDay = end?.date ? addDays(end.date, -1) : start.date;
    return {
      allDay: true,
      startDate: start.date,
      startTime: dayStart,
      endDate: laterDay(start.date, lastDay),
      endTime: addMinutesToClock(dayStart, 60),
    };
  }
  const startsAt = start?.dateTime ?? now.toISOString();
  const from = localDateTimeOf(startsAt);
  const to = localDateTimeOf(end?.dateTime ?? startsAt);
  return { allDay: false, startDate: from.date, startTime: from.clock, endDate: to.date, endTime: to.clock };
}

/** The form of an event that is in a calendar, in the days and times of the plan's time zone. */
export function googleEventToForm(event: GoogleEvent, now: Date = new Date()): EventForm {
  const span = spanOf(event, now);
  const attendees = event.attendees ?? [];
  return {
    ...parseRepeatForm(event.recurrence, span.startDate),
    ...span,
    title: event.summary ?? '',
    location: event.location ?? '',
    description: plainDescriptionText(event.description),
    guests: attendees.flatMap((raw) => (raw.email && !raw.resource ? [{ email: raw.email, raw }] : [])),
    rooms: attendees.filter((attendee) => attendee.resource),
    addMeet: false,
    free: event.transparency === 'transparent',
    visibility: event.visibility ?? 'default',
    remindDefault: event.reminders?.useDefault !== false,
    reminders: (event.reminders?.overrides ?? []).map(({ minutes, method }) => ({
      minutes,
      method: method === 'email' ? 'email' : 'popup',
    })),
    colorId: event.colorId ?? '',
  };
}

/** The form of a new event. */
export function seedToForm(seed: EventSeed, today: DayKey): EventForm {
  const startDate = seed.date ?? today;
  const startTime = seed.start ?? dayStart;
  const hours = { start: startTime, end: seed.end ?? addMinutesToClock(startTime, 60) };
  const { date: lastDay, clock: endTime } = dayClockOf(startDate, endOf(storedEnd(hours)) ?? hours.end);
  const repeat = seed.recurrence?.length
    ? parseRepeatForm(seed.recurrence, startDate)
    : defaultRepeatForm(startDate);
  return {
    ...repeat,
    title: seed.title ?? '',
    allDay: seed.start === null,
    startDate,
    startTime,
    endDate: seed.lastDay ?? lastDay,
    endTime,
    location: seed.location ?? '',
    description: seed.description ?? '',
    guests: [],
    rooms: [],
    addMeet: false,
    free: false,
    visibility: 'default',
    remindDefault: !seed.reminders,
    reminders: (seed.reminders ?? []).map((minutes) => ({ minutes, method: 'popup' })),
    colorId: '',
  };
}

function timesOf(form: EventSpan, timeZone: string): { start: GoogleEventTime; end: GoogleEventTime } {
  const { startDate, startTime, endDate, endTime } = form;
  if (form.allDay) {
    return { start: { date: startDate }, end: { date: addDays(laterDay(startDate, endDate), 1) } };
  }
  const from = `${startDate}T${startTime}`;
  const wanted = `${endDate}T${endTime}`;
  const to = wanted > from ? wanted : `${startDate}T${addMinutesToClock(startTime, 30)}`;
  return { start: { dateTime: `${from}:00`, timeZone }, end: { dateTime: `${to}:00`, timeZone } };
}

/**
 * The event to send to its calendar for a form. If the description was not changed in the form, it keeps the markup
 * with which it is stored.
 */
export function formToGoogleEvent(
  form: EventForm,
  storedDescription?: string | null,
  timeZone: string = currentTimeZone(),
): GoogleEvent {
  const untouched = storedDescription && plainDescriptionText(storedDescription) === form.description;
  return {
    summary: form.title.trim(),
    location: form.location.trim(),
    description: untouched ? storedDescription : typedDescription(form.description),
    ...timesOf(form, timeZone),
    transparency: form.free ? 'transparent' : 'opaque',
    visibility: form.visibility,
    reminders: form.remindDefault ? { useDefault: true } : { useDefault: false, overrides: form.reminders },
    colorId: form.colorId || null,
    recurrence: buildRepeatLines(form) ?? [],
    attendees: [...form.guests.map(({ email, raw }) => raw ?? { email }), ...form.rooms],
  };
}
