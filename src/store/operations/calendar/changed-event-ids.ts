import type { DayKey, Weekday } from '#foundation/basic-types.ts';
import { addDays, daysBetween, weekdayOf } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import { calendarEventId, eventById } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { changedEvent, endOf } from '#plan/calendar/event-hours.ts';
import { localDateTimeOf } from '#plan/calendar/google-event-fields.ts';
import { makeSeriesCopy, ownEventFields } from '#plan/calendar/own-events.ts';
import { dayInNewRule, nearestOfRule } from '#plan/calendar/series-moves.ts';
import { sameJson } from '#plan/changes/change-lists.ts';
import { threadsOfEvent } from '#plan/changes/comments.ts';
import type { CalendarEvent, LocalSeries } from '#plan/document/calendar-types.ts';
import { parseSeriesCopyId, seriesCopyId } from '#plan/document/ids.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { replaceFields } from '#plan/document/record-fields.ts';
import { eventsWithBegunComment, passOnBegunComment } from '#store/comment-drafts.ts';
import type { PlanStore } from '#store/plan-store.ts';

/**
 * Events of the series `from` that now belong to the series `to`, or that moved to other days if both are the same
 * series. Without `since` these are all events, otherwise those from that day on. `days` tells how far they moved.
 */
export interface MovedSeries {
  from: string;
  to: string;
  since?: DayKey;
  days: number;
  /** The only weekday whose events moved, when the others stayed. */
  only?: Weekday | undefined;
  /**
   * The weekday that they should have moved to. It is set when the series already had events on that weekday and
   * therefore kept its days.
   */
  taken?: Weekday | undefined;
  /** Whether a new rule was chosen for the series. Its events then only continue on days that both rules have. */
  hasNewRule?: boolean;
  /** The event that got new times together with the others. It keeps what else was changed in it individually. */
  timedWith?: string | undefined;
}

/**
 * The day that an event's id stands for, if the event is one of the series `from` or a day of the event `from`. None
 * for any other id.
 */
function dayAmong(id: string, from: string): DayKey | undefined {
  const [eventId = '', dayOfSeveral] = id.split('::');
  if (eventId === from) return dayOfSeveral;
  const copy = parseSeriesCopyId(eventId);
  if (copy?.seriesId === from) return dayOfSeveral ?? copy.day;
  // Google's id for an event of a series contains the time for which the event was planned.
  const [, seriesId, date, time] = /^(.+)_(\d{8}T)(\d{6}Z)$/s.exec(eventId) ?? [];
  if (seriesId !== from || !date || !time) return undefined;
  const moment = `${date}${time}`.replace(/(....)(..)(..)T(..)(..)(..)Z/, '$1-$2-$3T$4:$5:$6Z');
  return localDateTimeOf(moment).date;
}

/**
 * The day on which the event of a given day continues. In a series of the own calendar, this is always a day of its
 * rule.
 */
function nextDayOf(day: DayKey, { days, only }: MovedSeries, series?: LocalSeries): DayKey {
  const next = only === undefined || weekdayOf(day) === only ? addDays(day, days) : day;
  return series ? nearestOfRule(series.recurrence, series.date, next) : next;
}

/** The day on which an exception to the old series is one to the new series, if there is such a day. */
function nextExceptionOf(day: DayKey, moved: MovedSeries, series: LocalSeries): DayKey | undefined {
  return moved.hasNewRule
    ? dayInNewRule(series.recurrence, series.date, day, moved.days)
    : nextDayOf(day, moved, series);
}

/** What the link to an event in a text has in its markup, up to the event's id. */
const textLink = 'data-k="event" data-id="';

/** The ids of all events that the text of a note links to. */
function eventsInNotes({ notes }: PlanDocument): string[] {
  return notes.flatMap(({ html = '' }) =>
    html
      .split(textLink)
      .slice(1)
      .map((rest) => rest.slice(0, rest.indexOf('"'))),
  );
}

function renamed(ids: readonly string[] | undefined, from: string, to: string): string[] | undefined {
  return ids?.includes(from) ? [...new Set(ids.map((id) => (id === from ? to : id)))] : undefined;
}

