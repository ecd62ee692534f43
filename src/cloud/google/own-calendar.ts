/*
 * Answers calendar requests from the records in the plan store, in Google's form. An id can stand
 * for a series, for one copy of a series, or for an event that may cover several days with one
 * record each; reading, changing and removing first find out which it is. Changes from `update`
 * and `saveRaw` to something that exists meet in `change`, which picks the matching store
 * operation. Records become answers in `formOf`, which also turns a missing record into an error.
 */
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, currentTimeZone, daysBetween } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import {
  calendarEventId,
  daysOfOwnEvent,
  eachEventOnce,
  eventById,
  eventSays,
} from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import type { EventFields } from '#plan/calendar/google-event-body.ts';
import {
  eventFieldsFromGoogle,
  googleTimesOf,
  lastOfSeveralDays,
  seriesToGoogleEvent,
  toGoogleEvent,
} from '#plan/calendar/own-event-form.ts';
import { type OwnEventFields, tooLongText } from '#plan/calendar/own-events.ts';
import { hasRRule } from '#plan/calendar/series-days.ts';
import { isOnRule } from '#plan/calendar/series-moves.ts';
import type { CalendarEvent, LocalSeries } from '#plan/document/calendar-types.ts';
import { parseSeriesCopyId, seriesCopyId } from '#plan/document/ids.ts';
import type { SeriesFields } from '#store/operations/calendar/event-series.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { EventCalendar, SavedEvent } from './event-calendar.ts';

function goneError(): Error {
  return new Error('That event is no longer in Orvane.');
}

/**
 * Thrown wherever several days and repetition would meet: in a new series, in a change to a series
 * or its copy, and in the changed copies that come with a save.
 */
function longSeriesError(): Error {
  return new Error('In Orvane’s own calendar, what repeats lasts one day at most.');
}

