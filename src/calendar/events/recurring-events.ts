import './recurring-events.css';
import type { Calendars } from '#cloud/google/answered-calendar.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import type { SavedEvent } from '#cloud/google/event-calendar.ts';
import { carryExceptions, exceptionsOf } from '#cloud/google/move-series.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, daysBetween, deviceTimeZone, weekdayOf } from '#foundation/dates.ts';
import { askChoice } from '#foundation/ui/ask-choice.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { calendarEventId } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import {
  carriedTimes,
  clockTimeOn,
  type EventTime,
  type GoogleTimes,
  isShownInPart,
  timesAsTold,
} from '#plan/calendar/carried-event.ts';
import { earlierDay, instanceOriginalDate, seriesStartDate } from '#plan/calendar/event-form.ts';
import { type GoogleEvent, newGoogleEventId } from '#plan/calendar/google-event.ts';
import { localDateTimeOf } from '#plan/calendar/google-event-fields.ts';
import { endsByDay, endsByMoment } from '#plan/calendar/google-repeat-lines.ts';
import { endRuleBefore } from '#plan/calendar/repeat-lines.ts';
import {
  firstOfRule,
  moveSeries,
  nearestOfRule,
  restOfSeries,
  type SeriesMove,
  type SeriesScope,
} from '#plan/calendar/series-moves.ts';
import { sameJson } from '#plan/changes/change-lists.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { MovedSeries } from '#store/operations/calendar/event-successors.ts';

/** How the events of a series are written. */
export interface SeriesWay {
  /** The way to their calendar. */
  client?: Calendars | undefined;
  /** The id of the series that those after an event become, if they become one. */
  newId?: string | undefined;
}

/** How a series is written. */
export interface SeriesWrite extends SeriesWay {
  /** How it repeats from now on, when that was changed: the lines, none for an event that happens once. */
  rule?: string[] | undefined;
  /** Guests are told. */
  notify?: boolean;
}

/** Asks which events of a series a change is for; null when the person thinks better of it. */
export async function askRecurringScope(
  change: 'edit' | 'delete',
  offerThis = true,
): Promise<SeriesScope | null> {
  const choices: readonly (readonly [SeriesScope, string])[] = [
    ['this', 'This event'],
    ['following', 'This and following events'],
    ['all', 'All events'],
  ];
  const offered = offerThis ? choices : choices.slice(1);
  let scope = offered[0]?.[0] ?? null;
  const options = offered.map(([value, label]) =>
    buildElement(
      'label',
      { class: 'scope-option' },
      buildElement('input', {
        type: 'radio',
        name: 'recurring-scope',
        checked: value === scope,
        onChange: () => {
          scope = value;
        },
      }),
      label,
    ),
  );
  const isSure = await askChoice(
    change === 'edit' ? 'Edit recurring event' : 'Delete recurring event',
    buildElement(
      'div',
      { class: 'scope-options', role: 'radiogroup', 'aria-label': 'Which events' },
      options,
    ),
    [
      { label: 'Cancel', value: false },
      { label: 'OK', value: true, isDefault: true },
    ],
  );
  return isSure ? scope : null;
}

/** The fields that the second part of a divided series takes over from the first. */
const copiedFields = [
  'summary',
  'description',
  'location',
  'colorId',
  'transparency',
  'visibility',
  'reminders',
  'attendees',
  'extendedProperties',
  'guestsCanModify',
  'guestsCanInviteOthers',
  'guestsCanSeeOtherGuests',
] as const satisfies readonly (keyof GoogleEvent)[];

function copiedFrom(series: GoogleEvent): GoogleEvent {
  const copied: GoogleEvent = Object.fromEntries(
    copiedFields.flatMap((name) => (name in series ? [[name, series[name]]] : [])),
  );
  // The same meeting, not how it was once asked for.
  const { createRequest: _, ...meeting } = series.conferenceData ?? {};
  return meeting.entryPoints ? { ...copied, conferenceData: meeting } : copied;
}

