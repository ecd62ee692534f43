import type { DayKey } from '#foundation/basic-types.ts';
import { currentTimeZone, momentOnClock } from '#foundation/dates.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { seriesStartDate } from '#plan/calendar/event-form.ts';
import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import { localDateTimeOf } from '#plan/calendar/google-event-fields.ts';
import { endsByDay } from '#plan/calendar/google-repeat-lines.ts';
import type { ChangedSeries, WholeSeries } from '#plan/calendar/series-changes.ts';
import {
  copiedFields,
  exceptionsAmong,
  type SeriesException,
  type StoredException,
  usualFields,
} from '#plan/calendar/series-exceptions.ts';
import { isOnRule } from '#plan/calendar/series-moves.ts';
import { seriesTimes } from '#plan/calendar/series-zones.ts';
import { sameJson } from '#plan/changes/change-lists.ts';
import { seriesCopyId } from '#plan/document/ids.ts';
import type { Calendars, SavedEvent } from './event-calendar.ts';

// Google stores a series and its exceptions separately, and knows an exception by the time for which its event was
// planned. What becomes of the exceptions if the series gets other times is up to Google. So after the series itself
// was saved, its exceptions are read, and those that aren't as they should be are written.

/** A series as it is in its calendar. */
export interface StoredSeries extends WholeSeries {
  event: SavedEvent;
  exceptions: readonly StoredException[];
}

/**
 * Reads the series to which an event belongs, or the event itself if it is a series. In the plan's own calendar, an
 * event that was changed by itself keeps all its fields when its series changes, unless they go to another calendar.
 */
export async function readSeries(
  client: Calendars,
  calendarId: string,
  occurrence: SavedEvent,
  toCalendar: string,
): Promise<StoredSeries> {
  const { recurringEventId: id = occurrence.id } = occurrence;
  // Both at once, because somebody may be waiting.
  const [event, events] = await Promise.all([
    client.getEvent(calendarId, id),
    client.listExceptions(calendarId, { ...occurrence, id }),
  ]);
  const isWhole = isLocalCalendarId(calendarId) && toCalendar === calendarId;
  return { event, exceptions: exceptionsAmong(events, event, isWhole) };
}

/** The id at Google of the event that a series has on a day. All-day ones have the same form as here. */
function idAtGoogle(prefix: string, day: DayKey, { start }: GoogleEvent): string {
  if (!start?.dateTime) return seriesCopyId(prefix, day);
  const { timeZone: zone = currentTimeZone() } = start;
  const { clock } = localDateTimeOf(start.dateTime, zone);
  const moment = momentOnClock(`${day}T${clock}:00`, zone).toISOString();
  return `${prefix}_${moment.slice(0, 19).replace(/[-:]/g, '')}Z`;
}

/**
 * What an exception has to be sent to be as the series says, in the fields that it had of its own. These aren't known
 * of an event that was cancelled.
 */
function asInSeries({ day, changes }: SeriesException, series: GoogleEvent): GoogleEvent {
  const times = seriesTimes(day, series, {}, series.start?.timeZone ?? currentTimeZone());
  const usual: GoogleEvent = { ...usualFields, ...copiedFields(series), ...times };
  if (!changes) return { ...usual, status: 'confirmed' };
  return Object.fromEntries(Object.keys(changes).map((name) => [name, usual[name as keyof GoogleEvent]]));
}

/** What is known when the exceptions to a series are written. */
interface Writing {
  there: readonly StoredException[];
  /** How the ids of its events begin, which isn't always the id of the series. */
  prefix: string;
  notify: boolean;
  /** Whether the series was on other days or at another time before. Google may still have exceptions from there. */
  hasNewDays: boolean;
}

/** Gives a series at Google the exceptions that it should have, in place of those that are there. */
async function writeExceptions(
  client: Calendars,
  calendarId: string,
  series: SavedEvent,
  wanted: readonly SeriesException[],
  { there, prefix, notify, hasNewDays }: Writing,
): Promise<void> {
  const before = new Map(there.map((exception) => [exception.id, exception]));
  const after = new Map(wanted.map((exception) => [idAtGoogle(prefix, exception.day, series), exception]));
  const zone = series.start?.timeZone ?? currentTimeZone();
  const isOnSeries = ({ id, day }: StoredException) =>
    !hasNewDays ||
    (id === idAtGoogle(prefix, day, series) &&
      isOnRule(endsByDay(series.recurrence ?? [], series, zone), seriesStartDate(series, zone), day));
  for (const id of new Set([...before.keys(), ...after.keys()])) {
    const [old, now] = [before.get(id), after.get(id)];
    if (now ? old && sameJson(old.changes, now.changes) : old && !isOnSeries(old)) continue;
    if (now && !now.changes) {
      await client.deleteEvent(calendarId, id);
      continue;
    }
    const changes = { ...(old && asInSeries(old, series)), ...now?.changes };
    const options = {
      notify: notify && now?.hasOwnGuests === true,
      withMeet: Boolean(changes.conferenceData),
    };
    await client.saveRaw(calendarId, id, changes, options);
  }
}

