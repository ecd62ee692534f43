import type { DayKey } from '#foundation/basic-types.ts';
import { calendarEventId } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { assignEventChanges } from '#plan/calendar/event-hours.ts';
import { keepLastById, sameEventList } from '#plan/calendar/event-lists.ts';
import type { EventTime } from '#plan/calendar/moved-event-times.ts';
import { eventActivity, pillarOfEvent } from '#plan/changes/activity.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import type { PlanStore } from '#store/plan-store.ts';

const calendarKey = ({ sourceId, id }: CalendarEvent): string => `${sourceId}|${id}`;

/** The events that the plan holds of all calendars. */
export const storedEventOperations = {
  /** Replaces the events of some calendars between two days with what was fetched. Everything else stays as it is. */
  replaceEventWindow(
    this: PlanStore,
    from: DayKey,
    to: DayKey,
    events: readonly CalendarEvent[],
    sourceIds: readonly string[],
  ): void {
    // An event whose deletion can still be taken back is not deleted in its calendar yet.
    const fetched = events.filter((event) => !this.pendingEventDrops.some((drops) => drops(event)));
    const fetchedIds = new Set(fetched.map((event) => event.id));
    const read = new Set(sourceIds);
    const on = new Set(this.data.calendar.sources.filter(({ enabled }) => enabled).map(({ id }) => id));
    const kept = this.data.events.filter((event) => {
      const { id, sourceId, date } = event;
      // No other place than the plan has these events. They stay even while the record of their calendar is missing.
      if (isLocalCalendarId(sourceId)) return true;
      return on.has(sourceId) && !fetchedIds.has(id) && (!read.has(sourceId) || date < from || date > to);
    });
    const replaced = keepLastById([...kept, ...fetched]);
    if (sameEventList(replaced, this.data.events)) return;
    const changed = repeatingOtherwise(this.data.events, replaced);
    this.data.events = [...replaced];
    for (const id of changed) this.succeedSeries({ from: id, to: id });
    this.followLinkedEvents();
  },

  /** Removes the events that pass a test and returns them. */
  takeEvents(this: PlanStore, test: (event: CalendarEvent) => boolean): CalendarEvent[] {
    const taken = this.data.events.filter(test);
    if (!taken.length) return taken;
    const gone = new Set(taken);
    this.data.events = this.data.events.filter((event) => !gone.has(event));
    for (const { id, sourceId } of taken) if (isLocalCalendarId(sourceId)) this.bury(id);
    return taken;
  },

  /** Puts back those of the events that are no longer in the plan. */
  restoreEvents(this: PlanStore, events: readonly CalendarEvent[]): void {
    const present = new Set(this.data.events.map(calendarKey));
    const missing = events.filter((event) => !present.has(calendarKey(event))).map((event) => ({ ...event }));
    if (!missing.length) return;
    const syncedAt = new Date().toISOString();
    for (const event of missing) {
      if (!isLocalCalendarId(event.sourceId)) continue;
      delete this.data.tombs?.[event.id];
      event.syncedAt = syncedAt;
    }
    this.data.events.push(...missing);
  },

  /** Shows an event at a new time before its calendar has accepted that; its tasks follow. */
  showEventAt(this: PlanStore, id: string, { date, start, end }: EventTime): void {
    const event = this.edit('events', id);
    if (event) changeEvent(this, event, { date, start, end });
  },

  /** Shows a change of an event at once, before its calendar has it; its tasks follow. */
  patchEvent(this: PlanStore, id: string, changes: Changes<CalendarEvent>): void {
    const event = this.edit('events', id);
    if (!event) return;
    const { title, sourceId, date: from } = event;
    const to = changes.date ?? from;
    if (to !== from) {
      const pillarId = pillarOfEvent(this.data, event);
      eventActivity(this.data, 'moved', { id, title: changes.title ?? title, sourceId, pillarId, from, to });
    }
    changeEvent(this, event, changes);
  },
};

/** The ids of events that have become a series in their calendar, and of series that are single events now. */
function repeatingOtherwise(before: readonly CalendarEvent[], now: readonly CalendarEvent[]): string[] {
  // Such events have other ids now. Most are as they were, at the same place.
  const unlike = (events: readonly CalendarEvent[], others: readonly CalendarEvent[]) =>
    events.filter(({ id }, at) => id !== others[at]?.id);
  const [gone, come] = [unlike(before, now), unlike(now, before)];
  const series = (events: CalendarEvent[]) => new Set(events.map(({ seriesId }) => seriesId ?? ''));
  const single = (events: CalendarEvent[]) =>
    new Set(events.flatMap((event) => (event.seriesId ? [] : calendarEventId(event))));
  const both = (one: ReadonlySet<string>, other: ReadonlySet<string>) =>
    [...one].filter((id) => other.has(id));
  return [...both(series(come), single(gone)), ...both(single(come), series(gone))];
}

function changeEvent(store: PlanStore, event: CalendarEvent, changes: Changes<CalendarEvent>): void {
  assignEventChanges(event, changes);
  if (isLocalCalendarId(event.sourceId)) event.syncedAt = new Date().toISOString();
  store.followLinkedEvents();
}