function renamedKey<Value>(
  marks: Readonly<Record<string, Value>> | undefined,
  from: string,
  to: string,
): Record<string, Value> | undefined {
  if (!marks || !(from in marks)) return undefined;
  return Object.fromEntries(Object.entries(marks).map(([id, mark]) => [id === from ? to : id, mark]));
}

/** Which events stand for others. */
export const changedEventIdReads = {
  /**
   * The events of a series of the plan's own calendar that were changed individually, as they are now. Events that were
   * put back to what the series says are left out.
   */
  changedCopies(this: PlanStore, seriesId: string | null | undefined): CalendarEvent[] {
    const series = recordById(this.data.localSeries, seriesId);
    return copiesOnTheirOwn(this, seriesId).flatMap((event) => {
      const planned = parseSeriesCopyId(event.id)?.day;
      const usual = series && planned && makeSeriesCopy(series, event.id, planned, '');
      const isUsual =
        usual && event.date === planned && sameJson(ownEventFields(event), ownEventFields(usual));
      return isUsual ? [] : { ...event };
    });
  },
};

/** Keeps tasks, pins and other marks with their event when its calendar gives the event another id. */
export const changedEventIdOperations = {
  /** Ties everything that was tied to an event to the event that replaced it. */
  succeedEvent(this: PlanStore, from: string, to: string): void {
    if (from === to) return;
    for (const task of this.data.tasks) if (task.eventId === from) this.edit(task).eventId = to;
    // The notes don't count as changed, because nobody has written in them.
    const linkTo = (id: string) => `${textLink}${id}"`;
    for (const note of this.data.notes) {
      const { html } = note;
      if (html?.includes(linkTo(from))) this.edit(note).html = html.replaceAll(linkTo(from), linkTo(to));
    }
    const { settings } = this.data;
    const { pinnedEvents, hiddenEvents, eventsDone, eventTypes } = settings;
    const changes = {
      pinnedEvents: renamed(pinnedEvents, from, to),
      hiddenEvents: renamed(hiddenEvents, from, to),
      eventsDone: renamedKey(eventsDone, from, to),
      // The type of an event is stored for its whole series.
      eventTypes: dayAmong(to, from) === undefined && renamedKey(eventTypes, from, to),
    };
    for (const [name, value] of Object.entries(changes))
      if (value) Object.assign(settings, { [name]: value });

    const isSame = calendarEventId({ id: from }) === calendarEventId({ id: to });
    for (const left of isSame ? [] : threadsOfEvent(this.data, from)) {
      const { comments = [], history = [] } = left;
      if (!comments.length && !history.length) continue;
      const next = this.edit(this.threadOf('event', to, true));
      Object.assign(next ?? {}, {
        comments: [...comments, ...(next?.comments ?? [])],
        history: [...history, ...(next?.history ?? [])],
      });
      Object.assign(this.edit(left), { comments: [], history: [] });
    }
    passOnBegunComment(from, to);
  },

  /**
   * Ties everything that was tied to events of a series to the events that replaced them. `changed` holds the events
   * that had been changed individually before: these stay where they were put.
   */
  succeedSeries(this: PlanStore, moved: MovedSeries, changed?: readonly CalendarEvent[]): void {
    const { from, to, since, days } = moved;
    const { settings } = this.data;
    const { pinnedEvents = [], hiddenEvents = [], eventsDone = {}, eventTypes } = settings;
    if (from !== to) {
      const type = eventTypes?.[from];
      if (type) settings.eventTypes = { ...eventTypes, [to]: type };
      if (hiddenEvents.includes(`series:${from}`)) settings.hiddenEvents = [...hiddenEvents, `series:${to}`];
    }
    if (from !== to || days) skipSameDays(this, moved);
    const isAsBefore = moved.taken !== undefined && from === to;
    if (changed && !isAsBefore) keepChanged(this, moved, changed);
    const now = eventsOf(this, to).sort((one, other) => compareKeys(one.date, other.date));
    const tied = new Set([
      ...this.data.tasks.map(({ eventId }) => eventId ?? ''),
      ...eventsInNotes(this.data),
      ...(this.data.threads ?? []).map(({ id }) => id),
      ...pinnedEvents,
      ...hiddenEvents,
      ...Object.keys(eventsDone),
      ...eventsWithBegunComment(),
    ]);
    for (const id of tied) {
      // What is tied to an event as a whole stays tied to it, whichever days the event is on.
      if (id.includes('::') ? recordById(this.data.events, id) : eventById(this.data, id)) continue;
      const planned = dayAmong(id, from);
      if (planned && since && planned < since) continue;
      const day = planned && nextDayOf(planned, moved);
      const sameDay =
        day && (eventById(this.data, seriesCopyId(to, day)) || now.find(({ date }) => date === day));
      // An event that repeats now goes on with the first one of its series, and one that has moved to another calendar
      // goes on there.
      const isFirst = calendarEventId({ id }) === from && (now[0]?.seriesId === to || from !== to);
      const next = sameDay || (isFirst && now[0]) || (day && copyNear(this, to, day));
      if (next) this.succeedEvent(id, next.id);
    }
    this.followLinkedEvents();
  },
};

