import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays } from '#foundation/dates.ts';
import type { CalendarEvent, LocalSeries } from '#plan/document/calendar-types.ts';
import { parseSeriesCopyId } from '#plan/document/ids.ts';
import { dayClockOf, type EventHours, endOf, endSince, storedEnd } from './event-hours.ts';
import type { GoogleEvent, GoogleEventTime } from './google-event.ts';
import {
  boardPropKey,
  type EventProps,
  encodePillarProp,
  joinIds,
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

/** When an event begins and ends, in the form that calendars use. An end before the start is on the next day. */
export function googleTimesOf(
  date: DayKey,
  hours: EventHours,
  timeZone: string,
): { start: GoogleEventTime; end: GoogleEventTime } {
  const { start } = hours;
  if (!start) return { start: { date }, end: { date: addDays(date, 1) } };
  const at = (time: ClockTime) => {
    const { date: day, clock } = dayClockOf(date, time);
    return { dateTime: `${day}T${clock}:00`, timeZone };
  };
  return { start: at(start), end: at(endOf(storedEnd(hours)) || start) };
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

/** The last day of an event that lasts all day on several days; undefined for any other event. */
export function lastOfSeveralDays({ start, end }: GoogleEvent): DayKey | undefined {
  return start?.date && end?.date && end.date > addDays(start.date, 1) ? addDays(end.date, -1) : undefined;
}

function timesFrom({ start, end }: GoogleEvent): OwnEventFields {
  if (!start?.dateTime) return start?.date ? { date: start.date.slice(0, 10), start: null, end: null } : {};
  const from = localDateTimeOf(start.dateTime);
  const ends = end?.dateTime ? endSince(from, localDateTimeOf(end.dateTime)) : null;
  return { date: from.date, start: from.clock, end: ends };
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