function seriesOf(
  client: Calendars,
  calendarId: string,
  { recurringEventId, id }: SavedEvent,
): Promise<SavedEvent> {
  return client.getEvent(calendarId, recurringEventId ?? id);
}

const isAllDay = ({ start }: GoogleEvent) => Boolean(start?.date);

/** The zone whose days the rule of a series names; that of this device for a new rule, and for what has none. */
function zoneOfRule({ start }: GoogleEvent, rule: string[] | undefined): string {
  return (!rule && start?.timeZone) || deviceTimeZone();
}

/**
 * How a series goes on by a rule that was chosen for one of its events: it falls on the day of that event, and begins with
 * its first day from `earliest` on. Without a rule, only that event is left.
 */
function ruledAnew(rule: string[], from: DayKey, to: DayKey, earliest: DayKey): SeriesMove {
  const firstDay = rule.length ? firstOfRule(rule, to, earliest) : to;
  return { firstDay, lines: rule, days: daysBetween(from, to) };
}

/** Tells on which day each event of a series goes on after a move. */
function nextDayIn({ lines, firstDay, days, only }: SeriesMove): (day: DayKey) => DayKey {
  return (day) =>
    only === undefined || weekdayOf(day) === only ? nearestOfRule(lines, firstDay, addDays(day, days)) : day;
}

/** Moves an event in time, alone or with others of its series. */
export async function moveRecurringEvent(
  event: CalendarEvent,
  scope: SeriesScope,
  time: EventTime,
  way: SeriesWay = {},
): Promise<MovedSeries | undefined> {
  const { client = googleClient() } = way;
  const { sourceId } = event;
  const eventId = calendarEventId(event);
  const isPart = isLocalCalendarId(sourceId) ? eventId !== event.id : isShownInPart(event);
  if (scope === 'this' && !isPart) {
    const { date, start = null, end = null } = time;
    await client.updateEvent(sourceId, eventId, { date, start, end });
    return undefined;
  }
  const stored = await client.getEvent(sourceId, eventId);
  const times = isPart ? carriedTimes(stored, event, time) : timesAsTold(time);
  if (scope === 'all') return saveWholeSeries(sourceId, stored, times, way);
  if (scope === 'following') return saveFollowing(sourceId, stored, times, way);
  const { id } = await client.saveRaw(sourceId, eventId, times);
  return { from: eventId, to: id, days: daysBetween(event.date, time.date) };
}

/**
 * Changes an event of a series and all that follow it: they become a series of their own, in another calendar if asked.
 */
