import { googleClient } from '#cloud/google/calendar-client.ts';
import {
  isMeantBy,
  noteUnsentEvent,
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
import type { PlanStore } from '#store/plan-store.ts';
import { afterWrite } from './calendar-sync.ts';
import { askRecurringScope, deleteFollowing } from './recurring-events.ts';

const cancel = { label: 'Cancel', value: null };

/** What the person has answered: which events go, with their tasks or without, and whether guests are told. */
interface Deletion {
  store: PlanStore;
  event: CalendarEvent;
  scope: SeriesScope;
  withTasks: boolean;
  notify: boolean;
}

/** Asks what becomes of the tasks of an event; null when the event is to stay. */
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

/** Asks whether guests hear of it; null when the event is to stay. */
function askNotifyGuests(): Promise<boolean | null> {
  return askChoice<boolean | null>('Send cancellation emails to guests?', null, [
    cancel,
    { label: 'Don’t send', value: false },
    { label: 'Send', value: true, isDefault: true },
  ]);
}

/** Deletes the events in their calendar. */
async function deleteInCalendar({
  event,
  scope,
  notify = false,
}: Pick<UnsentEvent, 'event' | 'scope' | 'notify'>): Promise<void> {
  const client = googleClient();
  const { sourceId } = event;
  const eventId = calendarEventId(event);
  if (scope === 'this') {
    await client.deleteEventNotify(sourceId, eventId, notify);
    return;
  }
  const occurrence = await client.getEvent(sourceId, eventId);
  if (scope === 'following') await deleteFollowing(sourceId, occurrence, notify);
  else await client.deleteEventNotify(sourceId, occurrence.recurringEventId ?? eventId, notify);
}

/** Notes that the events are gone, and leaves the tasks that stay without them. */
function noteDeletion(store: PlanStore, event: CalendarEvent, gone: readonly string[]): void {
  const { sourceId, title, date: from } = event;
  const pillarId = pillarOfEvent(store.data, event);
  store.noteEvent('deleted', { id: calendarEventId(event), sourceId, title, pillarId, from });
  for (const id of gone) store.unlinkEvent(id);
}

function tellFailure(error: unknown): void {
  showPlainToast(`Couldn’t delete: ${googleErrorText(error)}`, toastLifetime);
}

/** Deletes events of the plan's own calendar: one step, which can be taken back like any other. */
async function deleteOwn(deletion: Deletion): Promise<void> {
  const { store, event, withTasks } = deletion;
  const says = 'Deleted the event';
  await store.batchInTurn(says, async () => {
    store.deletion(says);
    // A task may be tied to one that only its series tells of.
    const tied = store.data.tasks.flatMap((task) => eventOfTask(store.data, task) ?? []);
    const before = new Set([...store.events, ...tied]);
    await deleteInCalendar(deletion);
    // An event of a series that was moved by itself goes by the day on which it was planned.
    const gone = [...before].map(({ id }) => id).filter((id) => !eventById(store.data, id));
    if (withTasks) store.deleteTasksOfEvent(event.id);
    noteDeletion(store, event, gone);
  });
  undoToast(store, 'Deleted');
}

/** Deletes in their calendar elsewhere what the plan does not show any more; `restore` shows it again where that fails. */
export async function sendDeletion(store: PlanStore, unsent: UnsentEvent, restore = () => {}): Promise<void> {
  const { event, gone = [] } = unsent;
  let problem: unknown;
  try {
    await deleteInCalendar(unsent);
    noteDeletion(store, event, gone);
  } catch (error) {
    problem = error;
    restore();
  }
  settleUnsentEvent(unsent, !problem);
  await afterWrite(store, event.sourceId);
  if (problem) tellFailure(problem);
}

/** Sends the deletion that still waits. */
let sendWaiting: (() => void) | undefined;

/**
 * Deletes events of a calendar elsewhere. They leave the plan at once; their calendar hears of it when the time to take
 * it back is over.
 */
function deleteElsewhere(deletion: Deletion): void {
  const { store, event, scope, withTasks, notify } = deletion;
  sendWaiting?.();
  const isGone = isMeantBy(deletion);
  const going = store.events.filter(isGone);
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
  /** Ends the waiting, and tells whether this was what ended it. */
  const settle = () => {
    if (!isWaiting) return false;
    isWaiting = false;
    document.removeEventListener('visibilitychange', onHide);
    if (sendWaiting === send) sendWaiting = undefined;
    return true;
  };
  const send = async () => {
    if (!settle()) return;
    closeToast();
    await sendDeletion(store, unsent, restore);
  };
  const onHide = () => {
    if (document.hidden) void send();
  };
  const undo = () => {
    if (!settle()) return;
    settleUnsentEvent(unsent, false);
    restore();
  };
  const closeToast = choicesToast('Deleted', [{ label: 'Undo', run: undo }], toastLifetime, send);
  sendWaiting = send;
  document.addEventListener('visibilitychange', onHide);
}

/** Deletes an event after the questions that belong to it, and lets the person take that back. Tells whether it goes. */
export async function deleteEventWithUndo(store: PlanStore, event: CalendarEvent): Promise<boolean> {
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
