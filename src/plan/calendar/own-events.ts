import type { DayKey, IsoTime } from '#foundation/basic-types.ts';
import { daysBetween } from '#foundation/dates.ts';
import type { CalendarEvent, LocalSeries } from '#plan/document/calendar-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import { localCalendarId } from './calendar-sources.ts';
import { storedEnd } from './event-hours.ts';

const newEventTitle = 'New event';

const fieldNames = [
  'title',
  'date',
  'start',
  'end',
  'lateEnd',
  'description',
  'location',
  'boardId',
  'pillarId',
  'pillarIds',
  'tags',
  'reminders',
  'spaceId',
] as const;

/** The fields that an event of the application's own calendar can be given. */
export type OwnEventFields = Changes<Pick<CalendarEvent, (typeof fieldNames)[number]>>;

/** These fields of an event of the own calendar. */
export function ownEventFields(event: CalendarEvent): OwnEventFields {
  return Object.fromEntries(fieldNames.map((name) => [name, event[name]]));
}

/** What keeps an event of the own calendar from lasting so long. Each of its days is stored. */
export function tooLongText(first: DayKey, last: DayKey): string | undefined {
  return daysBetween(first, last) < 366
    ? undefined
    : 'In Orvane’s own calendar, an event lasts a year at most.';
}

/** The title of an event of the own calendar, which is never blank. */
export function ownEventTitle(title: string | undefined): string {
  return title?.trim() || newEventTitle;
}

/** An event of the application's own calendar, made of its fields. */
export function makeOwnEvent(
  id: string,
  date: DayKey,
  fields: OwnEventFields,
  syncedAt: IsoTime,
): CalendarEvent {
  const { start = null, location = null, description = null } = fields;
  const { end = null, lateEnd } = storedEnd(fields);
  const { boardId, pillarId, pillarIds, tags, reminders, spaceId } = fields;
  return {
    id,
    sourceId: localCalendarId,
    title: ownEventTitle(fields.title),
    date,
    start,
    end,
    ...(lateEnd && { lateEnd }),
    allDay: !start,
    free: false,
    seriesId: null,
    eventType: 'default',
    location,
    description,
    ...(boardId && { boardId }),
    // Null is a choice, too: the event then has no pillar, instead of the one of its calendar.
    ...(pillarId !== undefined && { pillarId }),
    ...(pillarIds && { pillarIds: [...pillarIds] }),
    ...(tags?.length && { tags: [...tags] }),
    ...(reminders && { reminders: [...reminders] }),
    ...(spaceId && { spaceId }),
    syncedAt,
  };
}

/** The copy of a repeating event of the own calendar on a day. */
export function makeSeriesCopy(
  series: LocalSeries,
  id: string,
  date: DayKey,
  syncedAt: IsoTime,
): CalendarEvent {
  return { ...makeOwnEvent(id, date, series, syncedAt), seriesId: series.id };
}
