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
import { type DaySpan, daysToRead } from './looked-at-days.ts';

const daysBack = 7;
const daysAhead = 60;
const longestWaitMs = 60_000;
const unreadable = 'That calendar could not be read.';

/** What a published calendar holds on some days. The application's own server reads it: a page may not. */
async function readFeed(address: string, from: DayKey, to: DayKey): Promise<GoogleEvent[]> {
  const query = new URLSearchParams({ url: address, from, to, zone: currentTimeZone() });
  const signal = AbortSignal.timeout(longestWaitMs);
  const response = await fetch(`${apiUrl('/api/ics')}?${query}`, { signal }).catch(() => undefined);
  const answer = await response?.json().catch(() => undefined);
  if (response?.ok && Array.isArray(answer?.events)) return answer.events;
  throw new Error(typeof answer?.error === 'string' && answer.error ? answer.error : unreadable);
}

/** How much of a calendar's room each record of an event takes. */
const sizeOf = (event: CalendarEvent): number => JSON.stringify(event).length;

/** The records that the plan would keep of a published calendar on some days. Fails when there are too many. */
async function readEvents(address: string, id: string, { from, to }: DaySpan): Promise<CalendarEvent[]> {
  const syncedAt = new Date().toISOString();
  const records: CalendarEvent[] = [];
  let room = roomForCalendar;
  for (const event of await readFeed(address, from, to)) {
    const own = { ...event, ...(event.id && { id: `${id}|${event.id}` }) };
    for (const record of importGoogleEvent(own, id, syncedAt)) {
      // One by one: an event of many days has all its text on each of them.
      room -= sizeOf(record);
      if (room < 0) throw new Error(calendarTooLarge);
      records.push(record);
    }
  }
  return records;
}

/** Why the calendar at an address can't be subscribed to, or null when it can. */
export async function testIcsAddress(address: string): Promise<string | null> {
  const today = todayKey();
  return readEvents(address, '', { from: today, to: addDays(today, 1) }).then(() => null, failureMessage);
}

/** The weeks for which subscribed calendars are read, and the days beyond them that somebody looks at. */
function daysNow(): DaySpan[] {
  const today = todayKey();
  return daysToRead({ from: addDays(today, -daysBack), to: addDays(today, daysAhead) });
}

/** The subscribed calendars that are still to be read. */
const waiting = new Set<string>();
let running: Promise<void> | undefined;

/** Reads what subscribed calendars hold now, all that are on or the one with an id. */
export async function refreshIcsSources(store: PlanStore, id?: string): Promise<void> {
  for (const source of icsSources(store.data)) {
    if (source.enabled && (!id || source.id === id)) waiting.add(source.id);
  }
  // With nothing to read it ends at once, and what it clears at its end must have been set by then.
  running ??= Promise.resolve().then(() => readWaiting(store));
  await running;
}

/** Reads them for the days that somebody has begun to look at, if these lie beyond the weeks that are read anyway. */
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

/** Takes over what calendars hold on some days, and notes why one can't be read: that hinders no other. */
async function readSources(
  store: PlanStore,
  ids: readonly string[],
  days: DaySpan,
  failures: Map<string, string>,
): Promise<void> {
  const found = new Map<string, CalendarEvent[]>();
  for (const id of ids) {
    const address = subscribedTo(store, id)?.ics;
    if (!address) continue;
    await readEvents(address, id, days).then(
      (events) => found.set(id, events),
      (failure) => failures.set(id, failureMessage(failure)),
    );
  }
  // Some may have been removed or turned off while the others were read.
  const read = [...found].filter(([id]) => subscribedTo(store, id));
  if (read.length === 0) return;
  const events = read.flatMap(([, each]) => each);
  const sources = read.map(([id]) => id);
  store.replaceEventWindow(days.from, days.to, events, sources);
  for (const id of sources) makeRoom(store, id);
}

/** Has the oldest days make way when the plan has no room for all that it was ever told of a calendar. */
function makeRoom(store: PlanStore, id: string): void {
  const readNow = daysNow();
  const isReadNow = ({ date }: CalendarEvent) => readNow.some(({ from, to }) => from <= date && date <= to);
  const own = store.events.filter(({ sourceId }) => sourceId === id);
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

/** A subscribed calendar, as long as it is on. */
function subscribedTo(store: PlanStore, id: string) {
  const source = recordById(icsSources(store.data), id);
  return source?.enabled ? source : undefined;
}
