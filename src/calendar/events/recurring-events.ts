import './recurring-events.css';
import { googleClient } from '#cloud/google/calendar-client.ts';
import type { SavedEvent } from '#cloud/google/event-calendar.ts';
import { carryExceptions, exceptionsOf } from '#cloud/google/move-series.ts';
import type { Calendars } from '#cloud/google/resumable-changes.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, currentTimeZone, daysBetween, weekdayOf } from '#foundation/dates.ts';
import { askChoice } from '#foundation/ui/ask-choice.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { calendarEventId } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { earlierDay, instanceOriginalDate, seriesStartDate } from '#plan/calendar/event-form.ts';
import { type GoogleEvent, newGoogleEventId } from '#plan/calendar/google-event.ts';
import { localDateTimeOf } from '#plan/calendar/google-event-fields.ts';
import { endsByDay, endsByMoment } from '#plan/calendar/google-repeat-lines.ts';
import {
  carriedTimes,
  clockTimeOn,
  type EventTime,
  type GoogleTimes,
  isShownInPart,
  timesAsTold,
} from '#plan/calendar/moved-event-times.ts';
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
import type { MovedSeries } from '#store/operations/calendar/changed-event-ids.ts';

/** How to reach the calendar of a series. */
export interface SeriesWay {
  /** The client for the calendar. Without it, the usual one is used. */
  client?: Calendars | undefined;
  /** The id for the new series, if the event and the following ones become one. */
  newId?: string | undefined;
}

/** Options for saving a series. */
export interface SeriesWrite extends SeriesWay {
  /** The new recurrence lines, if the repetition was changed. Empty for an event that no longer repeats. */
  rule?: string[] | undefined;
  /** Whether guests are notified. */
  notify?: boolean;
}

/** Asks which events of a series to change or delete. Null if the person cancels. */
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

/** The fields that the second part of a split series copies from the first. */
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
  // This keeps the same video meeting. The request by which it was once created must not be sent again.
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

/**
 * The time zone in which the rule of a series counts its days. For a new rule, and for a series without a zone, it is
 * that of the plan.
 */
function zoneOfRule({ start }: GoogleEvent, rule: string[] | undefined): string {
  return (!rule && start?.timeZone) || currentTimeZone();
}

/**
 * How a series continues with a rule that was chosen for one of its events. It takes place on the day of that event,
 * and starts with the first such day from `earliest` on. Without a rule, only that event is left.
 */
function ruledAnew(rule: string[], from: DayKey, to: DayKey, earliest: DayKey): SeriesMove {
  const firstDay = rule.length ? firstOfRule(rule, to, earliest) : to;
  return { firstDay, lines: rule, days: daysBetween(from, to) };
}

/** Returns a function that converts the old day of an event in a moved series to its new day. */
function nextDayIn({ lines, firstDay, days, only }: SeriesMove): (day: DayKey) => DayKey {
  return (day) =>
    only === undefined || weekdayOf(day) === only ? nearestOfRule(lines, firstDay, addDays(day, days)) : day;
}

/** Moves an event, alone or together with others of its series. */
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
 * Changes an event of a series and all following ones. They become a series of their own, optionally in another
 * calendar.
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
  // The new series may start before the moved event, if events on other weekdays stay in place.
  const { firstDay, days, only, taken } = move;
  const times = seriesTimes(firstDay, occurrence, changes, zone);
  if (taken !== undefined && toCalendar === calendarId) {
    const isAsBefore = sameJson({ ...changes, ...times }, seriesTimes(firstDay, occurrence, {}, zone));
    if (isAsBefore) return { from: series.id, to: series.id, days, taken };
  }
  Object.assign(body, times);
  // The end of the old series is computed in the plan's time zone.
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
    // An outside calendar can store more fields than the plan's own. So an event that leaves the plan's calendar is
    // moved first and then saved there.
    const to = isLocalCalendarId(calendarId)
      ? await save(toCalendar, await take(series.id))
      : await take(
          await (isMoved
            ? withExceptions(client, calendarId, series, occurrence, move, saveThere)
            : saveThere()),
        );
    return { from: series.id, to, days, only, taken };
  }
  // If the new series starts earlier, the old one has to end before that.
  const until = earlierDay(firstDayHere, instanceOriginalDate(occurrence));
  // The new series is created first. If that fails, the old one is still complete.
  const dropNew = (id: string) => client.deleteEventNotify(toCalendar, id, notify).catch(() => {});
  const made = await client
    .saveRaw(toCalendar, null, { ...body, id: newId }, options)
    .catch(async (error) => {
      // The request may have succeeded even though the answer was an error, so delete the new series.
      if (!isLocalCalendarId(toCalendar)) await dropNew(newId);
      throw error;
    });
  const isOwn = isLocalCalendarId(calendarId) && isLocalCalendarId(toCalendar);
  try {
    // In its own calendar, the plan does this itself.
    if (!rule && !isOwn) {
      const exceptions = await exceptionsOf(client, { calendarId, id: series.id, series });
      const to = { calendarId: toCalendar, id: made.id };
      await carryExceptions(client, exceptions, to, { nextDay: nextDayIn(move), after: firstDayHere });
    }
    await client.saveRaw(calendarId, series.id, {
      recurrence: endRuleBefore(before, until, isAllDay(series)),
    });
  } catch (error) {
    // The old series may have been shortened even though the answer was an error. Unless restoring it succeeds, the new
    // series stays: showing events twice is better than losing them.
    const isWhole = await client.saveRaw(calendarId, series.id, { recurrence: before }).then(
      () => true,
      () => false,
    );
    if (isWhole) await dropNew(made.id);
    throw error;
  }
  return { from: series.id, to: made.id, since: until, days, only, taken };
}

