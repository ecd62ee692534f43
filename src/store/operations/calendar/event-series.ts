import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, daysBetween, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { eventById } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { earlierDay } from '#plan/calendar/event-form.ts';
import { assignEventChanges, endOf, storedEnd } from '#plan/calendar/event-hours.ts';
import {
  makeSeriesCopy,
  type OwnEventFields,
  ownEventFields,
  ownEventTitle,
} from '#plan/calendar/own-events.ts';
import { expandRecurrence, hasRRule, longestPause, seriesHorizonDays } from '#plan/calendar/series-days.ts';
import { isOnRule } from '#plan/calendar/series-moves.ts';
import type { CalendarEvent, LocalSeries } from '#plan/document/calendar-types.ts';
import { parseSeriesCopyId, seriesCopyId } from '#plan/document/ids.ts';
import { replaceFields, withoutAbsent } from '#plan/document/record-fields.ts';
import { pruneTombs } from '#plan/document/tombs.ts';
import { currentSpaceId } from '#plan/lists/current-space.ts';
import type { PlanStore } from '#store/plan-store.ts';

const filledDaysBack = 30;

/**
 * The fields that a repeating event can be given. With `skip`, which are its cancelled days, all its other events
 * follow it again, even if they were changed individually.
 */
export type SeriesFields = OwnEventFields & { recurrence?: string[]; skip?: DayKey[] };

/** The series of events. */
export const eventSeriesReads = {
  /** The repeating event that a copy belongs to, by the copy's id. */
  seriesOf(this: PlanStore, copyId: string): LocalSeries | undefined {
    return recordById(this.data.localSeries, parseSeriesCopyId(copyId)?.seriesId);
  },

  /** The copies of a repeating event that were changed individually. */
  changedCopies(this: PlanStore, seriesId: string): CalendarEvent[] {
    return copiesOf(this, seriesId).filter(({ seriesOwn }) => seriesOwn);
  },
};

/**
 * Repeating events of the application's own calendar. The events of the plan hold a copy for each of their days near
 * today.
 */
