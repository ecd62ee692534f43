import type { DayKey, Weekday } from '#foundation/basic-types.ts';
import { addDays, daysBetween } from '#foundation/dates.ts';
import { parseSeriesCopyId } from '#plan/document/ids.ts';
import { localDateTimeOf } from './google-event-fields.ts';

/** The events of the series `from` belong to the series `to` now, or are on other days if both are the same series. */
export interface MovedSeries {
  from: string;
  to: string;
  /**
   * On which day the event continues that was planned for a day. Undefined for an event that stays as it was. Without
   * this function, all continue on their days.
   */
  dayAfter?: (day: DayKey) => DayKey | undefined;
  /**
   * The weekday to which the events were to move. It is set when the series already has events on that weekday, and
   * therefore stays on its days.
   */
  taken?: Weekday | undefined;
}

/** Describes the move of a single event, which may have got another id. Each of its days moves as far. */
export function movedEvent(from: string, to: string, [before, now]: readonly [DayKey, DayKey]): MovedSeries {
  return { from, to, dayAfter: (day) => addDays(day, daysBetween(before, now)) };
}

/**
 * The day that an event's id stands for, if the event is one of a series or a day of an event. None for any other id.
 */
export function dayOfEventId(id: string, wholeId: string): DayKey | undefined {
  const [eventId = '', dayOfSeveral] = id.split('::');
  if (eventId === wholeId) return dayOfSeveral;
  // If Google has split a series, the events of its later part keep ids that begin with that of the first one.
  const isOfWhole = (seriesId: string) => seriesId === wholeId || wholeId.startsWith(`${seriesId}_R`);
  const copy = parseSeriesCopyId(eventId);
  if (copy && isOfWhole(copy.seriesId)) return dayOfSeveral ?? copy.day;
  // Google's id for an event of a series contains the time for which the event was planned.
  const [, seriesId, date, time] = /^(.+)_(\d{8}T)(\d{6}Z)$/s.exec(eventId) ?? [];
  if (!seriesId || !isOfWhole(seriesId)) return undefined;
  const moment = `${date}${time}`.replace(/(....)(..)(..)T(..)(..)(..)Z/, '$1-$2-$3T$4:$5:$6Z');
  return localDateTimeOf(moment).date;
}