export async function saveFollowing(
  calendarId: string,
  occurrence: SavedEvent,
  changes: GoogleEvent,
  {
    rule,
    notify = false,
    toCalendar = calendarId,
    client = googleClient(),
    newId = newGoogleEventId(),
  }: SeriesWrite & { toCalendar?: string | undefined },
): Promise<MovedSeries> {
  const series = await seriesOf(client, calendarId, occurrence);
  const zone = zoneOfRule(series, rule);
  const { start, end } = occurrence;
  const body: GoogleEvent = {
    ...copiedFrom(series),
    ...(start && { start }),
    ...(end && { end }),
    ...changes,
  };
  const since = instanceOriginalDate(occurrence, zone);
  const before = series.recurrence ?? [];
  const oldDay = seriesStartDate(series, zone);
  const to = seriesStartDate(body, zone);
  const known = endsByDay(before, series, zone);
  const move = rule ? ruledAnew(rule, since, to, to) : moveSeries(known, since, since, to);
  // Others that stay on their days may come before the one that moved.
  const { firstDay, days, only, taken } = move;
  const times = seriesTimes(firstDay, occurrence, changes, zone);
  if (taken !== undefined && toCalendar === calendarId) {
    const isAsBefore = sameJson({ ...changes, ...times }, seriesTimes(firstDay, occurrence, {}, zone));
    if (isAsBefore) return { from: series.id, to: series.id, days, taken };
  }
  Object.assign(body, times);
  // Where the old one ends is told by the days of this device.
  const told = { ...occurrence, ...changes };
  const firstDayHere = addDays(firstDay, daysBetween(seriesStartDate(told, zone), seriesStartDate(told)));
  const rest = rule ?? restOfSeries(known, oldDay, to, move);
  body.recurrence = isAllDay(body) ? rest : endsByMoment(rest, zone);
  if (!body.colorId) delete body.colorId;
  const options = { notify, withMeet: Boolean(body.conferenceData) };

  if (since <= oldDay || firstDay <= oldDay) {
    const isNews = rule !== undefined || Object.keys(changes).length > 0;
    const save = async (home: string, id: string) =>
      isNews ? (await client.saveRaw(home, id, body, options)).id : id;
    const take = async (id: string) =>
      toCalendar === calendarId ? id : (await client.moveEvent(calendarId, id, toCalendar)).id;
    const saveThere = () => save(calendarId, series.id);
    const isMoved = !rule && Boolean(changes.start || changes.end);
    // Other calendars hold more of an event than the plan's own: it is written there.
    const to = isLocalCalendarId(calendarId)
      ? await save(toCalendar, await take(series.id))
      : await take(
          await (isMoved
            ? withExceptions(client, calendarId, series, occurrence, move, saveThere)
            : saveThere()),
        );
    return { from: series.id, to, days, only, taken };
  }
  // Where the new one begins earlier, the old one makes room for it.
  const until = earlierDay(firstDayHere, instanceOriginalDate(occurrence));
  // The new one first: should it fail, the old one is still whole.
  const dropNew = (id: string) => client.deleteEventNotify(toCalendar, id, notify).catch(() => {});
  const made = await client
    .saveRaw(toCalendar, null, { ...body, id: newId }, options)
    .catch(async (error) => {
      // It may be there all the same.
      if (!isLocalCalendarId(toCalendar)) await dropNew(newId);
      throw error;
    });
  const isOwn = isLocalCalendarId(calendarId) && isLocalCalendarId(toCalendar);
  try {
    // In its own calendar the plan looks after that by itself.
    if (!rule && !isOwn) {
      const exceptions = await exceptionsOf(client, { calendarId, id: series.id, series });
      const to = { calendarId: toCalendar, id: made.id };
      await carryExceptions(client, exceptions, to, { nextDay: nextDayIn(move), after: firstDayHere });
    }
    await client.saveRaw(calendarId, series.id, {
      recurrence: endRuleBefore(before, until, isAllDay(series)),
    });
  } catch (error) {
    // It may have ended all the same. As long as nobody knows, the new one stays: better twice than not at all.
    const isWhole = await client.saveRaw(calendarId, series.id, { recurrence: before }).then(
      () => true,
      () => false,
    );
    if (isWhole) await dropNew(made.id);
    throw error;
  }
  return { from: series.id, to: made.id, since: until, days, only, taken };
}

/** The times of a whole series that begins on a day, of which one event was given others. */
function seriesTimes(
  date: DayKey,
  occurrence: GoogleEvent,
  { start = occurrence.start, end = occurrence.end }: GoogleEvent,
  zone: string,
): GoogleTimes {
  if (start?.date) {
    const length = end?.date ? daysBetween(start.date, end.date) : 1;
    return { start: { date }, end: { date: addDays(date, Math.max(1, length)) } };
  }
  const from = localDateTimeOf(start?.dateTime ?? '', zone);
  const to = localDateTimeOf(end?.dateTime ?? start?.dateTime ?? '', zone);
  return {
    start: clockTimeOn(date, from.clock, zone),
    end: clockTimeOn(addDays(date, daysBetween(from.date, to.date)), to.clock, zone),
  };
}

