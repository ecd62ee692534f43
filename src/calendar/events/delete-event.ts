import { googleClient } from '#cloud/google/calendar-client.ts';
import type { Calendars } from '#cloud/google/event-calendar.ts';
import { answeredCalendars } from '#cloud/google/resumable-changes.ts';
import {
  isForgotten,
  isMeantBy,
  noteUnsentEvent,
  placeTaken,
  settleUnsentEvent,
  type UnsentEvent,
} from '#cloud/google/unsent-events.ts';
import { askChoice } from '#foundation/ui/ask-choice.ts';
import { toastLifetime } from '#foundation/ui/timings.ts';
import { choicesToast, showPlainToast, undoToast } from '#foundation/ui/toasts.ts';
import { calendarEventId, eventById, hasGuestsToTell } from '#plan/calendar/calendar-events.ts';
import { isLocalCalendarId } from '#plan/calendar/calendar-sources.ts';
import { eventOfTask } from '#plan/calendar/event-tasks.ts';
import { googleErrorText } from '#plan/calendar/google-access.ts';
import type { SeriesScope } from '#plan/calendar/series-moves.ts';
import { pillarOfEvent } from '#plan/changes/activity.ts';
import type { CalendarEvent } from '#plan/document/calendar-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { addUndoSource } from '#shell/undo.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { afterWrite } from './calendar-sync.ts';
import { askRecurringScope, deleteFollowing } from './recurring-events.ts';

const cancel = { label: 'Cancel', value: null };

/**
 * What the person has decided: which events to delete, whether to delete their tasks as well, and whether to notify
 * guests.
 */
interface Deletion {
  store: PlanStore;
  event: CalendarEvent;
  scope: SeriesScope;
  withTasks: boolean;
  notify: boolean;
}

/** Asks whether to delete the tasks of an event as well. Null if the event is to stay. */
async function askAboutTasks(tasks: readonly Task[]): Promise<'event' | 'both' | null> {
  const [first, another] = tasks;
  if (!first) return 'event';
  const count = tasks.length;
  return askChoice(
    'Delete this event?',
    another ? `${count} tasks are linked to it.` : `“${first.title}” is linked to it.`,
    [
      cancel,
      { label: 'Delete the event', value: 'event' as const },
      {
        label: another ? `Delete the event and its ${count} tasks` : 'Delete the event and its task',
        value: 'both' as const,
        isDefault: true,
      },
    ],
  );
}

/** Asks whether to notify the guests. Null if the event is to stay. */
function askNotifyGuests(): Promise<boolean | null> {
  return askChoice<boolean | null>('Send cancellation emails to guests?', null, [
    cancel,
    { label: 'Don’t send', value: false },
    { label: 'Send', value: true, isDefault: true },
  ]);
}

/** Deletes the events from their calendar. */
async function deleteInCalendar(
  { event, scope, notify = false }: Pick<UnsentEvent, 'event' | 'scope' | 'notify'>,
  client: Calendars = googleClient(),
): Promise<void> {
  const { sourceId } = event;
  const eventId = calendarEventId(event);
  if (scope === 'this') {
    await client.deleteEventNotify(sourceId, eventId, notify);
    return;
  }
  const occurrence = await client.getEvent(sourceId, eventId);
  if (scope === 'following') await deleteFollowing(sourceId, occurrence, notify, client);
  else await client.deleteEventNotify(sourceId, occurrence.recurringEventId ?? eventId, notify);
}

/** Records the deletion in the plan's history, and unlinks the tasks that stay. */
function noteDeletion(store: PlanStore, event: CalendarEvent, gone: readonly string[]): void {
  const { sourceId, title, date: from } = event;
  const pillarId = pillarOfEvent(store.data, event);
  store.noteEvent('deleted', { id: calendarEventId(event), sourceId, title, pillarId, from });
  for (const id of gone) store.unlinkEvent(id);
}

function tellFailure(error: unknown): void {
  showPlainToast(`Couldn’t delete: ${googleErrorText(error)}`, toastLifetime);
}

/** Deletes events from the plan's own calendar, as one step to undo. */
async function deleteOwn(deletion: Deletion): Promise<void> {
  const { store, event, scope, withTasks } = deletion;
  const says = 'Deleted the event';
  if (scope === 'this') store.keepLocalCopy(event.id);
  await store.batchInTurn(says, async () => {
    store.deletion(says);
    // Tasks can also be linked to events that aren't stored because they follow from the rule of their series.
    const tied = store.data.tasks.flatMap((task) => eventOfTask(store.data, task) ?? []);
    const before = new Set([...store.data.events, ...tied]);
    await deleteInCalendar(deletion);
    // An occurrence that was moved separately is identified by its originally planned day.
    const gone = [...before].map(({ id }) => id).filter((id) => !eventById(store.data, id));
    if (withTasks) store.deleteTasksOfEvent(event.id);
    noteDeletion(store, event, gone);
  });
  undoToast(store, 'Deleted');
}

