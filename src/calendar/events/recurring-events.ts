import './recurring-events.css';
import { googleClient, type WriteOptions } from '#cloud/google/calendar-client.ts';
import type { SavedEvent } from '#cloud/google/event-calendar.ts';
import {
  carryExceptions,
  exceptionsOf,
  meetingOf,
  type SeriesException,
  usualFields,
} from '#cloud/google/move-series.ts';
import type { Calendars } from '#cloud/google/resumable-changes.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, currentTimeZone, daysBetween, weekdayOf } from '#foundation/dates.ts';
import { askChoice } from '#foundation/ui/ask-choice.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { calendarEventId } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { earlierDay, instanceOriginalDate, seriesStartDate } from '#plan/calendar/event-form.ts';
import { type GoogleEvent, newGoogleEventId } from '#plan/calendar/google-event.ts';
import { endsByDay, endsByMoment } from '#plan/calendar/google-repeat-lines.ts';
import {
  carriedTimes,
  type EventTime,
  isShownInPart,
  timesAsTold,
} from '#plan/calendar/moved-event-times.ts';
import { endRuleBefore } from '#plan/calendar/repeat-lines.ts';
import {
  dayInNewRule,
  firstOfRule,
  isOnRule,
  moveSeries,
  nearestOfRule,
  restOfSeries,
  type SeriesMove,
  type SeriesScope,
} from '#plan/calendar/series-moves.ts';
import {
  linesOnOtherDays,
  plannedTimes,
  seriesOnPlanClock,
  seriesTimes,
} from '#plan/calendar/series-zones.ts';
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
function copiedFrom(series: GoogleEvent): GoogleEvent {
  const copied = Object.entries(series).filter(([name]) => name in usualFields);
  return { ...Object.fromEntries(copied), ...meetingOf(series) };
}

function seriesOf(
  client: Calendars,
  calendarId: string,
  { recurringEventId, id }: SavedEvent,
): Promise<SavedEvent> {
  return client.getEvent(calendarId, recurringEventId ?? id);
}

const isAllDay = ({ start }: GoogleEvent) => Boolean(start?.date);

/** How a change to a series counts its days. */
interface SeriesDays {
  /** The time zone of its days. */
  zone: string;
  /** By how many days they are later than in the series' own time zone. */
  later: number;
  /** The new rule, if there is one. */
  rule: string[] | undefined;
}

/**
 * How to count the days of a series for a change to one of its events. They are those of its own time zone, or of the
 * plan's if it has none. A new rule was chosen on the plan's days, and is converted. Only with new times, or if no rule
 * says the same there, the series changes to the plan's time zone.
 */
function daysOfChange(
  series: GoogleEvent,
  occurrence: SavedEvent,
  changes: GoogleEvent,
  rule: string[] | undefined,
): SeriesDays {
  const here = currentTimeZone();
  const zone = series.start?.timeZone || here;
  if (!rule || zone === here) return { zone, later: 0, rule };
  const later = (dayOf: typeof seriesStartDate) => daysBetween(dayOf(occurrence, zone), dayOf(occurrence));
  const days = later(instanceOriginalDate);
  const keepsZone = !changes.start && !changes.end && days === later(seriesStartDate);
  const lines = keepsZone ? linesOnOtherDays(rule, instanceOriginalDate(occurrence), -days) : undefined;
  if (!lines) return { zone: here, later: days, rule };
  return { zone, later: 0, rule: endsByDay(lines, series, zone) };
}

/**
 * How a series continues with a rule that was chosen for one of its events. It takes place on the day of that event,
 * and starts with the first such day from `earliest` on. Without a rule, only that event is left.
 */
function ruledAnew(rule: string[], from: DayKey, to: DayKey, earliest: DayKey): SeriesMove {
  const firstDay = rule.length ? firstOfRule(rule, to, earliest) : to;
  return { firstDay, lines: rule, days: daysBetween(from, to) };
}

/**
 * Returns a function that converts the old day of an event in a moved series to its new day. For a new rule, it returns
 * undefined if the series doesn't take place then any more.
 */
function nextDayIn(
  { lines, firstDay, days, only }: SeriesMove,
  hasNewRule: boolean,
): (day: DayKey) => DayKey | undefined {
  if (hasNewRule) return (day) => (lines.length ? dayInNewRule(lines, firstDay, day, days) : undefined);
  if (!days) return (day) => day;
  return (day) =>
    only === undefined || weekdayOf(day) === only ? nearestOfRule(lines, firstDay, addDays(day, days)) : day;
}

/**
 * Whether an event that was moved by itself stays an exception when its series changes. With a new rule, it does if the
 * rule has the day for which it was planned, unless the day on which it is now is new in it.
 */