/** Changes all events of a series as one of them was changed. */
export async function saveWholeSeries(
  calendarId: string,
  occurrence: SavedEvent,
  changes: GoogleEvent,
  { rule, notify = false, client = googleClient() }: SeriesWrite,
): Promise<MovedSeries> {
  const series = await seriesOf(client, calendarId, occurrence);
  const zone = zoneOfRule(series, rule);
  const { recurrence: _, ...told } = changes;
  // What is left of a series that repeats no longer is the event that the person saw, with all that it says.
  const body: GoogleEvent = rule?.length === 0 ? { ...copiedFrom(occurrence), ...told } : told;
  const from = instanceOriginalDate(occurrence, zone);
  const hasNewTimes = rule !== undefined || Boolean(changes.start || changes.end);
  const to = hasNewTimes ? seriesStartDate({ ...occurrence, ...changes }, zone) : from;
  const before = series.recurrence ?? [];
  const start = seriesStartDate(series, zone);
  const move = rule
    ? ruledAnew(rule, from, to, addDays(start, daysBetween(from, to)))
    : moveSeries(endsByDay(before, series, zone), start, from, to);
  const { firstDay, lines, days, only, taken } = move;
  if (hasNewTimes) {
    // Only how it repeats was changed: an event that had another hour by itself does not give it to all.
    const timed = rule?.length && !changes.start && !changes.end ? series : occurrence;
    Object.assign(body, seriesTimes(firstDay, timed, changes, zone));
    const recurrence = isAllDay(body) ? lines : endsByMoment(lines, zone);
    if (!sameJson(recurrence, before)) Object.assign(body, { recurrence });
  }
  const { id } = series;
  // Guests are not told of nothing.
  if (!Object.keys(body).length) return { from: id, to: id, days, only, taken };
  const options = { notify, withMeet: Boolean(body.conferenceData) };
  const save = async () => (await client.saveRaw(calendarId, id, body, options)).id;
  const isMoved = !rule && hasNewTimes;
  const saved = await (isMoved ? withExceptions(client, calendarId, series, occurrence, move, save) : save());
  return { from: id, to: saved, days, only, taken };
}

/**
 * Writes a whole series that moves with one of its events, and leaves those that were changed by themselves where they
 * were: their calendar knows them by the times for which they were planned, which are others then.
 */
async function withExceptions(
  client: Calendars,
  calendarId: string,
  series: SavedEvent,
  occurrence: SavedEvent,
  move: SeriesMove,
  save: () => Promise<string>,
): Promise<string> {
  // In its own calendar the plan looks after that by itself.
  if (isLocalCalendarId(calendarId)) return save();
  const { id, start, end, recurrence = [] } = series;
  const { calledOff, changed } = await exceptionsOf(client, { calendarId, id, series });
  const planned = instanceOriginalDate(occurrence);
  const others = new Map([...changed].filter(([day]) => day !== planned));
  if (changed.has(planned)) {
    // It goes with the others again, also where they come back to the times that they had.
    const usual = seriesTimes(planned, series, {}, zoneOfRule(series, undefined));
    await client.saveRaw(calendarId, occurrence.id, usual);
  }
  const to = { calendarId, id: await save() };
  try {
    await carryExceptions(client, { calledOff, changed: others }, to, { nextDay: nextDayIn(move) });
  } catch (error) {
    const before = { recurrence, ...(start && { start }), ...(end && { end }) };
    await client.saveRaw(calendarId, id, before).catch(() => {});
    throw error;
  }
  return to.id;
}

/** Deletes an event of a series and all that follow it. */
export async function deleteFollowing(
  calendarId: string,
  occurrence: SavedEvent,
  notify: boolean,
): Promise<void> {
  const client = googleClient();
  const series = await seriesOf(client, calendarId, occurrence);
  const since = instanceOriginalDate(occurrence);
  if (since <= seriesStartDate(series)) {
    await client.deleteEventNotify(calendarId, series.id, notify);
    return;
  }
  const recurrence = endRuleBefore(series.recurrence ?? [], since, isAllDay(series));
  await client.saveRaw(calendarId, series.id, { recurrence }, { notify });
}
