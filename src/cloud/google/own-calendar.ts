import { deviceTimeZone } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { eventSays } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import type { EventFields } from '#plan/calendar/google-event-body.ts';
import {
  eventFieldsFromGoogle,
  googleTimesOf,
  lastsSeveralDays,
  seriesToGoogleEvent,
  toGoogleEvent,
} from '#plan/calendar/own-event-form.ts';
import type { OwnEventFields } from '#plan/calendar/own-events.ts';
import { hasRRule } from '#plan/calendar/recurrence-lines.ts';
import type { CalendarEvent, LocalSeries } from '#plan/document/calendar-types.ts';
import { parseSeriesCopyId } from '#plan/document/ids.ts';
import type { PlanStore } from '#store/plan-store.ts';
import type { EventCalendar, SavedEvent } from './event-calendar.ts';

function goneError(): Error {
  return new Error('That event is no longer in Orvane.');
}

/** The application's own calendar, which lies in the plan. It answers as Google's calendars do. */
export function makeLocalCalendarSource(store: PlanStore): EventCalendar {
  const eventOf = (id: string): CalendarEvent | undefined => {
    const event = recordById(store.events, id);
    return isLocalCalendarId(event?.sourceId) ? event : undefined;
  };
  const formOf = (record: CalendarEvent | LocalSeries | undefined): SavedEvent => {
    if (!record) throw goneError();
    const zone = deviceTimeZone();
    return 'recurrence' in record ? seriesToGoogleEvent(record, zone) : toGoogleEvent(record, zone);
  };
  const change = (id: string, fields: OwnEventFields, recurrence?: string[]): SavedEvent => {
    if (recordById(store.localSeries, id)) {
      return formOf(store.updateLocalSeries(id, { ...fields, ...(recurrence && { recurrence }) }));
    }
    const event = eventOf(id);
    if (event?.seriesId) return formOf(store.updateLocalCopy(id, fields));
    if (event && recurrence && hasRRule(recurrence)) {
      return formOf(store.makeLocalSeries(id, recurrence, fields));
    }
    return formOf(store.updateLocalEvent(id, fields));
  };
  const get = (id: string): SavedEvent => {
    const known = recordById(store.localSeries, id) ?? eventOf(id);
    if (known) return formOf(known);
    // Copies are made only for the days near today; one further on answers from its series.
    const [series, day] = [store.seriesOf(id), parseSeriesCopyId(id)?.day];
    if (!series || !day) throw goneError();
    const { recurrence: _, ...form } = formOf(series);
    const times = googleTimesOf(day, series, deviceTimeZone());
    return { ...form, ...times, id, recurringEventId: series.id, originalStartTime: times.start };
  };
  /** A change that says only when an event begins, or only when it ends, with the other end as it was. */
  const withBothEnds = (id: string, changes: GoogleEvent): GoogleEvent => {
    if (Boolean(changes.start) === Boolean(changes.end)) return changes;
    const { start, end } = get(id);
    return { ...(start && { start }), ...(end && { end }), ...changes };
  };

  return {
    get,

    create({ timeZone: _, newId: __, ...fields }) {
      return formOf(store.addLocalEvent(fields));
    },

    update(id, { timeZone: _, date, ...fields }: EventFields) {
      return change(id, { ...fields, ...(date && { date }) });
    },

    remove(id) {
      if (recordById(store.localSeries, id)) store.deleteLocalSeries(id);
      else if (store.seriesOf(id)) store.skipLocalCopy(id);
      else store.deleteLocalEvent(id);
    },

    saveRaw(id, body: GoogleEvent) {
      if (lastsSeveralDays(body)) {
        throw new Error('Orvane’s own calendar has all-day events of one day only.');
      }
      const { date, ...fields } = eventFieldsFromGoogle(id ? withBothEnds(id, body) : body);
      const { recurrence } = body;
      if (id) return change(id, { ...fields, ...(date && { date }) }, recurrence);
      if (!date) throw new Error('An event needs a day.');
      if (recurrence && hasRRule(recurrence)) {
        return formOf(store.addLocalSeries({ ...fields, date, recurrence: [...recurrence] }));
      }
      return formOf(store.addLocalEvent({ ...fields, date }));
    },

    search(text) {
      return store.events
        .filter((event) => isLocalCalendarId(event.sourceId) && eventSays(event, text))
        .map(formOf);
    },
  };
}
