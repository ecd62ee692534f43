import { withFreeLock, withLock } from '#cloud/named-locks.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, daysBetween } from '#foundation/dates.ts';
import { readStoredJson, removeStoredKey, storedKeys, writeStoredJson } from '#foundation/device-storage.ts';
import { calendarEventId } from '#plan/calendar/calendar-events.ts';
import type { EventTime } from '#plan/calendar/carried-event.ts';
import type { EventFields } from '#plan/calendar/google-event-body.ts';
import type { SeriesScope } from '#plan/calendar/series-moves.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { randomId } from '#plan/document/ids.ts';
import type { PlanStore } from '#store/plan-store.ts';

// Calendars elsewhere take seconds to be told of a change, and the page may be closed meanwhile. So what was done to their
// events is noted on the device first, and whichever page is open next goes on with it.

/** What a calendar answered, or how it refused. */
export interface CalendarAnswer {
  value?: unknown;
  refusal?: string;
}

/** An event that was made, moved or deleted, and its calendar elsewhere does not know it yet. */
export interface UnsentEvent {
  readonly id: string;
  /** As it was in the plan. */
  readonly event: CalendarEvent;
  /** The first day of the whole event. */
  readonly firstDay: DayKey;
  readonly scope: SeriesScope;
  /** What is said of a new one. */
  readonly fields?: EventFields;
  /** When one that was there takes place now; none when it was deleted. */
  readonly time?: EventTime;
  /** Of a deletion: the ids under which the plan had what went with it, and whether guests are told. */
  readonly gone?: readonly string[];
  readonly notify?: boolean;
  /** What its calendar has answered so far, in turn. */
  answers: CalendarAnswer[];
  /** Its calendar has taken something of the change. */
  isBegun?: boolean;
  /** Its calendar has it all. What was being read from there meanwhile may still be older. */
  isSent?: boolean;
}

const prefix = 'orvane.events.unsent.';
const lockOf = ({ id }: UnsentEvent) => prefix + id;

/** Those that this page looks after, with what ends that. */
const held = new Map<string, () => void>();

function storedEvents(): UnsentEvent[] {
  // They are named by when they were done.
  return storedKeys(prefix)
    .sort()
    .flatMap((key) => readStoredJson<UnsentEvent>(key) ?? []);
}

/** Whether a calendar elsewhere has yet to be told of something. */
export function hasUnsentEvents(): boolean {
  return storedEvents().some(({ isSent }) => !isSent);
}

/** Removes all that was noted, for whoever leaves the device. */
export function forgetUnsentEvents(): void {
  for (const key of storedKeys(prefix)) removeStoredKey(key);
}

/** Notes a change before anything else is done about it. Until it is settled, no other tab sends it. */
export function noteUnsentEvent(change: Omit<UnsentEvent, 'id' | 'answers'>): UnsentEvent {
  const unsent = { ...change, id: randomId(`${Date.now()}`), answers: [] };
  writeStoredJson(prefix + unsent.id, unsent);
  const isSettled = new Promise<void>((settle) => held.set(unsent.id, settle));
  void withLock(lockOf(unsent), () => isSettled);
  return unsent;
}

/** Notes how far a change has come. */
export function keepUnsentEvent(unsent: UnsentEvent): void {
  // Whoever did it may have signed out.
  if (readStoredJson(prefix + unsent.id)) writeStoredJson(prefix + unsent.id, unsent);
}

/** Notes that a calendar has taken a change, or that nothing becomes of it. */
export function settleUnsentEvent(unsent: UnsentEvent, isSent: boolean): void {
  if (isSent) keepUnsentEvent({ ...unsent, answers: [], isSent });
  else removeStoredKey(prefix + unsent.id);
  held.get(unsent.id)?.();
  held.delete(unsent.id);
}

/** Forgets what was sent: calendars are read anew, and tell it themselves. */
export function dropSentEvents(): void {
  for (const { id, isSent } of storedEvents()) if (isSent) removeStoredKey(prefix + id);
}

/** Tells which events of the plan a change is for. */
export function isMeantBy({
  event,
  scope,
}: Pick<UnsentEvent, 'event' | 'scope'>): (other: CalendarEvent) => boolean {
  const { sourceId, seriesId, date } = event;
  const eventId = calendarEventId(event);
  return (other) => {
    if (other.sourceId !== sourceId) return false;
    if (scope === 'this') return calendarEventId(other) === eventId;
    return other.seriesId === seriesId && (scope === 'all' || other.date >= date);
  };
}

/** What was read from calendars elsewhere, as the person has left it. */
export function eventsAsLeft(read: readonly CalendarEvent[]): CalendarEvent[] {
  return storedEvents().reduce(
    (events, { event, firstDay, scope, time, fields }) => {
      if (fields) return events;
      if (!time) return events.filter((other) => !isMeantBy({ event, scope })(other));
      if (event.allDay) {
        const isIt = isMeantBy({ event, scope: 'this' });
        const [first] = events.flatMap((other) => (isIt(other) ? other.date : [])).sort();
        // Its days are told anew once its calendar knows.
        if (first !== firstDay) return events;
        const days = daysBetween(event.date, time.date);
        return events.map((other) => (isIt(other) ? { ...other, date: addDays(other.date, days) } : other));
      }
      const { date, start = null, end = null } = time;
      return events.map((other) =>
        other.id === event.id && other.sourceId === event.sourceId ? { ...other, date, start, end } : other,
      );
    },
    [...read],
  );
}

let send = async (_store: PlanStore, _unsent: UnsentEvent): Promise<void> => {};

/** Says how a change is sent that another page has left. Unless it settles the change, that is tried again later. */
export function setUnsentEventSending(how: typeof send): void {
  send = how;
}

/** Sends what pages that were closed have left, one after the other. */
export async function sendLeftEvents(store: PlanStore): Promise<void> {
  for (const left of storedEvents()) {
    if (held.has(left.id)) continue;
    await withFreeLock(lockOf(left), async () => {
      // Another tab may have sent it meanwhile.
      const unsent = readStoredJson<UnsentEvent>(prefix + left.id);
      if (!unsent || unsent.isSent) return;
      held.set(unsent.id, () => {});
      try {
        await send(store, unsent);
      } finally {
        held.delete(unsent.id);
      }
    });
  }
}
