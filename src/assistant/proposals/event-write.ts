import { makeEvent } from '#calendar/events/make-event.ts';
import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { Remembered } from '#foundation/reads.ts';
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

/** Events count as the same when they are called alike and begin alike. */
const keyOf = (title: string, date: DayKey, start: ClockTime | null | undefined) =>
  `${date} ${start ?? ''} ${foldSpaces(title).toLowerCase()}`;
const keyOfProposal = ({ title, scheduledFor, time }: EventProposal) => keyOf(title, scheduledFor, time);

const eventsInPlan = derived(
  ({ events }): ReadonlySet<string> =>
    new Set(events.map(({ title, date, start }) => keyOf(title, date, start))),
);

/** The events that were agreed to and that the plan does not show yet: calendars elsewhere take their time. */
const underWay = new Remembered<ReadonlySet<string>>(new Set());

/** The ids under which events are sent to Google: one that is tried again is not made twice. */
const newIds = new Map<string, string>();

/** What became of the events that were sent: the id that each has in its calendar, or none when that refused it. */
const sent = new Map<string, Promise<string | undefined>>();

/** Whether an event is in the plan or on its way there. */
export function isEventMade(store: PlanStore, item: EventProposal): boolean {
  const key = keyOfProposal(item);
  return eventsInPlan(store.data).has(key) || underWay.value.has(key);
}

function setUnderWay(key: string, on: boolean): void {
  const others = [...underWay.value].filter((each) => each !== key);
  underWay.value = new Set(on ? [...others, key] : others);
}

/** Sends an event to a calendar elsewhere. */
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
      // It may have been taken back and agreed to again meanwhile.
      if (newIds.get(key) === newId) setUnderWay(key, false);
    },
  });
  if (!isWritten) return;
  if (newIds.get(key) === newId) newIds.delete(key);
  // The plan holds the events of some months only, and never shows one that is further off.
  if (eventsInPlan(store.data).has(key)) setUnderWay(key, false);
}

/** Deletes an event that was just put into a calendar elsewhere; the plan's own undo does that for its own calendar. */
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
  await writeToCalendar(store, {
    calendarId,
    write: (client) =>
      client.deleteEvent(calendarId, id).finally(() => {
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

/** Puts an event into its calendar. The application's own has it at once, others a little later. */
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
