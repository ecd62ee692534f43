import { recordById } from '#foundation/records.ts';
import {
  googleSources,
  icsSources,
  isLocalCalendarId,
  localCalendarId,
  ownCalendarSource,
  subscribedSource,
  withoutGoogle,
} from '#plan/calendar/calendar-sources.ts';
import { sameJson } from '#plan/changes/change-lists.ts';
import type { CalendarEvent, CalendarSource } from '#plan/document/calendar-types.ts';
import { assignChanges, type Changes } from '#plan/document/record-fields.ts';
import type { PlanStore } from '#store/plan-store.ts';

/** A subscribed calendar that was removed, with its events and its place among the calendars. */
export interface RemovedCalendar {
  source: CalendarSource;
  events: CalendarEvent[];
  at: number;
}

/** The calendars of the plan, and how fetching them went. */
export const calendarSourceOperations = {
  /** The application's own calendar, created if the plan has not stored it yet. */
  ensureLocalCalendar(this: PlanStore): CalendarSource {
    const { sources } = this.data.calendar;
    const stored = recordById(sources, localCalendarId);
    if (stored) return stored;
    const made = { ...ownCalendarSource };
    sources.push(made);
    return made;
  },

  /** Takes over the list of the person's Google calendars; what they chose for each one stays. */
  setCalendarSources(this: PlanStore, incoming: readonly CalendarSource[]): void {
    const known = googleSources(this.data);
    const google = incoming
      .filter((source) => !isLocalCalendarId(source.id))
      .map((source) => {
        const old = recordById(known, source.id) ?? recordById(this.data.calendar.disconnected, source.id);
        if (!old) return source;
        const { name, writable, defaultReminders } = source;
        const fresh = { name, writable, ...(defaultReminders && { defaultReminders }) };
        return { ...old, ...fresh } as CalendarSource;
      });
    const others = this.data.calendar.sources.filter((source) => !known.includes(source));
    const sources = [...google, ...others];
    if (sameJson(sources, this.data.calendar.sources)) return;
    this.data.calendar.sources = sources;
  },

  /**
   * Turns fetching a calendar on or off; turning it off removes its events. The application's own calendar is always
   * on.
   */
  setSourceSync(this: PlanStore, id: string, on: boolean): void {
    const isLocal = isLocalCalendarId(id);
    const source = isLocal ? this.ensureLocalCalendar() : recordById(this.data.calendar.sources, id);
    if (!source) return;
    source.enabled = on || isLocal;
    if (!source.enabled) this.data.events = this.data.events.filter((event) => event.sourceId !== id);
  },

  /** Changes what the person chose for a calendar. */
  updateSource(this: PlanStore, id: string, changes: Changes<CalendarSource>): void {
    const source = isLocalCalendarId(id)
      ? this.ensureLocalCalendar()
      : recordById(this.data.calendar.sources, id);
    if (!source) return;
    assignChanges(source, changes);
  },

  /** Subscribes to a calendar by its address. */
  addIcsSource(this: PlanStore, name: string, address: string): CalendarSource {
    this.checkpoint('Added a calendar');
    const source = subscribedSource(this.data, this.id('ics'), name, address);
    this.data.calendar.sources.push(source);
    return source;
  },

  /** Removes a subscribed calendar with its events; returns what `restoreIcsSource` needs. */
  removeIcsSource(this: PlanStore, id: string): RemovedCalendar | null {
    const source = recordById(icsSources(this.data), id);
    if (!source) return null;
    this.checkpoint('Removed a calendar');
    const at = this.data.calendar.sources.indexOf(source);
    const events = this.data.events.filter((event) => event.sourceId === id);
    this.data.calendar.sources.splice(at, 1);
    this.data.events = this.data.events.filter((event) => event.sourceId !== id);
    return { source, events, at };
  },

  /** Puts a subscribed calendar back, unless one with the same id exists again. */
  restoreIcsSource(this: PlanStore, { source, events, at }: RemovedCalendar): void {
    const { sources } = this.data.calendar;
    if (recordById(sources, source.id)) return;
    sources.splice(at, 0, source);
    this.data.events.push(...events);
  },

  /**
   * Notes how a fetch of the Google calendars ended. Screens are told only when the outcome differs from the last one.
   */
  markSynced(this: PlanStore, account: string | null, error: string | null = null): void {
    const {
      data: { calendar },
    } = this;
    const isNews = calendar.connectedAs !== account || calendar.lastError !== error;
    Object.assign(calendar, { connectedAs: account, lastError: error });
    if (!error) calendar.lastSyncedAt = new Date().toISOString();
    if (!isNews) this.commitQuiet();
  },

  /** Clears the error of the last fetch, when there is no access to try another one. */
  clearCalendarError(this: PlanStore): void {
    if (!this.data.calendar.lastError) return;
    this.data.calendar.lastError = null;
    this.commitQuiet();
  },

  /**
   * Disconnects the Google calendars. The application's own calendar and the subscribed ones keep their events. What
   * the person chose for each Google calendar is kept until they reconnect.
   */
  disconnectCalendar(this: PlanStore): void {
    Object.assign(this.data, withoutGoogle(this.data));
  },
};
