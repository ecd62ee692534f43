import { writeToCalendar } from '#assistant/proposals/calendar-write.ts';
import { moveRecurringEvent } from '#calendar/events/recurring-events.ts';
import type { GoogleCalendarClient } from '#cloud/google/calendar-client.ts';
import { RememberedSet } from '#foundation/reads.ts';
import { recordById } from '#foundation/records.ts';
import type { ChangeProposal } from '#plan/assistant/proposals.ts';
import { changeDone } from '#plan/assistant/read-change.ts';
import { calendarEventId } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { isShownInPart } from '#plan/calendar/carried-event.ts';
import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import type { EventFields } from '#plan/calendar/google-event-body.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

const failure = 'Assistant event change not saved';

type EventChanges = Pick<EventFields, 'title' | 'date' | 'start' | 'end' | 'location'>;

/** Changes an event of a calendar at Google, of which the plan may show one day only. */
async function writeToGoogle(
  client: GoogleCalendarClient,
  event: CalendarEvent,
  { date, start, end, ...words }: EventChanges,
): Promise<void> {
  const isMoved = Boolean(date ?? start ?? end);
  const time = {
    date: date ?? event.date,
    start: start ?? event.start ?? null,
    end: end ?? event.end ?? null,
  };
  const isCarried = isMoved && isShownInPart(event);
  if (isCarried) await moveRecurringEvent(event, 'this', time);
  const fields = { ...words, ...(isMoved && !isCarried && time) };
  if (Object.keys(fields).length) await client.updateEvent(event.sourceId, calendarEventId(event), fields);
}

type Patch = ChangeProposal['patch'];

/** The changes that were agreed to a moment ago and are about to show in the plan. */
const aboutToShow = new RememberedSet<Patch>();

/** Whether a change holds already, or was just agreed to. */
export function isChangeMade(store: PlanStore, change: ChangeProposal): boolean {
  return aboutToShow.has(change.patch) || changeDone(store, change);
}

/** An event as it was before a change: in the plan, and in its calendar elsewhere once that has taken the change. */
interface Before {
  readonly event: CalendarEvent;
  readonly stored: Promise<GoogleEvent | undefined>;
}

/** What the changes that were agreed to have changed elsewhere. */
const changedElsewhere = new WeakMap<Patch, Before>();

/** What of an event a change can touch, as the plan has it. */
const changeable = ({ title, date, start, end, location, allDay }: CalendarEvent) => ({
  ...{ title, date, start, end, location, allDay },
});

function changeAtGoogle(store: PlanStore, event: CalendarEvent, patch: Patch): void {
  const changes: EventChanges = patch;
  const { id, sourceId: calendarId } = event;
  let noteStored = (_event: GoogleEvent | undefined): void => {};
  const stored = new Promise<GoogleEvent | undefined>((resolve) => {
    noteStored = resolve;
  });
  changedElsewhere.set(patch, { event, stored });
  aboutToShow.add(patch);
  // No part of the step that is open now: undone, it would be back with the next look into the calendar.
  queueMicrotask(() => {
    store.patchEvent(id, { ...changes, ...(changes.start && { allDay: false }) });
    aboutToShow.delete(patch);
  });
  void writeToCalendar(store, {
    calendarId,
    write: async (client) => {
      const before = await client.getEvent(calendarId, calendarEventId(event));
      await writeToGoogle(client, event, changes);
      noteStored(before);
    },
    failure,
    takeBack: () => {
      noteStored(undefined);
      store.patchEvent(id, changeable(event));
    },
  });
}

/** Takes back what a change has changed in a calendar elsewhere; the rest is for the plan's own undo. */
export async function takeChangeBack(store: PlanStore, { patch }: ChangeProposal): Promise<void> {
  const before = changedElsewhere.get(patch);
  changedElsewhere.delete(patch);
  const stored = await before?.stored;
  if (!before || !stored) return;
  const { event } = before;
  const { id, sourceId: calendarId, title } = event;
  const { summary = '', location = '', start, end } = stored;
  const changed = recordById(store.events, id);
  const after = changed && changeable(changed);
  store.patchEvent(id, changeable(event));
  await writeToCalendar(store, {
    calendarId,
    write: (client) =>
      client.saveRaw(calendarId, calendarEventId(event), {
        ...{ summary, location },
        ...(start && end && { start, end }),
      }),
    failure: 'Assistant event change not taken back',
    problem: `“${title}” is still changed in your calendar. Please change it there.`,
    takeBack: () => after && store.patchEvent(id, after),
  });
}

/**
 * Changes an event in its calendar. The plan shows that at once, and no longer when a calendar elsewhere does not take
 * it.
 */
export function changeEvent(store: PlanStore, id: string, patch: Patch): void {
  const event = recordById(store.events, id);
  if (!event) return;
  const { sourceId: calendarId } = event;
  if (!isLocalCalendarId(calendarId)) {
    changeAtGoogle(store, { ...event }, patch);
    return;
  }
  // It lies in the plan: this is written before the step to undo ends.
  const write = (client: GoogleCalendarClient) => client.updateEvent(calendarId, id, patch);
  void writeToCalendar(store, { calendarId, write, failure });
}
