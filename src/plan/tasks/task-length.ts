import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { taskKind } from './task-queries.ts';

const usualMinutes = 30;

/** The estimate that new tasks start with, in minutes. */
export function defaultEstimate(plan: PlanDocument): number {
  const minutes = plan.settings.defaultEstimateMin;
  if (typeof minutes !== 'number' || !Number.isFinite(minutes)) return usualMinutes;
  return Math.min(24 * 60, Math.max(5, Math.round(minutes)));
}

/** How many minutes a task is assumed to take, also when it has no estimate. */
export function taskMinutes(task: Pick<Task, 'estimateMin'>): number {
  return task.estimateMin > 0 ? task.estimateMin : usualMinutes;
}

/** Whether the minutes of a task count as planned time. Those of waiting and released tasks do not. */
export function isActionTask(task: Pick<Task, 'kind' | 'status'>): boolean {
  return taskKind(task) === 'action' && task.status !== 'released';
}

/** The planned time of some tasks, in minutes. */
export function actionMinutes(tasks: readonly Task[]): number {
  return tasks.filter(isActionTask).reduce((sum, task) => sum + task.estimateMin, 0);
}
