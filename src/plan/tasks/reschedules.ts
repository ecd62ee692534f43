import type { DayKey } from '#foundation/basic-types.ts';
import { dateKeyOf, todayKey } from '#foundation/dates.ts';
import type { Task } from '#plan/document/task-types.ts';
import { logEvent } from '#plan/document/usage-hooks.ts';
import { repeatPinsDays } from './repeat-rules.ts';

/**
 * Whether moving a repeating task leaves the rest of its series where it is. Daily rules and those counted from
 * completion always follow the task, and rules that name their own days never do. All others follow it, unless the task
 * was due already: then the person has only put this one off. A task created today never counts as due, because it is
 * still being planned.
 */
function leavesSeries({ repeat, createdAt }: Task, day: DayKey): boolean {
  if (!repeat || repeat.unit === 'day' || repeat.from === 'completed') return false;
  const today = todayKey();
  return repeatPinsDays(repeat) || (day <= today && dateKeyOf(createdAt) < today);
}

/** Records that a task is about to move to another day, or to none (null). Call this before the task is changed. */
export function noteReschedule(task: Task, newDay: DayKey | null | undefined): void {
  const from = task.scheduledFor ?? null;
  if (newDay === undefined || newDay === from) return;
  logEvent('task_rescheduled', { from: from ?? 'none', to: newDay ?? 'none' }, { type: 'task', id: task.id });
  if (from && newDay && newDay > from) task.moves = (task.moves ?? 0) + 1;
  if (from && leavesSeries(task, from)) task.seriesDay ??= from;
}