/**
 * Deletes events from an outside calendar after the plan has stopped showing them. If that fails, `restore` is called
 * to show them again.
 */
export async function sendDeletion(store: PlanStore, unsent: UnsentEvent, restore = () => {}): Promise<void> {
  const { event, gone } = unsent;
  let problem: unknown;
  try {
    await deleteInCalendar(unsent, answeredCalendars(googleClient(), unsent));
    if (gone) noteDeletion(store, event, gone);
  } catch (error) {
    if (isForgotten(unsent)) {
      settleUnsentEvent(unsent, false);
      return;
    }
    problem = error;
    restore();
  }
  settleUnsentEvent(unsent, !problem);
  await afterWrite(store, event.sourceId, problem ? undefined : placeTaken(unsent));
  if (problem) tellFailure(problem);
}

/** Sends the pending deletion at once. */
let sendWaiting: (() => void) | undefined;
/** Ends when all deletions that are being sent have ended. */
let sending: Promise<unknown> = Promise.resolve();

/**
 * Sends the pending deletion, and waits until its calendar has it. A change to a series can give its events other ids,
 * by which a later deletion would not find its event.
 */
export async function sendWaitingDeletion(): Promise<void> {
  sendWaiting?.();
  await sending;
}

/**
 * Deletes events from an outside calendar. The plan stops showing them at once. The deletion is only sent when it can
 * no longer be undone.
 */
function deleteElsewhere(deletion: Deletion): void {
  const { store, event, scope, withTasks, notify } = deletion;
  sendWaiting?.();
  const isGone = isMeantBy(deletion);
  const going = store.data.events.filter(isGone);
  const days = going.filter((other) => calendarEventId(other) === calendarEventId(event));
  const [firstDay = event.date] = days.map(({ date }) => date).sort();
  const gone = going.map(({ id }) => id);
  const unsent = noteUnsentEvent({ event: { ...event }, firstDay, scope, notify, gone });
  const taken = store.takeEvents(isGone);
  if (withTasks) store.deleteTasksOfEvent(event.id);
  const tasksStep = withTasks ? store.lastUndo : undefined;

  const restore = () => {
    store.restoreEvents(taken);
    if (tasksStep) store.undoThis(tasksStep);
  };
  let isWaiting = true;
  /** Ends the time for undoing. Returns false if it had already ended. */
  const settle = () => {
    if (!isWaiting) return false;
    isWaiting = false;
    endUndo();
    document.removeEventListener('visibilitychange', onHide);
    if (sendWaiting === send) sendWaiting = undefined;
    return true;
  };
  const send = () => {
    if (!settle()) return;
    closeToast();
    sending = Promise.allSettled([sending, sendDeletion(store, unsent, restore)]);
  };
  const onHide = () => {
    if (document.hidden) send();
  };
  const undo = () => {
    if (!settle()) return false;
    settleUnsentEvent(unsent, false);
    restore();
    return true;
  };
  const closeToast = choicesToast('Deleted', [{ label: 'Undo', run: undo }], toastLifetime, send);
  sendWaiting = send;
  const endUndo = addUndoSource({
    newestAt: performance.now(),
    takeBack: () => (undo() ? { undone: 'Deleted the event' } : undefined),
  });
  document.addEventListener('visibilitychange', onHide);
}

/**
 * Deletes an event after asking the necessary questions, and offers to undo it. Returns whether the event was deleted.
 */
export async function deleteEventWithUndo(store: PlanStore, shown: CalendarEvent): Promise<boolean> {
  const event = eventById(store.data, shown.id) ?? shown;
  const what = await askAboutTasks(store.tasksOfEvent(event.id));
  if (!what) return false;
  const scope = event.seriesId ? await askRecurringScope('delete') : 'this';
  if (!scope) return false;
  const notify = hasGuestsToTell(event) ? await askNotifyGuests() : false;
  if (notify === null) return false;
  const deletion: Deletion = { store, event, scope, withTasks: what === 'both', notify };
  if (!isLocalCalendarId(event.sourceId)) {
    deleteElsewhere(deletion);
    return true;
  }
  try {
    await deleteOwn(deletion);
    return true;
  } catch (error) {
    tellFailure(error);
    return false;
  }
}
