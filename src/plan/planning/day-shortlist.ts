import type { DayKey } from '#foundation/basic-types.ts';
import { todayKey, weekdayOf } from '#foundation/dates.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { tasksOfDay } from '#plan/tasks/task-queries.ts';

/**
 * The few tasks that a day is for: those on its short list or, if there are none, its first ones. On work days these
 * are tasks for work, on other days personal ones. Done tasks stay, so that no other task moves up.
 */
export function dayShortlist(plan: PlanDocument, day: DayKey = todayKey()): Task[] {
  const { workDays, shortlistSize } = plan.settings;
  const suited = workDays.includes(weekdayOf(day)) ? 'work' : 'personal';
  const tasks = tasksOfDay(plan, day).filter(
    ({ status, context }) => status !== 'released' && (context === 'anytime' || context === suited),
  );
  const chosen = tasks.filter(({ shortlisted }) => shortlisted);
  return (chosen.length > 0 ? chosen : tasks).slice(0, shortlistSize);
}
