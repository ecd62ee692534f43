import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, localDateKey, minutesNow, nowStamp, padClock, stampOf } from '#foundation/dates.ts';
import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import type { Task } from '#plan/document/task-types.ts';
import { snoozeMinutes } from '#plan/reminders/alarm-rules.ts';
import { remindedTask } from '#plan/reminders/reminded-tasks.ts';
import { remindersForDay } from '#plan/reminders/reminder-rules.ts';
import { movedAlone, seriesOf } from '#plan/tasks/task-series.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type NotificationAction, remindersPlugin } from './reminders-plugin.ts';

/**
 * A press that is older than this, in milliseconds, is recorded with its own time. A newer one counts as happening now.
 */
const justNowMs = 60_000;

/**
 * Moves a task to an hour after the press, if that is still in the future. Returns whether the task was moved. The
 * phone itself rings again at that time. A repeating task stays where it is, with the reminders of its other days.
 */
function snoozeTask(store: PlanStore, id: string, pressedAt: number): boolean {
  const until = new Date(pressedAt + snoozeMinutes * 60_000);
  if (until.getTime() <= Date.now() || recordById(store.data.tasks, id)?.repeat) return false;
  return store.batch('Snoozed the reminder', () => {
    const hasMoved = store.pushTaskWith(id, localDateKey(until), padClock(minutesNow(until)));
    if (hasMoved) store.updateTask(id, { remindAt: null, remindOffset: null, remindRule: null });
    return hasMoved;
  });
}

function moveToNextDay(store: PlanStore, id: string, pressedAt: number): void {
  const pressedOn = localDateKey(new Date(pressedAt));
  const next = addDays(pressedOn, 1);
  const label = 'Moved to tomorrow';
  const old = recordById(store.data.tasks, id);
  const before = old?.remindAt;
  // As with a reminder that is put off, the series keeps its days.
  const movedDay = old && movedAlone(old, next);
  store.batch(label, () => {
    store.moveToDay([id], next, label);
    const task = recordById(store.data.tasks, id);
    if (!task) return;
    if (task.scheduledFor === next) store.updateTask(id, { movedDay });
    const { remindRule = null, scheduledStart } = task;
    // A move ends a reminder without a rule if the task has a start. One that was put off is at the start, which moves
    // along with it, or after it, and isn't meant for tomorrow.
    const isOwn = before && !remindRule && scheduledStart && before.slice(11) < scheduledStart;
    const remindAt = task.remindAt ?? (isOwn ? before : null);
    if (!remindAt || remindAt.slice(0, 10) > pressedOn) return;
    store.updateTask(id, { remindAt: next + remindAt.slice(10), remindRule });
  });
}

/** The task that "Done" has completed on a notification about a task: that one, or a later one of its series. */
function lastDone({ data }: PlanStore, id: string): Task | undefined {
  const task = recordById(data.tasks, id);
  if (task?.status !== 'done') return undefined;
  const done = seriesOf(data, task).filter(({ status }) => status === 'done');
  return sortedBy(done, ({ doneAt }) => doneAt ?? '', compareKeys).at(-1);
}

/** Applies a press to a task, and returns whether the task has changed. */
function pressForTask(store: PlanStore, { action, objectId, at }: NotificationAction): boolean {
  if (action === 'undo') {
    const done = lastDone(store, objectId);
    if (done) store.toggleTaskDone(done.id);
    return done !== undefined;
  }
  const id = remindedTask(store.data, objectId, new Date(at))?.id;
  if (!id) return false;
  switch (action) {
    case 'done':
      return store.completeReminded(id, Date.now() - at > justNowMs ? new Date(at) : undefined);
    case 'snooze':
      return snoozeTask(store, id, at);
    case 'tomorrow':
      moveToNextDay(store, id, at);
      return true;
    default:
      return false;
  }
}

const eveningMs = 6 * 3_600_000;

/** The day for which a press on a habit is meant. Soon after midnight, that is still the evening when it reminded. */
function pressedDay({ data }: PlanStore, { objectId, at }: NotificationAction): DayKey {
  const since = nowStamp(new Date(at - eveningMs));
  const evening = since.slice(0, 10);
  const hasReminded = remindersForDay(data, evening).some(
    ({ kind, objectId: id, fireAt }) =>
      kind === 'habit' && id === objectId && stampOf(evening, fireAt) >= since,
  );
  return hasReminded ? evening : localDateKey(new Date(at));
}

/** Applies a press to a habit, and returns whether the habit has changed. */
function pressForHabit(store: PlanStore, press: NotificationAction): boolean {
  const { action, objectId: id } = press;
  const day = pressedDay(store, press);
  const isWanted = action === 'done';
  if (!isWanted && action !== 'undo') return false;
  if (!recordById(store.data.habits, id) || store.isHabitMarked(id, day) === isWanted) return false;
  store.setHabitState(id, isWanted ? 'done' : 'unknown', day);
  return true;
}

const pressesByKind: Readonly<Record<string, (store: PlanStore, press: NotificationAction) => boolean>> = {
  task: pressForTask,
  followup: pressForTask,
  habit: pressForHabit,
};

/** Applies presses on notifications in chronological order. Returns how many of them have changed the plan. */
export function applyNotificationActions(store: PlanStore, actions: readonly NotificationAction[]): number {
  return actions
    .toSorted((one, other) => one.at - other.at)
    .filter((press) => pressesByKind[press.kind]?.(store, press)).length;
}

/** Applies the presses on this phone since the last call. Returns how many of them have changed the plan. */
export async function takePendingActions(store: PlanStore): Promise<number> {
  // A hidden page may be closed before it has saved anything.
  if (document.hidden) return 0;
  try {
    const { actions } = (await remindersPlugin()?.takeActions()) ?? { actions: [] };
    return applyNotificationActions(store, actions);
  } catch {
    // The phone keeps them for the next call.
    return 0;
  }
}