function isApart(
  occurrence: SavedEvent,
  changes: GoogleEvent,
  { recurrence = [] }: GoogleEvent,
  rule: readonly string[] | undefined,
  zone: string,
): boolean {
  if (changes.start || changes.end) return false;
  if (!rule?.length) return !rule;
  const [planned, now] = [instanceOriginalDate(occurrence, zone), seriesStartDate(occurrence, zone)];
  const isNewDay = isOnRule(rule, planned, now) && !isOnRule(recurrence, planned, now);
  return isOnRule(rule, planned, planned) && !isNewDay;
}

/** How one event of a series was changed together with others. */
interface ChangedTogether {
  /** The day for which it was planned. */
  since: DayKey;
  /** By how many days the days of the change are later than those of the series. */
  later: number;
  /** The fields in which it now follows its series. */
  changed: readonly string[];
}

/**
 * The exceptions to a series on the days of a change, without what the event that was changed now has no longer of its
 * own.
 */
function withoutChanged(
  exceptions: readonly SeriesException[],
  { since, later, changed }: ChangedTogether,
): SeriesException[] {
  return exceptions.map((exception) => {
    const day = addDays(exception.day, later);
    if (!exception.changes || day !== since) return { ...exception, day };
    const left = Object.entries(exception.changes).filter(([name]) => !changed.includes(name));
    return { ...exception, day, changes: Object.fromEntries(left) };
  });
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
    rule: newRule,
    notify = false,
    toCalendar = calendarId,
    client = googleClient(),
    newId = newGoogleEventId(),
  }: SeriesWrite & { toCalendar?: string | undefined },
): Promise<MovedSeries> {
  const stored = await seriesOf(client, calendarId, occurrence);
  const planned = instanceOriginalDate(occurrence, stored.start?.timeZone);
  const isSplit = planned > seriesStartDate(stored, stored.start?.timeZone);
  // A whole series is converted when it moves to the plan's own calendar.
  const series =
    isSplit && isLocalCalendarId(toCalendar)
      ? seriesOnPlanClock({ ...stored, ...(newRule && { recurrence: [] }) }, occurrence)
      : stored;
  const { zone, rule } = daysOfChange(series, occurrence, changes, newRule);
  const since = instanceOriginalDate(occurrence, zone);
  const staysApart = isApart(occurrence, changes, stored, rule, zone);
  const times = staysApart ? plannedTimes(since, series, zone) : occurrence;
  const { start, end } = times;
  const body: GoogleEvent = {
    ...copiedFrom(rule?.length === 0 ? occurrence : series),
    ...(start && { start }),
    ...(end && { end }),
    ...changes,
  };
  const before = stored.recurrence ?? [];
  const oldDay = seriesStartDate(series, zone);
  const to = seriesStartDate(body, zone);
  const known = endsByDay(series.recurrence ?? [], series, zone);
  const move = rule ? ruledAnew(rule, since, to, to) : moveSeries(known, since, since, to);
  // The new series may start before the moved event, if events on other weekdays stay in place.
  const { firstDay, days, only, taken } = move;
  const newTimes = seriesTimes(firstDay, times, changes, zone);
  if (taken !== undefined && toCalendar === calendarId) {
    const isAsBefore = sameJson({ ...changes, ...newTimes }, seriesTimes(firstDay, times, {}, zone));
    if (isAsBefore) return { from: series.id, to: series.id, days, taken };
  }
  Object.assign(body, newTimes);
  // The end of the old series is computed in the plan's time zone.
  const told = { ...times, ...changes };
  const firstDayHere = addDays(firstDay, daysBetween(seriesStartDate(told, zone), seriesStartDate(told)));
  const rest = rule ?? restOfSeries(known, oldDay, to, move);
  body.recurrence = isAllDay(body) ? rest : endsByMoment(rest, zone);
  if (!body.colorId) delete body.colorId;
  // In the plan's own calendar, there are no guests. So they are told of the end, and of nothing else.
  const leavesGuests = isLocalCalendarId(toCalendar) && !isLocalCalendarId(calendarId);
  const options = { notify: notify && !leavesGuests, withMeet: Boolean(body.conferenceData) };
  const hasNewRule = rule !== undefined;
  const changed = [...Object.keys(changes), ...(staysApart ? [] : ['start', 'end'])];
  const together = { since, later: daysBetween(planned, since), changed };

  if (since <= oldDay || firstDay <= oldDay) {
    const isNews = hasNewRule || Object.keys(changes).length > 0;
    const save = async (home: string, whole: SavedEvent) =>
      isNews
        ? saveWithExceptions(client, home, whole, body, { ...together, zone, move, hasNewRule, options })
        : whole;
    const take = async (whole: SavedEvent) =>
      toCalendar === calendarId
        ? whole
        : client.moveEvent(calendarId, whole.id, toCalendar, { notify, occurrence });
    // An outside calendar can store more fields than the plan's own. So an event that leaves the plan's calendar is
    // moved first and then saved there.
    const { id } = isLocalCalendarId(calendarId)
      ? await save(toCalendar, await take(stored))
      : await take(await save(calendarId, stored));
    return { from: series.id, to: id, days, only, taken, hasNewRule };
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
  const nextOf = nextDayIn(move, hasNewRule);
  const nextDay = (day: DayKey) => {
    const next = nextOf(day);
    // Earlier events only belong to the new series if it starts before them because another weekday has moved.
    return next && next >= firstDay && (day >= since || next === day) ? next : undefined;
  };
  try {
    // In its own calendar, the plan does this itself.
    if (!isOwn) {
      const exceptions = withoutChanged(await exceptionsOf(client, calendarId, stored), together);
      await carryExceptions(client, exceptions, toCalendar, made, { nextDay, notify });
    }
    const ended = { recurrence: endRuleBefore(before, until, isAllDay(stored)) };
    await client.saveRaw(calendarId, series.id, ended, { notify: notify && leavesGuests });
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
  return { from: series.id, to: made.id, since: until, days, only, taken, hasNewRule };
}

/** Changes all events of a series in the way in which one of them was changed. */
export async function saveWholeSeries(
  calendarId: string,
  occurrence: SavedEvent,
  changes: GoogleEvent,
  { rule: newRule, notify = false, client = googleClient() }: SeriesWrite,
): Promise<MovedSeries> {
  const series = await seriesOf(client, calendarId, occurrence);
  const { zone, later, rule } = daysOfChange(series, occurrence, changes, newRule);
  const { recurrence: _, ...told } = changes;
  // If the series no longer repeats, the event that is left gets all fields of the one that the person has changed.
  const body: GoogleEvent = rule?.length === 0 ? { ...copiedFrom(occurrence), ...told } : told;
  const from = instanceOriginalDate(occurrence, zone);
  const hasNewTimes = rule !== undefined || Boolean(changes.start || changes.end);
  const isMoved = hasNewTimes && !isApart(occurrence, changes, series, rule, zone);
  const to = isMoved ? seriesStartDate({ ...occurrence, ...changes }, zone) : from;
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
  const changed = [...Object.keys(changes), ...(changes.start || changes.end ? ['start', 'end'] : [])];
  const hasNewRule = rule !== undefined;
  const saved = await saveWithExceptions(client, calendarId, series, body, {
    ...{ since: from, later, zone, changed, move, hasNewRule, options },
  });
  return { from: id, to: saved.id, days, only, taken, hasNewRule };
}

/** How a whole series changes together with one of its events. */
interface WholeChange extends ChangedTogether {
  /** The time zone of the days. */
  zone: string;
  move: SeriesMove;
  hasNewRule: boolean;
  options: WriteOptions;
}

/**
 * Saves a whole series without losing what was changed separately in single events. Their calendar identifies these by
 * their originally planned times. If these are different afterwards, the changes have to be carried over.
 */
async function saveWithExceptions(
  client: Calendars,
  calendarId: string,
  series: SavedEvent,
  body: GoogleEvent,
  { zone, move, hasNewRule, options, ...together }: WholeChange,
): Promise<SavedEvent> {
  const { id } = series;
  const { since, later, changed } = together;
  const save = () => client.saveRaw(calendarId, id, body, options);
  // In its own calendar, the plan does this itself.
  if (isLocalCalendarId(calendarId)) return save();
  const before = await exceptionsOf(client, calendarId, series);
  const exceptions = withoutChanged(before, together);
  const opened = before.find(({ day }) => addDays(day, later) === since);
  const { firstDay, lines } = move;
  const usualStart = seriesTimes(firstDay, series, {}, zone).start;
  const nextOf = nextDayIn(move, hasNewRule);
  // If the series is still there at the same time, its calendar has the exception there already.
  const isInPlace = (day: DayKey) =>
    !body.start || (sameJson(body.start, usualStart) && isOnRule(lines, firstDay, day));
  const nextDay = (day: DayKey) => (isInPlace(day) ? day : nextOf(day));
  // What the event had of its own, and what all events get now.
  const replaced = Object.entries(body).filter(
    ([name]) => name in usualFields && changed.includes(name) && name in (opened?.changes ?? {}),
  );
  try {
    if (opened?.changes?.start && changed.includes('start')) {
      // An event that was moved by itself returns to the times of the series if it now moves with the others.
      await client.saveRaw(calendarId, opened.id, seriesTimes(since, series, {}, zone));
    }
    const saved = await save();
    if (opened && replaced.length && isInPlace(since)) {
      await client.saveRaw(calendarId, opened.id, Object.fromEntries(replaced));
    }
    if (body.start) {
      await carryExceptions(client, exceptions, calendarId, saved, { nextDay, notify: options.notify });
    }
    return saved;
  } catch (error) {
    const fields = Object.keys(body).map((name) => [
      name,
      { ...usualFields, ...series }[name as keyof GoogleEvent],
    ]);
    await client
      .saveRaw(calendarId, id, Object.fromEntries(fields))
      .then((restored) => carryExceptions(client, before, calendarId, restored))
      .catch(() => {});
    throw error;
  }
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
