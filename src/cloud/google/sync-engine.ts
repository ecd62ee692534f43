import type { GoogleSync } from '#cloud/engines.ts';
import { addDays, currentTimeZone, todayKey } from '#foundation/dates.ts';
import { computed, Signal } from '#foundation/signals.ts';
import { googleSourceDefaults, googleSources } from '#plan/calendar/calendar-sources.ts';
import {
  googleErrorText,
  isOfflineError,
  NeedsConsentError,
  PlanLeftError,
} from '#plan/calendar/google-access.ts';
import { importGoogleEvent } from '#plan/calendar/google-import.ts';
import type { CalendarEvent, CalendarSource } from '#plan/document/calendar-types.ts';
import { emptySyncFacts, type SyncFacts, shouldSyncChannel } from '#plan/sync/sync-facts.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type GoogleCalendarEntry, googleClient } from './calendar-client.ts';
import { type DaySpan, daysToRead } from './looked-at-days.ts';
import { googleTasksClient } from './tasks-client.ts';
import { GoogleTasksSync } from './tasks-sync.ts';
import { dropSentEvents, eventsAsLeft, sendLeftEvents } from './unsent-events.ts';

const daysBack = 7;
const daysAhead = 28;
const runEveryMs = 60_000;
const afterChangeMs = 15_000;

/**
 * The days for which calendars are synced: some weeks around today, and days beyond them that somebody is looking at.
 */
function daysNow(): DaySpan[] {
  const today = todayKey();
  return daysToRead({ from: addDays(today, -daysBack), to: addDays(today, daysAhead) });
}

/**
 * Syncs the plan with Google: calendars are read for some weeks, and task lists are synced in both directions.
 *
 * It runs every minute while the page is visible, and soon after a change. The person may only be asked for access
 * after an action of their own. Everything else works only as long as there is access.
 */
export class GoogleSyncEngine extends GoogleTasksSync implements GoogleSync {
  readonly #isReading = new Signal(false);
  #reading: Promise<boolean> = Promise.resolve(true);
  #readingNext: Promise<boolean> | undefined;
  readonly #isOffline = new Signal(false);
  #tick: ReturnType<typeof setInterval> | undefined;
  #soonAfterChange: ReturnType<typeof setTimeout> | undefined;
  #hasStarted = false;
  /** The time zone of the plan when the calendars were read. */
  #zone = currentTimeZone();

  /** Starts regular syncing. Further calls do nothing. */
  start(): void {
    if (this.#hasStarted) return;
    this.#hasStarted = true;
    const isVisible = () => document.visibilityState === 'visible';
    const run = () => void this.run();
    document.addEventListener('visibilitychange', () => isVisible() && run());
    addEventListener('online', run);
    let zone = currentTimeZone();
    this.store.subscribe(() => {
      this.markDirty();
      if (zone === currentTimeZone()) return;
      zone = currentTimeZone();
      run();
    });
    this.#tick = setInterval(() => isVisible() && run(), runEveryMs);
    run();
  }

  stop(): void {
    clearInterval(this.#tick);
    clearTimeout(this.#soonAfterChange);
  }

  /**
   * To be called when the plan has changed. Task lists are synced when there have been no more changes for a moment.
   */
  markDirty(): void {
    if (!this.linked().length) return;
    clearTimeout(this.#soonAfterChange);
    this.#soonAfterChange = setTimeout(() => void this.run(), afterChangeMs);
  }

  /** The sync state of the calendars. */
  calendarFacts(now: Date): SyncFacts {
    return computed(() => {
      const { lastSyncedAt, lastError } = this.store.data.calendar;
      return {
        ...emptySyncFacts,
        configured: this.access.isConfigured(),
        connected: this.access.isConnected(),
        running: this.#isReading.value,
        lastSyncedAt,
        lastError,
        needsAuth: this.lapsed('calendar', lastSyncedAt, now),
        offline: this.#isOffline.value,
      };
    });
  }

  /** Syncs what is due, or everything with `force`. The person is only asked for access if `interactive`. */
  async run({ force = false, interactive = false } = {}): Promise<void> {
    if (!this.access.isConfigured()) return;
    if (!interactive && !(await this.access.renewQuietly())) return;
    // Unsent changes go first, because otherwise the calendars would return older events.
    await this.#sendLeft();
    const now = new Date();
    // The last sync ended some time after the tick that started it. So it counts as due a little earlier.
    const soon = new Date(now.getTime() + runEveryMs / 2);
    const facts = this.calendarFacts(now);
    // The plan only has the first day of some events, which can be another one in the new time zone.
    const isOutdated = this.#zone !== currentTimeZone();
    if (shouldSyncChannel('calendar', isOutdated ? { ...facts, lastSyncedAt: null } : facts, soon, force)) {
      // If the person has just refused access, they aren't asked again for tasks.
      if (!(await this.syncCalendar(interactive))) return;
    }
    if (shouldSyncChannel('tasks', this.tasksFacts(now), soon, force)) await this.syncTasks(interactive);
  }

  async #sendLeft(): Promise<void> {
    if (this.access.isConnected()) await sendLeftEvents(this.store);
  }

  /**
   * Syncs everything now if the person has connected Google. Otherwise it does nothing, so that nobody is asked to
   * connect.
   */
  async syncNow(): Promise<void> {
    if (!this.store.data.calendar.lastSyncedAt && !this.linked().length) return;
    await this.run({ force: true, interactive: true });
  }

  /** Reads the person's calendars. Returns whether there was access to them. */
  syncCalendar(interactive = true): Promise<boolean> {
    if (!this.#isReading.value) {
      this.#reading = this.#syncCalendar(interactive);
      // The person may have given access only now, and unsent changes were waiting for it.
      if (interactive) void this.#reading.then(() => this.#sendLeft());
      return this.#reading;
    }
    if (!interactive) return this.#reading;
    // The read in progress may not contain what was just written, so another one follows.
    this.#readingNext ??= this.#reading.then(() => {
      this.#readingNext = undefined;
      return this.syncCalendar();
    });
    return this.#readingNext;
  }

  /**
   * Reads the calendars for the days that somebody has started to look at, if they are beyond the weeks that are always
   * synced.
   */
  async readLookedAt(): Promise<void> {
    const isBeyond = () => daysNow().length > 1;
    if (!isBeyond() || !this.access.isConfigured()) return;
    // The read in progress may have started with other days.
    await this.#reading;
    if (isBeyond() && (await this.access.renewQuietly())) await this.syncCalendar(false);
  }

  /**
   * Reads the calendars after a change to one of them. If the person has refused access for that change, they aren't
   * asked again.
   */
  async readAfterWrite(): Promise<void> {
    // The read in progress may not contain the change.
    await this.#reading;
    // Without access, this would wait for as long as the person is being asked.
    if (this.access.isConnected()) await this.syncCalendar(false);
  }

  async #syncCalendar(interactive: boolean): Promise<boolean> {
    this.#isReading.value = true;
    this.#isOffline.value = false;
    const { store } = this;
    try {
      await this.#readCalendars(interactive);
      return true;
    } catch (error) {
      if (error instanceof PlanLeftError) return false;
      if (error instanceof NeedsConsentError) {
        store.clearCalendarError();
        this.tellConsent(error, interactive);
        return false;
      }
      this.#isOffline.value = isOfflineError(error);
      store.markSynced(store.data.calendar.connectedAs, googleErrorText(error));
      return true;
    } finally {
      this.#isReading.value = false;
    }
  }

