import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, daysBetween, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { calendarEventId, daysOfOwnEvent } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { assignEventChanges, endClock } from '#plan/calendar/event-hours.ts';
import { makeOwnEvent, type OwnEventFields } from '#plan/calendar/own-events.ts';
import { addHistoryEntries, fieldChanges } from '#plan/changes/history.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { currentSpaceId } from '#plan/lists/current-space.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** Changes to single events in the application's own calendar, and to single copies of its repeating events. */
export const ownEventOperations = {
  addLocalEvent(this: PlanStore, fields: OwnEventFields): CalendarEvent {
    this.ensureLocalCalendar();
    const spaceId = fields.spaceId ?? currentSpaceId();
    const now = new Date().toISOString();
    const event = makeOwnEvent(this.id('lev'), fields.date ?? todayKey(), { ...fields, spaceId }, now);
    this.data.events.push(event);
    return event;
  },

  /** Changes an event of the own calendar, notes that in the event's history and takes its tasks along. */
  updateLocalEvent(this: PlanStore, id: string, changes: OwnEventFields): CalendarEvent | undefined {
    const event = this.edit('events', id);
    if (!event || !isLocalCalendarId(event.sourceId)) return undefined;
    const before = { ...event };
    assignEventChanges(event, changes);
    if (!event.boardId) delete event.boardId;
    if ('start' in changes) event.allDay = !event.start;
    const now = new Date().toISOString();
    event.syncedAt = now;

    const told = (event: CalendarEvent) => ({ ...event, end: endClock(event) });
    const edits = fieldChanges('event', told(before), told(event), this.data);
    const thread = edits.length ? this.edit(this.threadOf('event', id, true)) : undefined;
    if (thread) {
      thread.history = addHistoryEntries(thread.history, edits, this.actor, now);
      thread.updatedAt = now;
    }
    this.followLinkedEvents();
    return event;
  },

  /**
   * Makes an event of the own calendar last from its day to another one. As for other calendars, the plan then holds
   * one record for each day. What is tied to the event goes to its first day, which is also the only one with
   * reminders.
   */
  spreadLocalEvent(this: PlanStore, id: string, lastDay: DayKey): CalendarEvent | undefined {
    const event = recordById(this.data.events, id);
    if (!event || !isLocalCalendarId(event.sourceId)) return undefined;
    const shared = calendarEventId(event);
    const before = daysOfOwnEvent(this.data.events, shared);
    const length = Math.max(0, daysBetween(event.date, lastDay));
    const idOn = (day: DayKey) => (length ? `${shared}::${day}` : shared);
    // An id can be used again after its day was given up, and must then be newer than its tomb.
    const first = { ...event, id: idOn(event.date), syncedAt: new Date().toISOString() };
    const rest = Array.from({ length }, (_, at) => {
      const { reminders: _reminders, ...fields } = first;
      const date = addDays(event.date, at + 1);
      return { ...fields, id: idOn(date), date };
    });
    const days = [first, ...rest];
    this.data.events = [...this.data.events.filter((other) => !before.includes(other)), ...days];
    for (const day of days) delete this.data.tombs?.[day.id];
    for (const gone of before) {
      if (recordById(this.data.events, gone.id)) continue;
      this.bury(gone.id);
      this.succeedEvent(gone.id, first.id);
    }
    this.followLinkedEvents();
    return first;
  },

  deleteLocalEvent(this: PlanStore, id: string): void {
    const isGone = (event: CalendarEvent) => event.id === id && isLocalCalendarId(event.sourceId);
    this.data.events = this.data.events.filter((event) => !isGone(event));
    this.bury(id);
  },
};