/** The events with the id that an event or a series has in its calendar. */
function eventsOf({ data: { events } }: PlanStore, id: string): CalendarEvent[] {
  return events.filter((event) => event.seriesId === id || calendarEventId(event) === id);
}

/** The event of a series in the plan's own calendar that is nearest to a day, and at most a week away. */
function copyNear({ data: { events } }: PlanStore, seriesId: string, day: DayKey): CalendarEvent | undefined {
  const distance = ({ date }: CalendarEvent) => Math.abs(daysBetween(day, date));
  // Other calendars don't count: the plan holds only some weeks of them, so the nearest event may be far from the one
  // meant.
  const near = events.filter(
    (event) => event.seriesId === seriesId && isLocalCalendarId(event.sourceId) && distance(event) <= 7,
  );
  return near.sort((a, b) => distance(a) - distance(b))[0];
}

/** The events of a series of the plan's own calendar that were changed individually at some time. */
function copiesOnTheirOwn(
  { data: { events } }: PlanStore,
  seriesId: string | null | undefined,
): CalendarEvent[] {
  return events.filter(
    (event) => event.seriesOwn && event.seriesId === seriesId && isLocalCalendarId(event.sourceId),
  );
}

/** Puts the individually changed events back into a series, and makes all its other events follow the series. */
function keepChanged(store: PlanStore, moved: MovedSeries, changed: readonly CalendarEvent[]): void {
  const series = recordById(store.data.localSeries, moved.to);
  if (!series) return;
  const syncedAt = new Date().toISOString();
  // The events are found by the days for which they were planned, on which there may be other events now.
  for (const { id } of copiesOnTheirOwn(store, series.id)) {
    const [copy, day] = [store.edit('events', id), parseSeriesCopyId(id)?.day];
    if (copy && day) replaceFields(copy, makeSeriesCopy(series, id, day, syncedAt));
  }
  for (const event of changed) {
    const planned = parseSeriesCopyId(event.id)?.day;
    if (!planned || (moved.since && planned < moved.since)) continue;
    const day = nextExceptionOf(planned, moved, series);
    if (!day) continue;
    const id = seriesCopyId(series.id, day);
    store.keepLocalCopy(id);
    const copy = store.edit('events', id);
    if (!copy) continue;
    const { date, allDay, start } = copy;
    const isTimedWith = event.id === moved.timedWith;
    const own = isTimedWith ? changedEvent(event, { date, allDay, start, end: endOf(copy) }) : event;
    // An event that matches what the series says now is no exception any more.
    if (sameJson(ownEventFields(own), ownEventFields(copy))) continue;
    replaceFields(copy, { ...own, id, seriesId: series.id, syncedAt });
  }
}

/**
 * Removes from a series the days that the person had deleted from the series before it, or from this one before it
 * moved.
 */
function skipSameDays(store: PlanStore, moved: MovedSeries): void {
  const { from, to, since } = moved;
  const next = store.edit('localSeries', to);
  const skipped = recordById(store.data.localSeries, from)?.skip?.filter((day) => !since || day >= since);
  if (!next || !skipped?.length) return;
  const others = from === to ? [] : (next.skip ?? []);
  next.skip = [
    ...new Set([...others, ...skipped.flatMap((day) => nextExceptionOf(day, moved, next) ?? [])]),
  ].sort();
  next.updatedAt = new Date().toISOString();
  store.fillSeries(next);
}
