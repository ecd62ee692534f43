import type { DayKey } from '#foundation/basic-types.ts';
import { dateKeyOf, todayKey } from '#foundation/dates.ts';
import type { Task } from '#plan/document/task-types.ts';
import { logEvent } from '#plan/document/usage-hooks.ts';
import { repeatPinsDays } from './repeat-rules.ts';

/**
 * Whether a repeating task moves by itself, while its series stays where it is. One that names its day never follows a
 * task. Any other does, unless the task was due: then it was only put off. One that was made today is still being planned.
 */
function leavesSeries({ repeat, createdAt }: Task, day: DayKey): boolean {
  if (!repeat || repeat.unit === 'day' || repeat.from === 'completed') return false;
  const today = todayKey();
  return repeatPinsDays(repeat) || (day <= today && dateKeyOf(createdAt) < today);
}

/** Notes that a task moves to another day; called before it does, with null for no day. */
export function noteReschedule(task: Task, newDay: DayKey | null | undefined): void {
  const from = task.scheduledFor ?? null;
  if (newDay === undefined || newDay === from) return;
  logEvent('task_rescheduled', { from: from ?? 'none', to: newDay ?? 'none' }, { type: 'task', id: task.id });
  if (from && newDay && newDay > from) task.moves = (task.moves ?? 0) + 1;
  if (from && leavesSeries(task, from)) task.seriesDay ??= from;
}
