import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, monthEnd, monthStart, todayKey } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { derivedGroups } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { nextRepeatDate } from '#plan/tasks/repeat-rules.ts';
import { nextInSeries, nextTasks, startInSeries } from '#plan/tasks/task-series.ts';

/** The days of a month, all after today, on which a task will come back. */
function returnsInMonth(plan: PlanDocument, task: Task, month: DayKey, today: DayKey): DayKey[] {
  const { status, scheduledFor, repeat, seriesDone = 0 } = task;
  if (!repeat || status !== 'open' || !scheduledFor || repeat.from === 'completed') return [];
  const soonest = addDays(scheduledFor > today ? scheduledFor : today, 1);
  // Those of a series that ends after some times have to be counted from the next one.
  const next = nextInSeries(plan, task, repeat.count || soonest > month ? soonest : month);
  if (!next) return [];
  const last = repeat.until && repeat.until < monthEnd(month) ? repeat.until : monthEnd(month);
  let left = repeat.count ? repeat.count - seriesDone - 1 : Number.POSITIVE_INFINITY;
  const days: DayKey[] = [];
  for (let day: DayKey | null = next.date; day && day <= last && left > 0; left -= 1) {
    if (day >= month && day >= soonest) days.push(day);
    day = nextRepeatDate(next.rule, day);
  }
  return days;
}

const returnsByDay = derivedGroups(
  'tasks',
  (plan, month: DayKey, today: DayKey) => (task) => returnsInMonth(plan, task, month, today),
);

/**
 * The repeating tasks that will come back on a day to come, with that day and their time, sorted by it. The plan holds only
 * the next task of each series, so these are not among the tasks of that day yet.
 */
export function tasksComingBack(plan: PlanDocument, day: DayKey): Task[] {
  const today = todayKey();
  if (day <= today) return [];
  const next = nextTasks(plan);
  return (returnsByDay(plan, monthStart(day), today).get(day) ?? [])
    .filter(({ id }) => !next.get(id)?.length)
    .map((task) => ({ ...task, scheduledFor: day, scheduledStart: startInSeries(task) }))
    .sort((a, b) => compareKeys(a.scheduledStart ?? '~', b.scheduledStart ?? '~'));
}
