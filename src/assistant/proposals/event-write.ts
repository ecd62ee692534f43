import type { ClockTime, DayKey } from '#foundation/basic-types.ts';
import { Remembered } from '#foundation/reads.ts';
import { foldSpaces } from '#foundation/text.ts';
import type { EventProposal } from '#plan/assistant/proposals.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { newGoogleEventId } from '#plan/calendar/google-event.ts';
import type { EventFields } from '#plan/calendar/google-event-body.ts';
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
  ({ events = [] }): ReadonlySet<string> =>
    new Set(events.map(({ title, date, start }) => keyOf(title, date, start))),
);

/** The events that were agreed to and that the plan does not show yet: calendars elsewhere take their time. */
const underWay = new Remembered<ReadonlySet<string>>(new Set());

/** The ids under which events are sent to Google: one that is tried again is not made twice. */
const newIds = new Map<string, string>();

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
  newIds.set(key, newId);
  setUnderWay(key, true);
  const isWritten = await writeToCalendar(store, {
    calendarId,
    write: (client) => client.createEvent(calendarId, { ...fields, newId }),
    failure: 'Assistant event not added',
    takeBack: () => setUnderWay(key, false),
  });
  if (!isWritten) return;
  newIds.delete(key);
  // The plan holds the events of some months only, and never shows one that is further off.
  if (eventsInPlan(store.data).has(key)) setUnderWay(key, false);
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
