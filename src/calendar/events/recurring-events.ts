import './recurring-events.css';
import { googleClient, type SavedEvent } from '#cloud/google/calendar-client.ts';
import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays, daysBetween, deviceTimeZone } from '#foundation/dates.ts';
import { askChoice } from '#foundation/ui/ask-choice.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { earlierDay, instanceOriginalDate, seriesStartDate } from '#plan/calendar/event-form.ts';
import type { GoogleEvent, GoogleEventTime } from '#plan/calendar/google-event.ts';
import { localDateTimeOf } from '#plan/calendar/google-event-fields.ts';
import { endRuleBefore, withoutCount } from '#plan/calendar/repeat-lines.ts';
import { moveSeries } from '#plan/calendar/series-moves.ts';
import type { MovedSeries } from '#store/operations/calendar/event-successors.ts';

/** Which events of a series a change is for. */
export type SeriesScope = 'this' | 'following' | 'all';

/** When an event is to take place; without times it lasts all day. */
export interface EventTime {
  date: DayKey;
  start?: ClockTime | null | undefined;
  end?: ClockTime | null | undefined;
}

/** How a series is written. */
export interface SeriesWrite {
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
  return Object.fromEntries(copiedFields.flatMap((name) => (name in series ? [[name, series[name]]] : [])));
}

function seriesOf(calendarId: string, { recurringEventId, id }: SavedEvent): Promise<SavedEvent> {
  return googleClient().getEvent(calendarId, recurringEventId ?? id);
}

const isAllDay = ({ start }: GoogleEvent) => Boolean(start?.date);

function timeOn(date: DayKey, clock: ClockTime): GoogleEventTime {
  return { dateTime: `${date}T${clock}:00`, timeZone: deviceTimeZone() };
}

/** When an event begins and ends, as its calendar is told. */
function timesOf({ date, start, end }: EventTime): Pick<GoogleEvent, 'start' | 'end'> {
  if (start && end) return { start: timeOn(date, start), end: timeOn(date, end) };
  return { start: { date }, end: { date: addDays(date, 1) } };
}

/** Moves an event of a series in time, alone or with others. */
export async function moveRecurringEvent(
  calendarId: string,
  eventId: string,
  scope: SeriesScope,
  time: EventTime,
): Promise<MovedSeries | undefined> {
  const client = googleClient();
  if (scope === 'this') {
    const { date, start = null, end = null } = time;
    await client.updateEvent(calendarId, eventId, { date, start, end });
    return undefined;
  }
  const occurrence = await client.getEvent(calendarId, eventId);
  const save = scope === 'all' ? saveWholeSeries : saveFollowing;
  return save(calendarId, occurrence, timesOf(time), {});
}

/**
 * Changes an event of a series and all that follow it: they become a series of their own, in another calendar if asked.
 */
export async function saveFollowing(
  calendarId: string,
  occurrence: SavedEvent,
  changes: GoogleEvent,
  { rule, notify = false, toCalendar = calendarId }: SeriesWrite & { toCalendar?: string | undefined },
): Promise<MovedSeries> {
  const client = googleClient();
  const series = await seriesOf(calendarId, occurrence);
  const since = instanceOriginalDate(occurrence);
  const { start, end } = occurrence;
  const body: GoogleEvent = {
    ...copiedFrom(series),
    ...(start && { start }),
    ...(end && { end }),
    ...changes,
  };
  const firstDay = seriesStartDate(body);
  const before = series.recurrence ?? [];
  const { lines, days, only } = moveSeries(rule ? [] : before, since, since, firstDay);
  body.recurrence = rule ?? withoutCount(lines);
  if (!body.colorId) delete body.colorId;

  const oldDay = seriesStartDate(series);
  if (since <= oldDay || firstDay <= oldDay) {
    const saved = await client.saveRaw(calendarId, series.id, body, { notify });
    const { id } =
      toCalendar === calendarId ? saved : await client.moveEvent(calendarId, saved.id, toCalendar);
    return { from: series.id, to: id, days, only };
  }
  // Where the new one begins earlier, the old one makes room for it.
  const until = earlierDay(firstDay, since);
  // The new one first: should it fail, the old one is still whole.
  const made = await client.saveRaw(toCalendar, null, body, { notify });
  try {
    await client.saveRaw(calendarId, series.id, {
      recurrence: endRuleBefore(before, until, isAllDay(series)),
    });
  } catch (error) {
    await client.deleteEventNotify(toCalendar, made.id, notify).catch(() => {});
    throw error;
  }
  return { from: series.id, to: made.id, since: until, days, only };
}

/** The times of a whole series that begins on a day, of which one event was given others. */
function seriesTimes(
  date: DayKey,
  occurrence: GoogleEvent,
  { start = occurrence.start, end = occurrence.end }: GoogleEvent,
): Pick<GoogleEvent, 'start' | 'end'> {
  if (start?.date) {
    const length = end?.date ? daysBetween(start.date, end.date) : 1;
    return { start: { date }, end: { date: addDays(date, Math.max(1, length)) } };
  }
  const from = localDateTimeOf(start?.dateTime ?? '');
  const to = localDateTimeOf(end?.dateTime ?? start?.dateTime ?? '');
  return {
    start: timeOn(date, from.clock),
    end: timeOn(addDays(date, daysBetween(from.date, to.date)), to.clock),
  };
}

/** Changes all events of a series as one of them was changed. */
export async function saveWholeSeries(
  calendarId: string,
  occurrence: SavedEvent,
  changes: GoogleEvent,
  { rule, notify = false }: SeriesWrite,
): Promise<MovedSeries> {
  const series = await seriesOf(calendarId, occurrence);
  const { recurrence: _, ...body } = changes;
  const from = instanceOriginalDate(occurrence);
  const to = changes.start || changes.end ? seriesStartDate({ ...occurrence, ...changes }) : from;
  const before = rule ? [] : (series.recurrence ?? []);
  const { firstDay, lines, days, only } = moveSeries(before, seriesStartDate(series), from, to);
  if (changes.start || changes.end) Object.assign(body, seriesTimes(firstDay, occurrence, changes));
  if (rule || from !== to) Object.assign(body, { recurrence: rule ?? lines });
  const { id } = await googleClient().saveRaw(calendarId, series.id, body, { notify });
  return { from: series.id, to: id, days, only };
}

/** Deletes an event of a series and all that follow it. */
export async function deleteFollowing(
  calendarId: string,
  occurrence: SavedEvent,
  notify: boolean,
): Promise<void> {
  const client = googleClient();
  const series = await seriesOf(calendarId, occurrence);
  const since = instanceOriginalDate(occurrence);
  if (since <= seriesStartDate(series)) {
    await client.deleteEventNotify(calendarId, series.id, notify);
    return;
  }
  const recurrence = endRuleBefore(series.recurrence ?? [], since, isAllDay(series));
  await client.saveRaw(calendarId, series.id, { recurrence }, { notify });
}