export const eventSeriesOperations = {
  addLocalSeries(
    this: PlanStore,
    fields: SeriesFields & { date: DayKey; recurrence: string[] },
    id: string = this.id('lser'),
  ): LocalSeries {
    this.ensureLocalCalendar();
    const now = new Date().toISOString();
    const series: LocalSeries = {
      ...withoutAbsent({ ...fields, ...storedEnd(fields), spaceId: fields.spaceId ?? currentSpaceId() }),
      id,
      title: ownEventTitle(fields.title),
      createdAt: now,
      updatedAt: now,
    };
    this.data.localSeries.push(series);
    this.fillSeries(series);
    return series;
  },

  /**
   * Changes a repeating event and its copies, except the copies that were changed individually. If the event no longer
   * repeats, it becomes a single event on its first day, which is then returned.
   */
  updateLocalSeries(
    this: PlanStore,
    id: string,
    changes: SeriesFields,
  ): LocalSeries | CalendarEvent | undefined {
    const series = this.edit('localSeries', id);
    if (!series) return undefined;
    assignEventChanges(series, changes);
    if (!series.boardId) delete series.boardId;
    const now = new Date().toISOString();
    series.updatedAt = now;
    for (const copy of changes.skip ? this.changedCopies(id) : []) {
      const day = parseSeriesCopyId(copy.id)?.day ?? copy.date;
      replaceFields(this.edit(copy), makeSeriesCopy(series, copy.id, day, now));
    }
    if (!hasRRule(series.recurrence)) return endRepeating(this, series, changes);
    this.fillSeries(series);
    this.followLinkedEvents();
    return series;
  },

  /** Deletes a repeating event with all its copies. */
  deleteLocalSeries(this: PlanStore, id: string): void {
    this.dropSeries(id);
    this.bury(id);
  },

  /** Removes a repeating event and its copies, except the one with the id `keptId`. */
  dropSeries(this: PlanStore, id: string, keptId?: string): void {
    this.data.localSeries = this.data.localSeries.filter((series) => series.id !== id);
    removeCopies(
      this,
      copiesOf(this, id).filter((copy) => copy.id !== keptId),
    );
  },

  /** Deletes one copy of a repeating event, so that it is not filled in again, or deletes a single event. */
  skipLocalCopy(this: PlanStore, id: string): void {
    const series = this.edit(this.seriesOf(id));
    const day = parseSeriesCopyId(id)?.day;
    if (series && day) {
      series.skip = [...new Set([...(series.skip ?? []), day])].sort();
      series.updatedAt = new Date().toISOString();
    }
    this.deleteLocalEvent(id);
  },

  /** Makes an event of the own calendar repeat. What is tied to the event goes to the first copy. */
  makeLocalSeries(
    this: PlanStore,
    eventId: string,
    recurrence: string[],
    changes: OwnEventFields = {},
  ): LocalSeries | undefined {
    const event = recordById(this.data.events, eventId);
    if (!event || !isLocalCalendarId(event.sourceId)) return undefined;
    const fields = { ...ownEventFields(event), ...changes, date: changes.date ?? event.date, recurrence };
    this.data.events = this.data.events.filter((other) => other !== event);
    // The series takes over the event's id, so it must be newer than the tomb.
    this.bury(eventId, new Date(Date.now() - 1).toISOString());

    const [firstDay = fields.date] = expandRecurrence(recurrence, fields.date, addDays(fields.date, 366));
    const firstId = seriesCopyId(eventId, firstDay);
    this.succeedEvent(eventId, firstId);
    const series = this.addLocalSeries(fields, eventId);
    this.followLinkedEvents();
    return series;
  },

  /**
   * Stores a copy that so far is only computed from its series. Call this before opening the undo step that changes the
   * copy: undoing then brings back the unchanged copy.
   */
  keepLocalCopy(this: PlanStore, id: string): void {
    if (recordById(this.data.events, id)) return;
    const copy = eventById(this.data, id) ?? copyLongAgo(this, id);
    if (copy?.id !== id) return;
    this.data.events.push({ ...copy });
    delete this.data.tombs?.[id];
  },

  /** Changes one copy of a repeating event, which from then on keeps its own fields. */
  updateLocalCopy(this: PlanStore, id: string, changes: OwnEventFields): CalendarEvent | undefined {
    this.keepLocalCopy(id);
    const copy = this.edit('events', id);
    if (copy?.seriesId && isLocalCalendarId(copy.sourceId)) copy.seriesOwn = true;
    return this.updateLocalEvent(id, changes);
  },

  /** Gives one copy of a repeating event what it had of its own before the series changed. */
  restoreLocalCopy(this: PlanStore, id: string, own: OwnEventFields): void {
    this.keepLocalCopy(id);
    const copy = this.edit('events', id);
    if (!copy) return;
    assignEventChanges(copy, own);
    const { start, location, description } = copy;
    const texts = { location: location || null, description: description || null };
    Object.assign(copy, { ...texts, allDay: !start, seriesOwn: true });
  },

  /**
   * Gives a repeating event its copies near a day, and removes copies that its rule no longer has. The next copy always
   * exists, however far off, and so does the first one of a series that was just made, so that nobody looks for them in
   * vain.
   */
  fillSeries(this: PlanStore, series: LocalSeries, day: DayKey = todayKey(), refresh = true): void {
    const last = addDays(day, seriesHorizonDays);
    const copies = new Map(copiesOf(this, series.id).map((copy) => [copy.id, copy]));
    // A device whose clock is behind must not remove copies that another device has filled ahead.
    const until = [last, ...daysOfCopies(copies.keys())].sort().at(-1) ?? last;
    const skipped = new Set(series.skip);
    const daysUntil = (end: DayKey) => expandRecurrence(series.recurrence, series.date, end);
    const isAhead = (each: DayKey) => each >= day && !skipped.has(each);
    const near = daysUntil(until);
    const farthest = addDays(series.date > day ? series.date : day, longestPause);
    const next = near.find(isAhead) ?? daysUntil(farthest).find(isAhead);
    const days = [...new Set([...near, ...(next ? [next] : [])])].filter((each) => !skipped.has(each));
    const dayById = new Map(days.map((each) => [seriesCopyId(series.id, each), each]));

    const stale = [...copies.values()].filter((copy) => !dayById.has(copy.id));
    const changedAt = series.updatedAt ?? series.createdAt;
    // Another device has changed this event by itself, and didn't know yet that the series had left its day.
    const standsAlone = ({ seriesOwn, syncedAt }: CalendarEvent) =>
      !refresh && seriesOwn && syncedAt && syncedAt > changedAt;
    removeCopies(
      this,
      stale.filter((copy) => !standsAlone(copy)),
    );
    for (const copy of stale.filter(standsAlone)) Object.assign(this.edit(copy), { seriesId: null });
    const first = firstToFill(series, day, daysOfCopies(stale.map(({ id }) => id)));
    const isDue = (date: DayKey) =>
      (date >= first && date <= last) || date === next || (refresh && date === near[0]);
    const now = new Date().toISOString();
    const missing: CalendarEvent[] = [];
    for (const [id, date] of dayById) {
      const copy = copies.get(id);
      if (copy) {
        // Older builds fill in the nights of a series without their mornings.
        const isCut = copy.end === series.end && endOf(copy) !== endOf(series);
        if (copy.seriesOwn || !(refresh || isCut)) continue;
        replaceFields(this.edit(copy), makeSeriesCopy(series, id, date, now));
        continue;
      }
      // A copy deleted since the series last changed stays deleted.
      const deletedAt = this.data.tombs?.[id];
      if (!isDue(date) || (deletedAt && deletedAt >= changedAt)) continue;
      // A day that was restored while the series was elsewhere stands alone.
      if (recordById(this.data.events, id)) continue;
      delete this.data.tombs?.[id];
      missing.push(makeSeriesCopy(series, id, date, now));
    }
    this.data.events.push(...missing);
  },

  /** Creates the copies of all repeating events that are due now that a new day has begun. */
  fillLocalSeries(this: PlanStore, day: DayKey = todayKey()): void {
    for (const series of this.data.localSeries) this.fillSeries(series, day, false);
  },
};