/**
 * The start and end of a whole series with its first event on `date`, based on the changed times of one of its events.
 */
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

/** Changes all events of a series in the way in which one of them was changed. */
export async function saveWholeSeries(
  calendarId: string,
  occurrence: SavedEvent,
  changes: GoogleEvent,
  { rule, notify = false, client = googleClient() }: SeriesWrite,
): Promise<MovedSeries> {
  const series = await seriesOf(client, calendarId, occurrence);
  const zone = zoneOfRule(series, rule);
  const { recurrence: _, ...told } = changes;
  // If the series no longer repeats, the event that is left gets all fields of the one that the person has changed.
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
    // If only the repetition was changed, the series keeps its times, even if this event had a different one.
    const timed = rule?.length && !changes.start && !changes.end ? series : occurrence;
    Object.assign(body, seriesTimes(firstDay, timed, changes, zone));
    const recurrence = isAllDay(body) ? lines : endsByMoment(lines, zone);
    if (!sameJson(recurrence, before)) Object.assign(body, { recurrence });
  }
  const { id } = series;
  // Without a change, nothing is saved, so that guests aren't notified.
  if (!Object.keys(body).length) return { from: id, to: id, days, only, taken };
  const options = { notify, withMeet: Boolean(body.conferenceData) };
  const save = async () => (await client.saveRaw(calendarId, id, body, options)).id;
  const isMoved = !rule && hasNewTimes;
  const saved = await (isMoved ? withExceptions(client, calendarId, series, occurrence, move, save) : save());
  return { from: id, to: saved, days, only, taken };
}

/**
 * Saves a whole series that moves with one of its events, without moving events that were changed separately. Their
 * calendar identifies these by their originally planned times, which are different after the move, so the changes have
 * to be carried over.
 */
async function withExceptions(
  client: Calendars,
  calendarId: string,
  series: SavedEvent,
  occurrence: SavedEvent,
  move: SeriesMove,
  save: () => Promise<string>,
): Promise<string> {
  // In its own calendar, the plan does this itself.
  if (isLocalCalendarId(calendarId)) return save();
  const { id, start, end, recurrence = [] } = series;
  const { calledOff, changed } = await exceptionsOf(client, { calendarId, id, series });
  const planned = instanceOriginalDate(occurrence);
  const others = new Map([...changed].filter(([day]) => day !== planned));
  if (changed.has(planned)) {
    // The moved event was changed separately before. It returns to the times of the series, so that it moves with the
    // others.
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

/** Deletes an event of a series and all following ones. */
export async function deleteFollowing(
  calendarId: string,
  occurrence: SavedEvent,
  notify: boolean,
  client: Calendars = googleClient(),
): Promise<void> {
  const series = await seriesOf(client, calendarId, occurrence);
  const since = instanceOriginalDate(occurrence);
  if (since <= seriesStartDate(series)) {
    await client.deleteEventNotify(calendarId, series.id, notify);
    return;
  }
  const recurrence = endRuleBefore(series.recurrence ?? [], since, isAllDay(series));
  await client.saveRaw(calendarId, series.id, { recurrence }, { notify });
}