/** The application's own calendar, which is stored in the plan. It answers in the same form as Google's calendars. */
export function makeLocalCalendarSource(store: PlanStore): EventCalendar {
  /** An event by its id. For an event of several days, this is its first day. */
  const eventOf = (id: string): CalendarEvent | undefined => {
    // The id of an event of several days isn't the id of a single record, so its days are looked
    // up next and the first is taken.
    const event =
      recordById(store.data.events, id) ??
      daysOfOwnEvent(store.data.events, id)[0] ??
      eventById(store.data, id);
    // The plan's events can belong to other calendars too. Those count as not found here.
    return isLocalCalendarId(event?.sourceId) ? event : undefined;
  };
  // Relies on `daysOfOwnEvent` returning the days in order. An event whose calendar id is its own
  // id has just one day.
  const lastDayOf = (event: CalendarEvent): DayKey => {
    const id = calendarEventId(event);
    return id === event.id ? event.date : (daysOfOwnEvent(store.data.events, id).at(-1)?.date ?? event.date);
  };
  // Expects the first day of a longer event, since the start is taken from the given record. It
  // accepts undefined, so results of the store can be passed in unchecked.
  const formOf = (record: CalendarEvent | LocalSeries | undefined): SavedEvent => {
    if (!record) throw goneError();
    const zone = currentTimeZone();
    if ('recurrence' in record) return seriesToGoogleEvent(record, zone);
    const form = { ...toGoogleEvent(record, zone), id: calendarEventId(record) };
    const lastDay = lastDayOf(record);
    // Google's end date is exclusive: a last day of 8 March gives an end of 9 March.
    return lastDay > record.date ? { ...form, end: { date: addDays(lastDay, 1) } } : form;
  };
  // Applies a change to whatever the id stands for. Without `lastDay`, an event keeps its number
  // of days.
  const change = (
    id: string,
    fields: OwnEventFields,
    { recurrence, lastDay, skip }: Pick<SeriesFields, 'recurrence' | 'skip'> & { lastDay?: DayKey } = {},
  ): SavedEvent => {
    // Events long ago have no copies either.
    if (store.seriesOf(id)) store.keepLocalCopy(id);
    // Looked up only now, so that a copy stored by the line above is found.
    const event = eventOf(id);
    const repeats = recurrence && hasRRule(recurrence);
    const isLong = lastDay !== undefined && fields.date !== undefined && lastDay > fields.date;
    if (isLong && (repeats || event?.seriesId || recordById(store.data.localSeries, id)))
      throw longSeriesError();
    // An empty `recurrence` is passed on as well, because that is how a series becomes a single
    // event again.
    if (recordById(store.data.localSeries, id)) {
      const told = { ...fields, ...(recurrence && { recurrence }), ...(skip && { skip }) };
      return formOf(store.updateLocalSeries(id, told));
    }
    if (event?.seriesId) return formOf(store.updateLocalCopy(id, fields));
    if (!event) throw goneError();
    // Measured before the update, which may move the first day. A trip from the 6th to the 8th has
    // length 2.
    const length = daysBetween(event.date, lastDayOf(event));
    if (repeats) {
      // A series can only repeat one day, so a longer event is first reduced to its first day.
      const single = length ? store.spreadLocalEvent(event.id, event.date) : event;
      return formOf(store.makeLocalSeries(single?.id ?? id, recurrence, fields));
    }
    const changed = store.updateLocalEvent(event.id, fields);
    if (!changed || !(length || isLong)) return formOf(changed);
    // Moved to the 7th without a `lastDay`, a trip of length 2 ends on the 9th. An event that now
    // has times shrinks to one day.
    const last = changed.allDay ? (lastDay ?? addDays(changed.date, length)) : changed.date;
    return formOf(store.spreadLocalEvent(changed.id, last));
  };
  const get = (id: string): SavedEvent => {
    const known = recordById(store.data.localSeries, id) ?? eventOf(id);
    if (known) return formOf(known);
    // Copies are only stored for the days near today. A later event is derived from its series.
    const [series, day] = [store.seriesOf(id), parseSeriesCopyId(id)?.day];
    if (!series || !day) throw goneError();
    // A copy doesn't carry the rule itself; it refers to its series through `recurringEventId`.
    const { recurrence: _, ...form } = formOf(series);
    const times = googleTimesOf(day, series, currentTimeZone());
    return { ...form, ...times, id, recurringEventId: series.id, originalStartTime: times.start };
  };
  /** If a change only contains the start or the end, adds the other one from the event. */
  const withBothEnds = (id: string, changes: GoogleEvent): GoogleEvent => {
    // With both ends or neither, nothing has to be filled in. Otherwise `{ end: 22:30 }` for an
    // event from 20:00 to 21:00 becomes 20:00 to 22:30.
    if (Boolean(changes.start) === Boolean(changes.end)) return changes;
    const { start, end } = get(id);
    return { ...(start && { start }), ...(end && { end }), ...changes };
  };

  /** Creates or changes an event. A series also gets its cancelled days. */
  const save = (id: string | null, body: GoogleEvent, skip?: DayKey[]): SavedEvent => {
    const whole = id ? withBothEnds(id, body) : body;
    const lastDay = lastOfSeveralDays(whole);
    const { date, ...fields } = eventFieldsFromGoogle(whole);
    // Checked before the store is changed, so an event that is too long leaves nothing behind.
    const problem = date && lastDay && tooLongText(date, lastDay);
    if (problem) throw new Error(problem);
    const { recurrence } = body;
    if (id) {
      // A change that contains the times also sets the number of days.
      const told = { ...(date && { lastDay: lastDay ?? date }), ...(recurrence && { recurrence }) };
      // `date` is left out if the body has no times, which tells `change` not to move the event.
      return change(id, { ...fields, ...(date && { date }) }, { ...told, ...(skip && { skip }) });
    }
    if (!date) throw new Error('An event needs a day.');
    if (recurrence && hasRRule(recurrence)) {
      if (lastDay) throw longSeriesError();
      // The rule is copied, so the stored series doesn't share its list with the caller.
      const series = { ...fields, date, recurrence: [...recurrence], ...(skip?.length && { skip }) };
      return formOf(store.addLocalSeries(series));
    }
    const event = store.addLocalEvent({ ...fields, date });
    return formOf(lastDay ? store.spreadLocalEvent(event.id, lastDay) : event);
  };

  return {
    get,

    create({ timeZone: _, newId: __, lastDay, ...fields }) {
      const event = store.addLocalEvent(fields);
      return formOf(lastDay ? store.spreadLocalEvent(event.id, lastDay) : event);
    },

    update(id, { timeZone: _, date, lastDay, ...fields }: EventFields) {
      // Without a `lastDay`, `change` keeps the present length.
      return change(id, { ...fields, ...(date && { date }) }, { ...(lastDay && { lastDay }) });
    },

    remove(id) {
      // A single copy is skipped, not just deleted, because filling the series would otherwise
      // create it again.
      if (recordById(store.data.localSeries, id)) store.deleteLocalSeries(id);
      else if (store.seriesOf(id)) store.skipLocalCopy(id);
      else for (const day of daysOfOwnEvent(store.data.events, id)) store.deleteLocalEvent(day.id);
    },

    saveRaw(id, body, exceptions) {
      // Tested for all changed copies before saving, so a refusal doesn't leave a series with only
      // some of them.
      if (exceptions?.some(({ changes }) => changes && lastOfSeveralDays(changes))) throw longSeriesError();
      // Exceptions without `changes` are cancelled days. Without a list of exceptions, `skip`
      // stays undefined and isn't part of the change.
      const skip = exceptions?.flatMap(({ day, changes }) => (changes ? [] : day)).sort();
      const saved = save(id, body, skip);
      // Runs after saving, because the ids of the copies are built from the id of the saved
      // series, which a new series only has now.
      for (const { day, changes } of exceptions ?? []) {
        if (changes) store.restoreLocalCopy(seriesCopyId(saved.id, day), eventFieldsFromGoogle(changes));
      }
      return saved;
    },

    exceptions(seriesId) {
      const series = recordById(store.data.localSeries, seriesId);
      const zone = currentTimeZone();
      // A skipped day that the present rule no longer reaches isn't reported as cancelled.
      const isDay = (day: DayKey) => isOnRule(series?.recurrence ?? [], series?.date ?? day, day);
      const cancelled = (series?.skip ?? []).filter(isDay).map((day) => ({
        id: seriesCopyId(seriesId, day),
        status: 'cancelled',
        recurringEventId: seriesId,
        originalStartTime: googleTimesOf(day, series ?? {}, zone).start,
      }));
      return [...store.changedCopies(seriesId).map(formOf), ...cancelled];
    },

    search(text) {
      const found = store.data.events.filter(
        (event) => isLocalCalendarId(event.sourceId) && eventSays(event, text),
      );
      // A trip can match on several of its days. It is returned once, and from its first day, so
      // that start and end cover all of it.
      return eachEventOnce(found).map((event) => formOf(eventOf(calendarEventId(event))));
    },
  };
}
