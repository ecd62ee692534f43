import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays } from '#foundation/dates.ts';
import type { CalendarEvent, LocalSeries } from '#plan/document/calendar-types.ts';
import { parseSeriesCopyId } from '#plan/document/ids.ts';
import type { GoogleEvent, GoogleEventTime } from './google-event.ts';
import {
  boardPropKey,
  type EventProps,
  encodePillarProp,
  joinIds,
  lastMinuteOfDay,
  localDateTimeOf,
  migratePropKeys,
  pillarFromProp,
  pillarPropKey,
  pillarsPropKey,
  splitIds,
  tagsPropKey,
} from './google-event-fields.ts';
import { makeOwnEvent, type OwnEventFields } from './own-events.ts';

const defaultReminder = 10;

/**
 * When something on a day begins and ends, in the form that calendars use. An end before the start is on the next day.
 */
export function googleTimesOf(
  date: DayKey,
  { start, end }: Pick<CalendarEvent, 'start' | 'end'>,
  timeZone: string,
): { start: GoogleEventTime; end: GoogleEventTime } {
  if (!start) return { start: { date }, end: { date: addDays(date, 1) } };
  const at = (day: DayKey, clock: ClockTime) => ({ dateTime: `${day}T${clock}:00`, timeZone });
  const last = end || start;
  return { start: at(date, start), end: at(last < start ? addDays(date, 1) : date, last) };
}

function privatePropsOf({ pillarId, pillarIds, tags, boardId }: CalendarEvent): EventProps {
  return {
    ...(pillarId !== undefined && { [pillarPropKey]: encodePillarProp(pillarId) }),
    ...(pillarIds && { [pillarsPropKey]: joinIds(pillarIds) }),
    ...(tags && { [tagsPropKey]: joinIds(tags) }),
    ...(boardId && { [boardPropKey]: boardId }),
  };
}

/** An event of the application's own calendar in the shape of Google's events. */
export function toGoogleEvent(event: CalendarEvent, timeZone: string): GoogleEvent & { id: string } {
  const { id, title, description, location, seriesId, reminders = [] } = event;
  const plannedFor = parseSeriesCopyId(id)?.day ?? event.date;
  return {
    id,
    summary: title,
    ...(description && { description }),
    ...(location && { location }),
    ...googleTimesOf(event.date, event, timeZone),
    extendedProperties: { private: privatePropsOf(event) },
    reminders: {
      useDefault: false,
      overrides: reminders.map((minutes) => ({ method: 'popup', minutes })),
    },
    ...(seriesId && {
      recurringEventId: seriesId,
      originalStartTime: googleTimesOf(plannedFor, event, timeZone).start,
    }),
  };
}

/** A repeating event of the application's own calendar in the shape of Google's events. */
export function seriesToGoogleEvent(series: LocalSeries, timeZone: string): GoogleEvent & { id: string } {
  const event = makeOwnEvent(series.id, series.date, series, series.createdAt);
  return { ...toGoogleEvent(event, timeZone), recurrence: [...series.recurrence] };
}

/** A day and a time on the plan's clock. */
function wallTimeOf({ date, dateTime }: GoogleEventTime = {}): { day?: DayKey; clock?: ClockTime } {
  if (!dateTime) return date ? { day: date.slice(0, 10) } : {};
  const { date: day, clock } = localDateTimeOf(dateTime);
  return { day, clock };
}

/** The last day of an event that lasts all day on several days; undefined for any other event. */
export function lastOfSeveralDays({ start, end }: GoogleEvent): DayKey | undefined {
  return start?.date && end?.date && end.date > addDays(start.date, 1) ? addDays(end.date, -1) : undefined;
}

function timesFrom(body: GoogleEvent): OwnEventFields {
  const from = wallTimeOf(body.start);
  if (!from.day) return {};
  if (!from.clock) return { date: from.day, start: null, end: null };
  const to = wallTimeOf(body.end);
  // An event that goes on past midnight is kept until the end of its first day.
  const end = to.day && to.day > from.day ? lastMinuteOfDay : (to.clock ?? null);
  return { date: from.day, start: from.clock, end };
}

function linksFrom(props: EventProps | undefined): OwnEventFields {
  const current = migratePropKeys(props) ?? {};
  return {
    ...(pillarPropKey in current && { pillarId: pillarFromProp(current[pillarPropKey]).pillarId }),
    // An event that follows its calendar has no pillars either, but must not get an empty list of its own.
    ...(pillarsPropKey in current && {
      pillarIds: splitIds(current[pillarsPropKey]) ?? (current[pillarPropKey] === '' ? undefined : []),
    }),
    ...(tagsPropKey in current && { tags: splitIds(current[tagsPropKey]) ?? [] }),
    ...(boardPropKey in current && { boardId: current[boardPropKey] || undefined }),
  };
}

function remindersFrom({ reminders }: GoogleEvent): OwnEventFields {
  if (!reminders) return {};
  if (reminders.useDefault) return { reminders: [defaultReminder] };
  const minutes = (reminders.overrides ?? []).map((reminder) => Math.max(0, Number(reminder.minutes) || 0));
  return { reminders: minutes };
}

/** The fields of an event of the own calendar that an event in Google's form specifies. All others are absent. */
export function eventFieldsFromGoogle(body: GoogleEvent): OwnEventFields {
  const { summary, description, location } = body;
  return {
    ...(typeof summary === 'string' && { title: summary }),
    ...(typeof description === 'string' && { description }),
    ...(typeof location === 'string' && { location }),
    ...timesFrom(body),
    ...linksFrom(body.extendedProperties?.private),
    ...remindersFrom(body),
  };
}
