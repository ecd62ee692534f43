import type { BoardRef, DayKey } from '#foundation/basic-types.ts';
import { nowStamp } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { boardRecord, rootOfTask } from '#plan/lists/board-reads.ts';
import { isPutOff, rederiveReminder } from './task-reminders.ts';

/** Whether tasks notify when neither the task nor its board has a setting for that. */
export function taskNotificationsDefault(plan: PlanDocument): boolean {
  return plan.settings.reminders?.tasks !== false;
}

/** A board's own setting for whether its tasks notify, if it has one. */
export function ownNotify(plan: PlanDocument, root: BoardRef | undefined): boolean | undefined {
  const notify = boardRecord(plan, root)?.notify;
  return typeof notify === 'boolean' ? notify : undefined;
}

/** Whether the tasks of a board notify. */
export function boardNotifies(plan: PlanDocument, root: BoardRef | undefined): boolean {
  return ownNotify(plan, root) ?? taskNotificationsDefault(plan);
}

/** Whether a task notifies when it starts. */
export function taskNotifies(plan: PlanDocument, task: Pick<Task, 'goalId' | 'listId' | 'notify'>): boolean {
  return typeof task.notify === 'boolean' ? task.notify : boardNotifies(plan, rootOfTask(plan, task));
}

/**
 * The reminder fields that change when a task has got another day or start. `before` is its earlier day.
 *
 * A reminder replaces the notification at the start. So it is removed if it is over after the move, or if it was only
 * meant for the earlier day, like one that was put off by an hour. Its rule stays, for the next move and the next
 * occurrences. Another time that was chosen in place of the rule's for that day stays while the task is on it.
 */
export function movedReminder(
  plan: PlanDocument,
  task: Parameters<typeof rederiveReminder>[0] & Parameters<typeof taskNotifies>[1],
  before: DayKey | null = null,
): Pick<Partial<Task>, 'remindAt' | 'remindOffset'> {
  const isChosen = task.scheduledFor === before && task.remindRule?.at !== 'start' && isPutOff(task);
  const fields = (!isChosen && rederiveReminder(task)) || {};
  const { remindAt, scheduledFor: day, scheduledStart: start } = { ...task, ...fields };
  const now = nowStamp();
  if (!remindAt || !day || !start || `${day}T${start}` <= now || !taskNotifies(plan, task)) return fields;
  const remindDay = remindAt.slice(0, 10);
  const isOfEarlierDay = !('remindAt' in fields) && before !== null && before <= remindDay && remindDay < day;
  return remindAt <= now || isOfEarlierDay ? { ...fields, remindAt: null } : fields;
}