/** Creates a series with its exceptions. If that fails, nothing is left of it. */
export async function createSeries(
  client: Calendars,
  calendarId: string,
  { event, exceptions }: WholeSeries,
  { id, notify = false }: { id: string; notify?: boolean },
): Promise<SavedEvent> {
  if (isLocalCalendarId(calendarId)) return client.saveRaw(calendarId, null, event, { exceptions });
  try {
    const options = { notify, withMeet: Boolean(event.conferenceData) };
    const { colorId, ...fields } = event;
    const made = await client.saveRaw(
      calendarId,
      null,
      { ...fields, ...(colorId && { colorId }), id },
      options,
    );
    const writing = { there: [], prefix: id, notify, hasNewDays: false };
    await writeExceptions(client, calendarId, { ...event, ...made }, exceptions, writing);
    return made;
  } catch (error) {
    // The series may have been created even though the answer was an error.
    await client.deleteEventNotify(calendarId, id, notify).catch(() => {});
    throw error;
  }
}

/** Changes a series, which keeps its id. If that fails, it is as before. */
async function updateSeries(
  client: Calendars,
  calendarId: string,
  before: StoredSeries,
  { event, exceptions }: WholeSeries,
  { occurrenceId, notify }: Pick<SeriesTarget, 'occurrenceId' | 'notify'>,
): Promise<void> {
  const { event: series } = before;
  const usual: GoogleEvent = { ...usualFields, ...series, ...copiedFields(series) };
  const names = (Object.keys(event) as (keyof GoogleEvent)[]).filter(
    (name) => !sameJson(event[name], usual[name]),
  );
  // Without a change, nothing is sent, so that guests aren't notified.
  if (!names.length && sameJson(exceptions, before.exceptions)) return;
  const fieldsOf = (from: GoogleEvent): GoogleEvent =>
    Object.fromEntries(names.map((name) => [name, from[name]]));
  if (isLocalCalendarId(calendarId)) {
    await client.saveRaw(calendarId, series.id, fieldsOf(event), { exceptions });
    return;
  }
  const write = async (whole: GoogleEvent, wanted: readonly SeriesException[], isBack = false) => {
    const fields = fieldsOf(whole);
    const options = { notify: notify && !isBack, withMeet: names.includes('conferenceData') };
    const saved = names.length ? await client.saveRaw(calendarId, series.id, fields, options) : series;
    const now = { ...series, ...fields, ...saved };
    // A single event is left.
    if (!now.recurrence?.length) return;
    const there = exceptionsAmong(await client.listExceptions(calendarId, now), now);
    const prefix = occurrenceId.replace(/_[^_]*$/, '');
    const hasNewDays = names.includes('start') || names.includes('recurrence');
    const writing = { there, prefix, notify: notify && !isBack, hasNewDays };
    await writeExceptions(client, calendarId, now, wanted, writing);
  };
  try {
    await write(event, exceptions);
  } catch (error) {
    await write(usual, before.exceptions, true).catch(() => {});
    throw error;
  }
}

/** Where a changed series goes, and who is told. */
export interface SeriesTarget {
  /** The id of the event that somebody has changed. */
  occurrenceId: string;
  toCalendar: string;
  /** The id for the new series, if a part of the old one becomes one. */
  newId: string;
  notify: boolean;
  /** Called when the series will arrive in another calendar even if the page is closed. */
  onNoted?: (() => void) | undefined;
}

/** Writes what has become of a series, and returns its id. If that fails, the old series is there as before. */
export async function writeSeries(
  client: Calendars,
  calendarId: string,
  before: StoredSeries,
  after: ChangedSeries,
  { occurrenceId, toCalendar, newId, notify, onNoted }: SeriesTarget,
): Promise<string> {
  const { id, recurrence } = before.event;
  const isMoved = toCalendar !== calendarId;
  if (isMoved && [calendarId, toCalendar].some(isLocalCalendarId)) {
    const first = after.ended ? occurrenceId : id;
    return (await client.moveEvent(calendarId, first, toCalendar, { notify, onNoted, as: after })).id;
  }
  if (!after.ended) {
    // Between calendars at Google, a series takes its exceptions along.
    if (isMoved) await client.moveEvent(calendarId, id, toCalendar);
    try {
      await updateSeries(client, toCalendar, before, after, { occurrenceId, notify });
    } catch (error) {
      if (isMoved) await client.moveEvent(toCalendar, id, calendarId).catch(() => {});
      throw error;
    }
    return id;
  }

  // The new series is created first. If that fails, the old one is still complete.
  const made = await createSeries(client, toCalendar, after, { id: newId, notify });
  try {
    await client.saveRaw(calendarId, id, { recurrence: after.ended });
  } catch (error) {
    // The old series may have been shortened even though the answer was an error. Unless restoring it succeeds, the new
    // series stays: showing events twice is better than losing them.
    const isWhole = await client.saveRaw(calendarId, id, { recurrence: recurrence ?? [] }).then(
      () => true,
      () => false,
    );
    if (isWhole) await client.deleteEventNotify(toCalendar, made.id, notify).catch(() => {});
    throw error;
  }
  return made.id;
}
