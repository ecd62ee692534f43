import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { addDays, currentTimeZone } from '#foundation/dates.ts';
import type { GoogleEvent } from './google-event.ts';
import {
  boardPropKey,
  encodePillarProp,
  joinIds,
  pillarPropKey,
  pillarsPropKey,
  tagsPropKey,
} from './google-event-fields.ts';
import { googleTimesOf } from './own-event-form.ts';

/** The fields of an event that is created or changed. Only those that are present are written. */
export interface EventFields {
  /** The id for a new event at Google, so that another attempt does not create a second one. */
  newId?: string | undefined;
  title?: string;
  date?: DayKey;
  /** Only for an event that lasts all day on several days. */
  lastDay?: DayKey | undefined;
  /** Null or absent for an event that lasts all day. */
  start?: ClockTime | null;
  end?: ClockTime | null;
  timeZone?: string;
  description?: string | null;
  location?: string | null;
  /** Minutes before the event. */
  reminders?: number[];
  boardId?: string | null;
  /** Null for no pillar; present but undefined for the pillar of its calendar. */
  pillarId?: string | null | undefined;
  pillarIds?: string[];
  tags?: string[];
}

/** The event that is sent to Google for some fields. */
export function googleEventBody(fields: EventFields): GoogleEvent {
  const { newId, title, description, location, reminders, date, start, end } = fields;
  const { lastDay, boardId, pillarIds, tags } = fields;
  const links = {
    ...(boardId !== undefined && { [boardPropKey]: boardId ?? '' }),
    ...('pillarId' in fields && { [pillarPropKey]: encodePillarProp(fields.pillarId) }),
    ...(pillarIds !== undefined && { [pillarsPropKey]: joinIds(pillarIds) }),
    ...(tags !== undefined && { [tagsPropKey]: joinIds(tags) }),
  };
  const times = start && end ? { start, end } : {};
  return {
    ...(newId && { id: newId }),
    ...(title !== undefined && { summary: title }),
    ...(description !== undefined && { description: description ?? '' }),
    ...(location !== undefined && { location: location ?? '' }),
    ...(reminders && {
      reminders: {
        useDefault: false,
        overrides: reminders.map((minutes) => ({ method: 'popup', minutes })),
      },
    }),
    ...(date && googleTimesOf(date, times, fields.timeZone ?? currentTimeZone())),
    ...(lastDay && !start && { end: { date: addDays(lastDay, 1) } }),
    ...(Object.keys(links).length > 0 && { extendedProperties: { private: links } }),
  };
}
