import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, todayKey } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { derivedGroups } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { laterDayOf, startInSeries } from '#plan/tasks/task-series.ts';

const repeatingTasks = derivedGroups(
  'tasks',
  () =>
    ({ status, repeat }) =>
      status === 'open' && repeat ? ['open'] : [],
);

/** Whether a task comes back on a day to come. If it ends when it was done some times, it is expected to be done each time. */
function comesBackOn(plan: PlanDocument, task: Task, day: DayKey): boolean {
  const { scheduledFor, repeat, seriesDone = 0 } = task;
  if (!scheduledFor || scheduledFor >= day || laterDayOf(plan, task, day) !== day) return false;
  if (!repeat?.count) return true;
  let last = [scheduledFor, todayKey()].sort().at(-1);
  for (let times = seriesDone + 1; times < repeat.count && last && last < day; times++) {
    last = laterDayOf(plan, task, addDays(last, 1));
  }
  return last === day;
}

/**
 * The repeating tasks that will come back on a day to come, by their time. The plan holds only the next task of each
 * series, so these are not among the tasks of that day yet.
 */
export function tasksComingBack(plan: PlanDocument, day: DayKey): Task[] {
  if (day <= todayKey()) return [];
  return (repeatingTasks(plan).get('open') ?? [])
    .filter((task) => comesBackOn(plan, task, day))
    .sort((a, b) => compareKeys(startInSeries(a) ?? '~', startInSeries(b) ?? '~'));
}
