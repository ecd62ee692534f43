import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, currentTimeZone, todayKey } from '#foundation/dates.ts';
import { recordById } from '#foundation/records.ts';
import { apiUrl } from '#foundation/server-address.ts';
import { icsSources } from '#plan/calendar/calendar-sources.ts';
import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import { importGoogleEvent } from '#plan/calendar/google-import.ts';
import { calendarTooLarge, roomForCalendar } from '#plan/calendar/subscribed-calendars.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { failureMessage } from './failure-words.ts';
import { type DaySpan, daysToRead } from './google/looked-at-days.ts';

const daysBack = 7;
const daysAhead = 60;
const longestWaitMs = 60_000;
const unreadable = 'That calendar could not be read.';

/**
 * Loads the events of a published calendar between two days, through the application's own server, because browsers
 * don't let pages read other sites.
 */
async function readFeed(address: string, from: DayKey, to: DayKey): Promise<GoogleEvent[]> {
  const query = new URLSearchParams({ url: address, from, to, zone: currentTimeZone() });
  const signal = AbortSignal.timeout(longestWaitMs);
  const response = await fetch(`${apiUrl('/api/ics')}?${query}`, { signal }).catch(() => undefined);
  const answer = await response?.json().catch(() => undefined);
  if (response?.ok && Array.isArray(answer?.events)) return answer.events;
  throw new Error(typeof answer?.error === 'string' && answer.error ? answer.error : unreadable);
}

/** How much room an event takes up, in characters. */
const sizeOf = (event: CalendarEvent): number => JSON.stringify(event).length;

/** The events of a published calendar between two days, as the plan would store them. Fails if there are too many. */
async function readEvents(address: string, id: string, { from, to }: DaySpan): Promise<CalendarEvent[]> {
  const syncedAt = new Date().toISOString();
  const records: CalendarEvent[] = [];
  let room = roomForCalendar;
  for (const event of await readFeed(address, from, to)) {
    const own = { ...event, ...(event.id && { id: `${id}|${event.id}` }) };
    for (const record of importGoogleEvent(own, id, syncedAt)) {
      // Counted one by one, because an event of many days has its whole text on each of them.
      room -= sizeOf(record);
      if (room < 0) throw new Error(calendarTooLarge);
      records.push(record);
    }
  }
  return records;
}

/** The reason why the calendar at an address can't be subscribed to. Null if it can. */
export async function testIcsAddress(address: string): Promise<string | null> {
  const today = todayKey();
  return readEvents(address, '', { from: today, to: addDays(today, 1) }).then(() => null, failureMessage);
}

/**
 * The days for which subscribed calendars are read: some weeks around today, and days beyond them that somebody is
 * looking at.
 */
function daysNow(): DaySpan[] {
  const today = todayKey();
  return daysToRead({ from: addDays(today, -daysBack), to: addDays(today, daysAhead) });
}

/** The ids of the calendars that still have to be read. */
const waiting = new Set<string>();
let running: Promise<void> | undefined;

/** Reads all subscribed calendars that are turned on, or only one of them. */
export async function refreshIcsSources(store: PlanStore, id?: string): Promise<void> {
  for (const source of icsSources(store.data)) {
    if (source.enabled && (!id || source.id === id)) waiting.add(source.id);
  }
  // Started in a microtask, because `readWaiting` clears `running` at its end, and could otherwise do so before it is
  // set.
  running ??= Promise.resolve().then(() => readWaiting(store));
  await running;
}

/**
 * Reads the calendars for the days that somebody has started to look at, if they are beyond the weeks that are always
 * read.
 */
export async function readLookedAtIcs(store: PlanStore): Promise<void> {
  if (daysNow().length > 1 && navigator.onLine) await refreshIcsSources(store);
}

async function readWaiting(store: PlanStore): Promise<void> {
  try {
    while (waiting.size > 0) {
      const ids = [...waiting];
      waiting.clear();
      const failures = new Map<string, string>();
      for (const days of daysNow()) await readSources(store, ids, days, failures);
      for (const id of ids) {
        const source = subscribedTo(store, id);
        const icsError = failures.get(id);
        if (source && (source.icsError ?? undefined) !== icsError) store.updateSource(id, { icsError });
      }
    }
  } finally {
    running = undefined;
  }
}

/**
 * Updates the events of several calendars. If one can't be read, the reason is stored, and the others are still
 * updated.
 */
async function readSources(
  store: PlanStore,
  ids: readonly string[],
  days: DaySpan,
  failures: Map<string, string>,
): Promise<void> {
  const found = new Map<string, CalendarEvent[]>();
  const zone = currentTimeZone();
  for (const id of ids) {
    const address = subscribedTo(store, id)?.ics;
    if (!address) continue;
    await readEvents(address, id, days).then(
      (events) => found.set(id, events),
      (failure) => failures.set(id, failureMessage(failure)),
    );
  }
  // Events that were read before the zone has changed would keep the old times.
  if (zone !== currentTimeZone()) {
    await readSources(store, ids, days, failures);
    return;
  }
  // A calendar may have been removed or turned off in the meantime.
  const read = [...found].filter(([id]) => subscribedTo(store, id));
  if (read.length === 0) return;
  const events = read.flatMap(([, each]) => each);
  const sources = read.map(([id]) => id);
  store.replaceEventWindow(days.from, days.to, events, sources);
  for (const id of sources) makeRoom(store, id);
}

/** If a calendar has reached its limit in the plan, removes its oldest days outside the period that is read now. */
function makeRoom(store: PlanStore, id: string): void {
  const readNow = daysNow();
  const isReadNow = ({ date }: CalendarEvent) => readNow.some(({ from, to }) => from <= date && date <= to);
  const own = store.data.events.filter(({ sourceId }) => sourceId === id);
  let room = roomForCalendar;
  for (const event of own.filter(isReadNow)) room -= sizeOf(event);
  const others = own
    .filter((event) => !isReadNow(event))
    .sort((one, other) => (one.date < other.date ? 1 : -1));
  const gone = new Set<CalendarEvent>();
  for (const event of others) {
    room -= sizeOf(event);
    if (room < 0) gone.add(event);
  }
  if (gone.size > 0) store.takeEvents((event) => gone.has(event));
}

/** A subscribed calendar. Undefined if it is turned off. */
function subscribedTo(store: PlanStore, id: string) {
  const source = recordById(icsSources(store.data), id);
  return source?.enabled ? source : undefined;
}
