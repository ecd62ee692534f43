import type { DayKey } from '#foundation/basic-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { logEvent } from '#plan/document/usage-hooks.ts';

/** Records that a task is about to move to another day, or to none (null). Call this before the task is changed. */
export function noteReschedule(task: Task, newDay: DayKey | null | undefined): void {
  const from = task.scheduledFor ?? null;
  if (newDay === undefined || newDay === from) return;
  logEvent('task_rescheduled', { from: from ?? 'none', to: newDay ?? 'none' }, { type: 'task', id: task.id });
  if (from && newDay && newDay > from) task.moves = (task.moves ?? 0) + 1;
}
