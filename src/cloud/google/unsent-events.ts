import { withFreeLock, withLock } from '#cloud/named-locks.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, daysBetween } from '#foundation/dates.ts';
import { readStoredJson, removeStoredKey, storedKeys, writeStoredJson } from '#foundation/device-storage.ts';
import { calendarEventId } from '#plan/calendar/calendar-events.ts';
import type { EventDraft } from '#plan/calendar/event-draft.ts';
import { changedEvent } from '#plan/calendar/event-hours.ts';
import { PlanLeftError } from '#plan/calendar/google-access.ts';
import type { EventFields } from '#plan/calendar/google-event-body.ts';
import type { EventTime } from '#plan/calendar/moved-event-times.ts';
import type { MovedSeries } from '#plan/calendar/moved-series.ts';
import type { SeriesScope } from '#plan/calendar/series-moves.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { randomId } from '#plan/document/ids.ts';
import type { PlanStore } from '#store/plan-store.ts';

// Changes to outside calendars take seconds to send, and the page may be closed in the meantime. So they are first
// stored on the device. The next open page sends what is left.

/** A stored answer of a calendar, or its error. */
export interface CalendarAnswer {
  value?: unknown;
  refusal?: string;
}

/** New values for some fields of an event. */
export type EventChanges = Partial<
  Pick<CalendarEvent, 'title' | 'date' | 'start' | 'end' | 'location' | 'myResponse'>
>;

/** An event that was created, changed, moved or deleted here, before its outside calendar knows about it. */
export interface UnsentEvent {
  readonly id: string;
  /** The event as it was in the plan before the change. */
  readonly event: CalendarEvent;
  /** The first day of the whole event. */
  readonly firstDay: DayKey;
  readonly scope: SeriesScope;
  /** The fields of a new event. */
  readonly fields?: EventFields;
  /** What was changed in an event that isn't just moved, such as the answer to an invitation. */
  readonly changes?: EventChanges;
  /** The draft that is saved to several events of a series, and its original state. */
  readonly drafts?: { readonly draft: EventDraft; readonly opened: EventDraft };
  /** The new time of a moved event. Undefined for a deletion. */
  readonly time?: EventTime;
  /** For a deletion: the ids of the deleted events in the plan, and whether guests are notified. */
  readonly gone?: readonly string[];
  readonly notify?: boolean;
  /** For an event that is deleted because it has moved to the plan's own calendar: its id there. */
  readonly movedTo?: string;
  /** The answers of the calendar so far, in order. */
  answers: CalendarAnswer[];
  /** Whether the calendar has accepted a part of the change. */
  isBegun?: boolean;
  /**
   * Whether the calendar has accepted the whole change. It is kept for a while, because events that were read before
   * may still be old.
   */
  isSent?: boolean;
}

const prefix = 'orvane.events.unsent.';
const lockOf = ({ id }: UnsentEvent) => prefix + id;

/** The changes that this page is sending, each with the function that releases its lock. */
const held = new Map<string, () => void>();

/** The ids of those of them that are stored. If the device has no room, a change is sent all the same. */
const stored = new Set<string>();

/** The ids of the changes that were made on this page. Stored ones with other ids come from other pages. */
const madeHere = new Set<string>();

function storedEvents(): UnsentEvent[] {
  // The ids start with the time of the change.
  return storedKeys(prefix)
    .sort()
    .flatMap((key) => readStoredJson<UnsentEvent>(key) ?? []);
}

/** Whether there are changes that an outside calendar hasn't received yet. */
export function hasUnsentEvents(): boolean {
  return storedEvents().some(({ isSent }) => !isSent);
}

/** Deletes all stored changes. For signing out. */
export function forgetUnsentEvents(): void {
  for (const key of storedKeys(prefix)) removeStoredKey(key);
}

type NewChange = Omit<UnsentEvent, 'id' | 'answers'>;

/** Whether another page has left a change. Nobody here would make it again. */
export function isLeft({ id }: UnsentEvent): boolean {
  return !madeHere.has(id);
}

/** Whether a later change leaves nothing of a move: the event was moved again or deleted. */
function isReplaced({ event, scope, time, isSent }: UnsentEvent, later: NewChange): boolean {
  if (!time || isSent || scope !== 'this' || later.scope !== 'this' || later.fields || later.changes)
    return false;
  return isMeantBy(later)(event);
}

/**
 * Stores a change before it is sent. Until it is settled, no other tab sends it. Moves that another page has left and
 * that are replaced by the change aren't sent any more: they could arrive after it.
 */
