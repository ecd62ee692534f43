import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { derivedGroups } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { laterDayOf, nextInSeries, startInSeries } from '#plan/tasks/task-series.ts';

const repeatingTasks = derivedGroups(
  'tasks',
  () =>
    ({ status, repeat }) =>
      status === 'open' && repeat ? ['open'] : [],
);

/**
 * The repeating tasks that will come back on a day to come, by their time. The plan holds only the next task of each
 * series, so these are not among the tasks of that day yet.
 */
export function tasksComingBack(plan: PlanDocument, day: DayKey): Task[] {
  if (day <= todayKey()) return [];
  // The last task of a series only comes back if it is missed.
  return (repeatingTasks(plan).get('open') ?? [])
    .filter((task) => (task.scheduledFor ?? day) < day && laterDayOf(plan, task, day) === day)
    .filter((task) => nextInSeries(plan, task, day))
    .sort((a, b) => compareKeys(startInSeries(a) ?? '~', startInSeries(b) ?? '~'));
}