  async #readCalendars(interactive: boolean): Promise<void> {
    const { store, access } = this;
    const wait = this.waiter();
    dropSentEvents();
    const found = await wait(access.listCalendars(interactive));
    store.setCalendarSources(found.map(sourceOf));
    const syncedAt = new Date().toISOString();
    const zone = currentTimeZone();
    const on = () => googleSources(store.data).flatMap(({ id, enabled }) => (enabled ? id : []));
    const read = on();
    const answers: { readonly days: DaySpan; readonly events: CalendarEvent[] }[] = [];
    for (const days of daysNow()) {
      const events: CalendarEvent[] = [];
      for (const id of read) {
        const answered = await wait(access.listEvents(id, days.from, days.to, interactive));
        events.push(...answered.flatMap((event) => importGoogleEvent(event, id, syncedAt)));
      }
      answers.push({ days, events });
    }
    // Events that were read before the zone has changed would keep the old times.
    if (zone !== currentTimeZone()) {
      await this.#readCalendars(interactive);
      return;
    }
    this.#zone = zone;
    // The person may have turned off a calendar in the meantime.
    const still = new Set(on());
    for (const { days, events } of answers) {
      const wanted = eventsAsLeft(events).filter(({ sourceId }) => still.has(sourceId));
      store.replaceEventWindow(days.from, days.to, wanted, read);
    }
    store.markSynced(found.find(({ primary }) => primary)?.id ?? null);
  }

  /** Asks the person to connect Google again, and then syncs everything. */
  async reconnect(): Promise<void> {
    const { store } = this;
    const wait = this.waiter();
    try {
      await wait(this.access.connect());
    } catch (error) {
      if (error instanceof NeedsConsentError) this.tellConsent(error, true);
      else if (!(error instanceof PlanLeftError)) {
        store.markSynced(store.data.calendar.connectedAs, googleErrorText(error));
      }
      return;
    }
    await this.run({ force: true, interactive: true });
  }

  /** Disconnects Google. Its calendars are removed from the plan, but lists stay linked. */
  disconnect(): void {
    this.access.disconnect();
    this.store.disconnectCalendar();
    this.forgetTasks();
  }
}

/** The record for a calendar that is new in the plan. */
function sourceOf(calendar: GoogleCalendarEntry, position: number): CalendarSource {
  const { id, summary, accessRole, defaultReminders = [] } = calendar;
  return {
    ...googleSourceDefaults(id, summary || id, position, accessRole),
    defaultReminders: defaultReminders.map(({ minutes }) => minutes),
  };
}

const current = new Signal<GoogleSyncEngine | null>(null);

/** Creates the engine of this page, if there is none yet. */
export function makeGoogleSync(store: PlanStore): GoogleSyncEngine {
  current.value ??= new GoogleSyncEngine(store, googleClient(), googleTasksClient());
  return current.value;
}

/** The engine of this page. Null if nothing is synced with Google. */
export function googleSync(): GoogleSyncEngine | null {
  return current.value;
}