export function noteUnsentEvent(change: NewChange): UnsentEvent {
  for (const left of storedEvents()) {
    if (isLeft(left) && isReplaced(left, change)) removeStoredKey(prefix + left.id);
  }
  const unsent = { ...change, id: randomId(`${Date.now()}`), answers: [] };
  madeHere.add(unsent.id);
  if (writeStoredJson(prefix + unsent.id, unsent)) stored.add(unsent.id);
  const isSettled = new Promise<void>((settle) => held.set(unsent.id, settle));
  void withLock(lockOf(unsent), () => isSettled);
  return unsent;
}

/**
 * Whether the person has signed out since they made a change that isn't settled yet. Then it must not be sent, because
 * that would happen in the name of the next person, and nothing of it may be shown to them.
 */
export function isForgotten({ id }: UnsentEvent): boolean {
  return stored.has(id) && !readStoredJson(prefix + id);
}

/** Stores the progress of a change. */
export function keepUnsentEvent(unsent: UnsentEvent): void {
  // The change is gone if the person has signed out in the meantime.
  if (readStoredJson(prefix + unsent.id)) writeStoredJson(prefix + unsent.id, unsent);
}

/** To be called when a calendar has accepted a change, or when it is given up. */
export function settleUnsentEvent(unsent: UnsentEvent, isSent: boolean): void {
  if (isSent) keepUnsentEvent({ ...unsent, answers: [], isSent });
  else removeStoredKey(prefix + unsent.id);
  leaveUnsentEvent(unsent);
}

/** Leaves a change that is not settled to the next sync, here or on another page. */
export function leaveUnsentEvent({ id }: UnsentEvent): void {
  stored.delete(id);
  held.get(id)?.();
  held.delete(id);
}

/**
 * Deletes changes that were sent completely. To be called before calendars are read again, because their events then
 * contain these changes.
 */
export function dropSentEvents(): void {
  for (const { id, isSent } of storedEvents()) if (isSent) removeStoredKey(prefix + id);
}

/** Returns a function that says whether an event in the plan is affected by a change. */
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

/** For an event that is deleted because it has moved to the plan's own calendar: what has taken its place there. */
export function placeTaken({ event, movedTo }: UnsentEvent): MovedSeries | undefined {
  return movedTo === undefined ? undefined : { from: event.seriesId ?? calendarEventId(event), to: movedTo };
}

/** Sends a change that is stored, and settles it. If the person signs out, it fails with a `PlanLeftError`. */
export async function sendNoted<Answer>(unsent: UnsentEvent, send: () => Promise<Answer>): Promise<Answer> {
  let isSent = false;
  try {
    const answer = await send();
    isSent = !isForgotten(unsent);
    if (isSent) return answer;
    throw new PlanLeftError();
  } catch (error) {
    throw isForgotten(unsent) ? new PlanLeftError() : error;
  } finally {
    settleUnsentEvent(unsent, isSent);
  }
}

/** Applies unsent changes to events that were read from outside calendars. */
export function eventsAsLeft(read: readonly CalendarEvent[]): CalendarEvent[] {
  return storedEvents().reduce(
    (events, { event, firstDay, scope, time, fields, changes, drafts }) => {
      if (fields || drafts) return events;
      const isSame = (other: CalendarEvent) => other.id === event.id && other.sourceId === event.sourceId;
      if (changes) {
        const now = { ...changes, ...(changes.start && { allDay: false }) };
        return events.map((other) => (isSame(other) ? changedEvent(other, now) : other));
      }
      if (!time) return events.filter((other) => !isMeantBy({ event, scope })(other));
      if (event.allDay) {
        const isIt = isMeantBy({ event, scope: 'this' });
        const [first] = events.flatMap((other) => (isIt(other) ? other.date : [])).sort();
        // If the event has another first day, its calendar already knows the change.
        if (first !== firstDay) return events;
        const days = daysBetween(event.date, time.date);
        return events.map((other) => (isIt(other) ? { ...other, date: addDays(other.date, days) } : other));
      }
      const { date, start = null, end = null } = time;
      return events.map((other) => (isSame(other) ? changedEvent(other, { date, start, end }) : other));
    },
    [...read],
  );
}

let send = async (_store: PlanStore, _unsent: UnsentEvent): Promise<void> => {};

/**
 * Sets the function that sends a change which another page has left. If the function doesn't settle the change, it is
 * called again later.
 */
export function setUnsentEventSending(how: typeof send): void {
  send = how;
}

/** Sends the changes that closed pages have left, one after the other. */
export async function sendLeftEvents(store: PlanStore): Promise<void> {
  for (const left of storedEvents()) {
    if (held.has(left.id)) continue;
    await withFreeLock(lockOf(left), async () => {
      // Another tab may have sent it in the meantime.
      const unsent = readStoredJson<UnsentEvent>(prefix + left.id);
      if (!unsent || unsent.isSent) return;
      held.set(unsent.id, () => {});
      stored.add(unsent.id);
      try {
        await send(store, unsent);
      } finally {
        stored.delete(unsent.id);
        held.delete(unsent.id);
      }
    });
  }
}
