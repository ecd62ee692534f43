import type { DayKey } from '#foundation/basic-types.ts';
import { plural } from '#foundation/text.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { isOffCalendar, tasksByDay } from '#plan/tasks/task-queries.ts';

/** Whether a task is planned for a day, but without a time. */
export function isUntimedOn({ scheduledFor, scheduledStart, status }: Task, day: DayKey): boolean {
  return scheduledFor === day && !scheduledStart && status !== 'released';
}

/** The untimed tasks of a day that are shown in a place, which is the calendar by default. */
export function untimedTasksOfDay(plan: PlanDocument, day: DayKey, place = 'calendar'): Task[] {
  return (tasksByDay(plan).get(day) ?? []).filter(
    (task) => isUntimedOn(task, day) && !isOffCalendar(plan, task, place),
  );
}

/** The number of open tasks, or of completed ones if none are open. */
export function taskCountText(tasks: readonly Task[]): string {
  const open = tasks.filter(({ status }) => status !== 'done').length;
  return open > 0 ? plural(open, 'task') : `${tasks.length} done`;
}
