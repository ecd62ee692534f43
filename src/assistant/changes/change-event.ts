import { writeToCalendar } from '#assistant/proposals/calendar-write.ts';
import { sendChanges, writeChanges } from '#calendar/events/write-changes.ts';
import { type GoogleCalendarClient, googleClient } from '#cloud/google/calendar-client.ts';
import type { EventChanges } from '#cloud/google/unsent-events.ts';
import { recordById } from '#foundation/records.ts';
import { SignalSet } from '#foundation/signals.ts';
import type { ChangeProposal } from '#plan/assistant/proposals.ts';
import { changeDone } from '#plan/assistant/read-change.ts';
import { calendarEventId } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { endOf } from '#plan/calendar/event-hours.ts';
import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

const failure = 'Assistant event change not saved';

type Patch = ChangeProposal['patch'];

/** Accepted changes that the plan will show in a moment. */
const aboutToShow = new SignalSet<Patch>();

/** Whether a change is already in the plan, or has just been accepted. */
export function isChangeMade(store: PlanStore, change: ChangeProposal): boolean {
  return aboutToShow.has(change.patch) || changeDone(store, change);
}

/**
 * An event before a change: as it was in the plan, and as it was in Google Calendar. The latter is undefined if the
 * change failed.
 */
interface Before {
  readonly event: CalendarEvent;
  readonly stored: Promise<GoogleEvent | undefined>;
}

/** The accepted changes to events in Google Calendar, so that they can be undone. */
const changedElsewhere = new WeakMap<Patch, Before>();

/** The fields of an event that a change can affect. */
const changeable = ({ title, date, start, location, allDay, ...event }: CalendarEvent) => ({
  ...{ title, date, start, end: endOf(event), location, allDay },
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
  // This must not be part of the current undo step. If it were undone there, the next sync with the calendar would
  // bring it back.
  queueMicrotask(() => {
    store.patchEvent(id, { ...changes, ...(changes.start && { allDay: false }) });
    aboutToShow.delete(patch);
  });
  void writeToCalendar(store, {
    calendarId,
    write: (client) =>
      sendChanges(event, changes, async () => {
        const before = await client.getEvent(calendarId, calendarEventId(event));
        await writeChanges(client, event, changes);
        noteStored(before);
      }),
    failure,
    takeBack: () => {
      noteStored(undefined);
      store.patchEvent(id, changeable(event));
    },
  });
}

/**
 * The values that an event had in the fields that a change affects. Its texts are those of its calendar, because the
 * plan may only keep their beginning.
 */
const formerValues = (
  event: CalendarEvent,
  { summary: title = '', location }: GoogleEvent,
  patch: Patch,
): EventChanges => {
  const before = { ...changeable(event), title, location: location || null };
  return Object.fromEntries(Object.entries(before).filter(([name]) => name in patch));
};

/** Undoes a change in Google Calendar. Changes to other records are undone by the plan's own Undo. */
export async function takeChangeBack(store: PlanStore, { patch }: ChangeProposal): Promise<void> {
  const before = changedElsewhere.get(patch);
  changedElsewhere.delete(patch);
  const stored = await before?.stored;
  if (!before || !stored) return;
  const { event } = before;
  const { id, sourceId: calendarId, title } = event;
  const { summary = '', location = '', start, end } = stored;
  const changed = recordById(store.data.events, id);
  const after = changed && { ...changed };
  store.patchEvent(id, changeable(event));
  const restore = async () => {
    const words = { summary, location };
    const times = start && end && { start, end };
    await googleClient().saveRaw(calendarId, calendarEventId(event), { ...words, ...times });
  };
  await writeToCalendar(store, {
    calendarId,
    // Another page could only give an event a time again, but not a whole day.
    write: () =>
      after && !event.allDay ? sendChanges(after, formerValues(event, stored, patch), restore) : restore(),
    failure: 'Assistant event change not taken back',
    problem: `“${title}” is still changed in your calendar. Please change it there.`,
    takeBack: () => after && store.patchEvent(id, changeable(after)),
  });
}

/**
 * Changes an event in its calendar. The plan shows the change at once, and takes it back if Google Calendar refuses it.
 */
export function changeEvent(store: PlanStore, id: string, patch: Patch): void {
  const event = recordById(store.data.events, id);
  if (!event) return;
  const { sourceId: calendarId } = event;
  if (!isLocalCalendarId(calendarId)) {
    changeAtGoogle(store, { ...event }, patch);
    return;
  }
  // The calendar is part of the plan, so the change is stored before the current undo step ends.
  const write = (client: GoogleCalendarClient) => client.updateEvent(calendarId, id, patch);
  void writeToCalendar(store, { calendarId, write, failure });
}
