import { showCalendarProblem } from '#calendar/calendar-problem.ts';
import { googleClient } from '#cloud/google/calendar-client.ts';
import { answeredCalendars, newSeriesId } from '#cloud/google/resumable-changes.ts';
import {
  type EventChanges,
  isForgotten,
  placeTaken,
  sendNoted,
  settleUnsentEvent,
  type UnsentEvent,
} from '#cloud/google/unsent-events.ts';
import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, daysBetween } from '#foundation/dates.ts';
import { calendarEventId } from '#plan/calendar/calendar-events.ts';
import { endOf } from '#plan/calendar/event-hours.ts';
import { withShortTexts } from '#plan/calendar/event-texts.ts';
import {
  EventGoneError,
  googleErrorText,
  isOfflineError,
  NeedsConsentError,
  PlanLeftError,
} from '#plan/calendar/google-access.ts';
import type { GoogleEvent } from '#plan/calendar/google-event.ts';
import { importGoogleEvent } from '#plan/calendar/google-import.ts';
import { type EventTime, isShownInPart, timeOfEvent } from '#plan/calendar/moved-event-times.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { clearCaptureDraft, readCaptureDraft } from '#tasks/capture/drafts.ts';
import { afterWrite } from './calendar-sync.ts';
import { sendDeletion } from './delete-event.ts';
import { sendNewEvent } from './make-event.ts';
import { endMove, sendMove } from './move-event.ts';
import { saveToSeries } from './save-draft.ts';
import { writeChanges } from './write-changes.ts';

/**
 * The state of an event in its calendar: still as before the change, already as changed here, or changed or deleted by
 * somebody else.
 */
type Standing = 'as before' | 'as left' | 'changed' | 'deleted';

/** Loads an event from its calendar. Undefined if it doesn't exist there. */
async function storedEvent(calendarId: string, id: string): Promise<GoogleEvent | undefined> {
  try {
    return await googleClient().getEvent(calendarId, id, false);
  } catch (error) {
    if (error instanceof EventGoneError) return undefined;
    throw error;
  }
}

/**
 * Whether an event starts on a day and takes place at a time. For events of which the plan only shows a part, the end
 * isn't compared.
 */
function isAt(
  event: CalendarEvent | undefined,
  day: DayKey,
  { start = null, end = null }: EventTime,
  hasWholeEnd = true,
): boolean {
  return event?.date === day && event.start === start && (!hasWholeEnd || endOf(event) === end);
}

/** Whether an event has the given values in all fields that a change affects. */
const hasFields = (event: CalendarEvent, given: EventChanges, changes = given): boolean => {
  const [now, wanted] = [event, given].map((values) => ({ ...values, end: endOf(values) }));
  return Object.keys(changes).every((name) => {
    const key = name as keyof EventChanges;
    return (now?.[key] ?? null) === (wanted?.[key] ?? null);
  });
};

async function standingOf(unsent: UnsentEvent): Promise<Standing> {
  const { event, firstDay, time, scope, fields } = unsent;
  // Compared with what the plan would keep of the event.
  const changes = unsent.changes && withShortTexts(unsent.changes);
  const { sourceId, seriesId } = event;
  const client = googleClient();
  const stored = await storedEvent(sourceId, calendarEventId(event));
  // A new event that has arrived may have been changed or deleted since, so only its existence counts.
  if (fields) return stored ? 'as left' : 'as before';
  const firstOf = (found: GoogleEvent) => importGoogleEvent(found, sourceId, '')[0];
  const now = stored && firstOf(stored);
  if (now && changes) {
    if (hasFields(now, changes)) return 'as left';
    return hasFields(now, event, changes) ? 'as before' : 'changed';
  }
  if (isAt(now, firstDay, timeOfEvent(event))) return 'as before';
  if (time) {
    const day = addDays(firstDay, daysBetween(event.date, time.date));
    const isLeft = (found: CalendarEvent | undefined) => isAt(found, day, time, !isShownInPart(event));
    if (isLeft(now)) return 'as left';
    // If events of a series were moved, they may have a new id.
    const others = scope === 'this' ? [] : await client.listEvents(sourceId, day, day, false);
    const series = [seriesId, newSeriesId(unsent)];
    if (others.some((other) => series.includes(other.recurringEventId) && isLeft(firstOf(other)))) {
      return 'as left';
    }
  }
  return now ? 'changed' : 'deleted';
}

/** Shows an event that has been created, and deletes the draft that it was created from. */
async function endNew(store: PlanStore, { id, sourceId }: CalendarEvent): Promise<void> {
  if (readCaptureDraft()?.newId === id) clearCaptureDraft();
  await afterWrite(store, sourceId);
}

/**
 * Completes a change that a closed page hadn't finished sending: an event that was created, moved or deleted. If
 * somebody has changed the event in its calendar since then, that change wins.
 */
export async function sendLeftEvent(store: PlanStore, unsent: UnsentEvent): Promise<void> {
  const { event, scope, time, isBegun, fields, changes, drafts } = unsent;
  const { sourceId, title } = event;
  const taken = placeTaken(unsent);
  const tell = (text: string) => showCalendarProblem(`“${title}”: ${text}`);
  const refuse = async (error: unknown) => {
    if (error instanceof PlanLeftError) return;
    tell(googleErrorText(error));
    // What was typed in the window of the event is only there.
    if (drafts) (await import('./event-editor.ts')).returnUnsavedEvent(store, { event, ...drafts });
  };
  let standing: Standing;
  try {
    standing = await standingOf(unsent);
  } catch (error) {
    if (isOfflineError(error) || error instanceof NeedsConsentError || isForgotten(unsent)) return;
    settleUnsentEvent(unsent, false);
    await refuse(error);
    return;
  }
  if (isForgotten(unsent)) return;
  if (drafts) {
    if (!isBegun) unsent.answers = [];
    const moved = await saveToSeries(store, unsent, drafts).catch(refuse);
    await afterWrite(store, sourceId, moved ?? undefined);
    return;
  }
  // Nothing has arrived, so answers that were stored for continuing may be outdated.
  if (standing === 'as before') Object.assign(unsent, { answers: [], isBegun: false });
  const isDone = standing === (time || fields || changes ? 'as left' : 'deleted');
  if (isDone && (scope === 'this' || taken)) {
    settleUnsentEvent(unsent, true);
    if (fields) await endNew(store, event);
    if (taken) await afterWrite(store, sourceId, taken);
  } else if (fields) {
    try {
      await sendNewEvent(store, unsent, fields);
      await endNew(store, event);
    } catch (error) {
      await refuse(error);
      await afterWrite(store, sourceId);
    }
  } else if (changes && standing === 'as before') {
    try {
      const client = answeredCalendars(googleClient(), unsent);
      await sendNoted(unsent, () => writeChanges(client, event, changes));
    } catch (error) {
      await refuse(error);
    }
    await afterWrite(store, sourceId);
  } else if (standing === 'as before' || isDone || isBegun) {
    if (time) await endMove(store, sourceId, sendMove(store, unsent, time), tell);
    else await sendDeletion(store, unsent);
  } else {
    settleUnsentEvent(unsent, false);
    tell(`It was ${standing} in Google Calendar meanwhile, and stays so.`);
    await afterWrite(store, sourceId);
  }
}