/** The copy of a repeating event on a day so long ago that no copies are stored for it any more. */
function copyLongAgo(store: PlanStore, id: string): CalendarEvent | undefined {
  const [series, day] = [store.seriesOf(id), parseSeriesCopyId(id)?.day];
  if (!series || !day || day >= addDays(todayKey(), -filledDaysBack) || series.skip?.includes(day))
    return undefined;
  if (!isOnRule(series.recurrence, series.date, day)) return undefined;
  return makeSeriesCopy(series, id, day, new Date().toISOString());
}

/** Reduces a repeating event to the single one on its first day, with the given changes. */
function endRepeating(
  store: PlanStore,
  series: LocalSeries,
  { recurrence: _, ...changes }: SeriesFields,
): CalendarEvent | undefined {
  const firstId = seriesCopyId(series.id, series.date);
  const first = store.edit('events', firstId);
  store.dropSeries(series.id, firstId);
  if (!first) return store.addLocalEvent(series);
  first.seriesId = null;
  delete first.seriesOwn;
  return store.updateLocalEvent(firstId, changes);
}

function daysOfCopies(ids: Iterable<string>): DayKey[] {
  return [...ids].map((id) => parseSeriesCopyId(id)?.day ?? '').sort();
}

/**
 * The first day on which a repeating event gets copies. A series that was moved to other days keeps its past there, as
 * far back as it had copies. The second old copy tells how far back that was, because the first one is kept forever and
 * may stand alone.
 */
function firstToFill({ date }: LocalSeries, day: DayKey, [oldFirst, oldSecond]: readonly DayKey[]): DayKey {
  const usual = addDays(day, -filledDaysBack);
  if (!oldFirst || !oldSecond) return usual;
  const moved = addDays(oldSecond, Math.min(0, daysBetween(oldFirst, date)));
  return earlierDay(moved, usual);
}

function copiesOf(store: PlanStore, seriesId: string): CalendarEvent[] {
  return store.data.events.filter(
    (event) => event.seriesId === seriesId && isLocalCalendarId(event.sourceId),
  );
}

function removeCopies(store: PlanStore, copies: readonly CalendarEvent[]): void {
  if (!copies.length) return;
  const gone = new Set(copies);
  store.data.events = store.data.events.filter((event) => !gone.has(event));
  for (const { id } of copies) store.bury(id, undefined, false);
  pruneTombs(store.data);
}
