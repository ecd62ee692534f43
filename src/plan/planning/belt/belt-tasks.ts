import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dateKeyOf, daysBetween } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { derived } from '#plan/document/derived.ts';
import type { Task } from '#plan/document/task-types.ts';
import { isTaskHiddenInView } from '#plan/lists/lists-on-pages.ts';
import { storedImpact } from '#plan/tasks/impact.ts';
import { openTasks } from '#plan/tasks/task-queries.ts';
import type { BeltBasis, BeltImpact } from './belt-settings.ts';

/** The open tasks that are on the belt. */
export const beltTasks = derived((plan): readonly Task[] =>
  openTasks(plan, 'belt').filter(({ reviewOff }) => !reviewOff),
);

/** The tasks that are in Someday, the crate at the far end of the belt. */
export const beltSomedayTasks = derived((plan): readonly Task[] =>
  openTasks(plan, 'belt').filter(({ reviewOff }) => reviewOff),
);

/** The open tasks that have a deadline, the next one first, including those in Someday. */
export const tasksWithDeadline = derived((plan): readonly (Task & { deadline: DayKey })[] =>
  openTasks(plan, 'belt')
    .filter((task): task is Task & { deadline: DayKey } => Boolean(task.deadline))
    .sort((a, b) => compareKeys(a.deadline, b.deadline)),
);

/** The tasks that were done on a day, the last one first. They are in the crate at the near end of the belt. */
export const doneTodayTasks = derived((plan, today: DayKey): readonly Task[] => {
  // In no time zone is the day more than one day away from the day in `doneAt`.
  const dayBefore = addDays(today, -1);
  const doneOn = ({ status, doneAt }: Task) =>
    status === 'done' && doneAt && doneAt >= dayBefore ? dateKeyOf(doneAt) : undefined;
  return plan.tasks
    .filter((task) => doneOn(task) === today && !isTaskHiddenInView(plan, task, 'belt'))
    .sort((a, b) => compareKeys(b.doneAt ?? '', a.doneAt ?? ''));
});

/** The date that determines a task's place, if it has one. */
export function beltDateOf(task: Pick<Task, 'deadline' | 'scheduledFor'>, basis: BeltBasis): DayKey | null {
  return (basis === 'due' ? task.deadline : task.scheduledFor) || null;
}

/** How many days away a date is; negative when it has passed. */
export function beltDaysUntil(date: DayKey | null, today: DayKey): number | null {
  return date ? daysBetween(today, date) : null;
}

// Older plans may contain other values.
const isImpact = (stored: string) => stored === 'high' || stored === 'medium' || stored === 'low';

/** The row of a task. Unlike elsewhere, a task whose impact nobody has chosen has none here. */
export function beltImpactOf(task: Pick<Task, 'impact' | 'priority'>): BeltImpact {
  const stored = storedImpact(task);
  return stored !== null && isImpact(stored) ? stored : 'none';
}
