import { makeEvent } from '#calendar/events/make-event.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { noteUnsentEvent, sendNoted } from '#cloud/google/unsent-events.ts';
import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { Signal } from '#foundation/signals.ts';
import { foldSpaces } from '#foundation/text.ts';
import type { EventProposal } from '#plan/assistant/proposals.ts';
import { calendarEventId } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { newGoogleEventId } from '#plan/calendar/google-event.ts';
import type { EventFields } from '#plan/calendar/google-event-body.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import { derived } from '#plan/document/derived.ts';
import { trackEvent } from '#plan/document/usage-hooks.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { showCalendar } from '#tasks/capture/show-calendar.ts';
import { writeToCalendar } from './calendar-write.ts';

/** Events count as the same if they have the same title and start. */
const keyOf = (title: string, date: DayKey, start: ClockTime | null | undefined) =>
  `${date} ${start ?? ''} ${foldSpaces(title).toLowerCase()}`;
const keyOfProposal = ({ title, scheduledFor, time }: EventProposal) => keyOf(title, scheduledFor, time);

const eventsInPlan = derived(
  ({ events }): ReadonlySet<string> =>
    new Set(events.map(({ title, date, start }) => keyOf(title, date, start))),
);

/** The keys of accepted events that aren't in the plan yet, because Google Calendar takes a moment. */
const underWay = new Signal<ReadonlySet<string>>(new Set());

/**
 * The ids with which events are sent to Google. A second attempt uses the same id, so that no event is created twice.
 */
const newIds = new Map<string, string>();

/** For each event that was sent, its id in the calendar, or undefined if the calendar refused it. */
const sent = new Map<string, Promise<string | undefined>>();

/** Whether an event is in the plan, or will be in a moment. */
export function isEventMade(store: PlanStore, item: EventProposal): boolean {
  const key = keyOfProposal(item);
  return eventsInPlan(store.data).has(key) || underWay.value.has(key);
}

function setUnderWay(key: string, on: boolean): void {
  const others = [...underWay.value].filter((each) => each !== key);
  underWay.value = new Set(on ? [...others, key] : others);
}

/** Creates an event in Google Calendar. */
async function sendEvent(store: PlanStore, item: EventProposal, fields: EventFields): Promise<void> {
  const { calendarId } = item;
  const key = keyOfProposal(item);
  const newId = newIds.get(key) ?? newGoogleEventId();
  let noteMade = (_id: string | undefined): void => {};
  const made = new Promise<string | undefined>((resolve) => {
    noteMade = resolve;
  });
  newIds.set(key, newId);
  sent.set(key, made);
  setUnderWay(key, true);
  const isWritten = await writeToCalendar(store, {
    calendarId,
    write: async () => noteMade((await makeEvent(store, calendarId, { ...fields, newId })).id),
    failure: 'Assistant event not added',
    takeBack: () => {
      noteMade(undefined);
      // Meanwhile, the person may have undone this and accepted it again.
      if (newIds.get(key) === newId) setUnderWay(key, false);
    },
  });
  if (!isWritten) return;
  if (newIds.get(key) === newId) newIds.delete(key);
  // The plan only contains events of some months. An event outside them never appears there, so it stays marked as
  // accepted.
  if (eventsInPlan(store.data).has(key)) setUnderWay(key, false);
}

/**
 * Deletes an event that was just added to Google Calendar. Events of the application's own calendar are removed by the
 * plan's Undo.
 */
export async function takeEventBack(store: PlanStore, item: EventProposal): Promise<void> {
  const { calendarId, title } = item;
  const key = keyOfProposal(item);
  const made = sent.get(key);
  if (!made || isLocalCalendarId(calendarId)) return;
  sent.delete(key);
  newIds.delete(key);
  setUnderWay(key, false);
  const id = await made;
  if (!id) return;
  const isIt = (event: CalendarEvent) => event.sourceId === calendarId && calendarEventId(event) === id;
  const taken = store.takeEvents(isIt);
  store.pendingEventDrops.push(isIt);
  const [event] = taken;
  const remove = () => googleClient().deleteEvent(calendarId, id);
  const removeNoted = (going: CalendarEvent) =>
    sendNoted(
      noteUnsentEvent({ event: going, firstDay: going.date, scope: 'this', gone: [going.id] }),
      remove,
    );
  await writeToCalendar(store, {
    calendarId,
    write: () =>
      (event ? removeNoted(event) : remove()).finally(() => {
        store.pendingEventDrops.splice(store.pendingEventDrops.indexOf(isIt), 1);
      }),
    failure: 'Assistant event not taken back',
    problem: `“${title}” is still in your calendar. Please delete it there.`,
    takeBack: () => {
      store.restoreEvents(taken);
      if (taken.length === 0) setUnderWay(key, true);
    },
  });
}

/** Adds an event to its calendar. The application's own calendar has it at once, and Google Calendar after a moment. */
export function addProposedEvent(store: PlanStore, item: EventProposal): void {
  const { title, scheduledFor, time, end, calendarId, location } = item;
  const fields = {
    title,
    date: scheduledFor,
    start: time ?? null,
    end: (time && end) ?? null,
    ...(location && { location }),
  };
  showCalendar(store, calendarId);
  if (!isLocalCalendarId(calendarId)) {
    void sendEvent(store, item, fields);
    return;
  }
  const { id } = store.addLocalEvent(fields);
  trackEvent('event_created', undefined, { type: 'event', id });
}
