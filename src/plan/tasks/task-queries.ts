import type { DayKey } from '#foundation/basic-types.ts';
import { addDays, dateKeyOf, daysBetween, todayKey, weekDates } from '#foundation/dates.ts';
import { compareKeys } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import { computed } from '#foundation/signals.ts';
import { derivedGroups } from '#plan/document/derived.ts';
import { defaultStages } from '#plan/document/plan-constants.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Stage, Task } from '#plan/document/task-types.ts';
import { goalOfTask } from '#plan/goals/pillars.ts';
import { isArchivedItem, isTaskHiddenInView } from '#plan/lists/lists-on-pages.ts';

/** Whether a task waits for somebody or is something to do. The retired kind "decision" counts as something to do. */
export function taskKind(task: Pick<Task, 'kind'>): 'waiting' | 'action' {
  return task.kind === 'waiting' ? 'waiting' : 'action';
}

/** Whether a task still waits on somebody. */
export function isWaiting(task: Pick<Task, 'kind' | 'status'>): boolean {
  return taskKind(task) === 'waiting' && task.status === 'open';
}

/** Whether the day of an open task has passed. A task that waits for somebody is never late. */
export function isLateTask({ status, kind, scheduledFor }: Task): boolean {
  return status === 'open' && kind !== 'waiting' && scheduledFor !== null && scheduledFor < todayKey();
}

/** Whether the person waited for has been quiet for too long. */
export function isGhosting(task: Task, day: DayKey = todayKey()): boolean {
  const { waiting } = task;
  return isWaiting(task) && !!waiting && daysBetween(waiting.since, day) >= waiting.ghostAfterDays;
}

/** The open tasks whose people have been quiet for too long. */
export function ghostingTasks(plan: PlanDocument, day: DayKey = todayKey()): Task[] {
  return openTasks(plan).filter((task) => isGhosting(task, day));
}

/** The workflow statuses of the plan, in order. */
export function taskStages(plan: PlanDocument): Stage[] {
  const { stages } = plan.settings;
  return [...(stages?.length ? stages : defaultStages)].sort((a, b) => a.order - b.order);
}

/** The workflow status of a task, or null. */
export function taskStage(plan: PlanDocument, task: Pick<Task, 'stageId'>): Stage | null {
  return (task.stageId && taskStages(plan).find(({ id }) => id === task.stageId)) || null;
}

/** What the time spent on a task serves: reaching a goal, the upkeep of something, or nothing in particular. */
export function taskServes(
  plan: PlanDocument,
  task: Pick<Task, 'goalId' | 'listId' | 'pillarId'>,
): 'advancing' | 'upkeep' | 'unsorted' {
  const goal = recordById(plan.goals, goalOfTask(plan, task));
  if (goal && goal.status !== 'maintaining') return 'advancing';
  return goal || task.pillarId ? 'upkeep' : 'unsorted';
}

/** Whether a task is archived with its list or goal, or its list is for someday. Open ones are on few pages then. */
export function isPutAway(plan: PlanDocument, task: Pick<Task, 'goalId' | 'listId'>): boolean {
  const list = recordById(plan.lists, task.listId);
  return list?.someday === true || isArchivedItem(plan, task, list);
}

/**
 * Whether a task is kept out of a calendar. What was done stays on its day there, even if its list was archived since.
 */
export function isOffCalendar(plan: PlanDocument, task: Task, place = 'calendar'): boolean {
  return (task.status === 'open' && isPutAway(plan, task)) || isTaskHiddenInView(plan, task, place);
}

/**
 * Whether a task is kept out of a place: a page such as "today", or "view:<id>" for a view of the person's own. Tasks
 * that are archived, and those of Someday lists, are shown nowhere. One without a list and a goal is shown everywhere.
 */
export function isHiddenForPlace(
  plan: PlanDocument,
  task: Pick<Task, 'goalId' | 'listId'>,
  place = 'tasks',
): boolean {
  if (!task.listId && !task.goalId) return false;
  return isPutAway(plan, task) || isTaskHiddenInView(plan, task, place);
}

/**
 * Makes a test for whether a task is shown in all of these places, to be used on many tasks. Tasks with the same list
 * and goal share one answer. The test is valid until something changes that it has read.
 */
export function shownInPlaces(plan: PlanDocument, ...places: readonly string[]): (task: Task) => boolean {
  const known = new Map<string, boolean>();
  return (task) => {
    const home = `${task.listId} ${task.goalId}`;
    let isShown = known.get(home);
    if (isShown === undefined) {
      // Copied, because `computed` may ask again after the task was filed elsewhere.
      const { listId, goalId } = task;
      isShown = computed(() => !places.some((place) => isHiddenForPlace(plan, { listId, goalId }, place)));
      known.set(home, isShown);
    }
    return isShown;
  };
}

const openTasksIn = derivedGroups('tasks', (plan, place: string) => {
  const isShown = shownInPlaces(plan, place);
  return (task) => (task.status === 'open' && isShown(task) ? [true] : []);
});

/** The open tasks that a place shows. */
export function openTasks(plan: PlanDocument, place = 'tasks'): readonly Task[] {
  return openTasksIn(plan, place).get(true) ?? [];
}

/** Those of some tasks that are open now, as they are now, for a press on a button that was drawn before. */
export function stillOpen(plan: PlanDocument, tasks: readonly Pick<Task, 'id'>[]): Task[] {
  return tasks
    .flatMap(({ id }) => recordById(plan.tasks, id) ?? [])
    .filter(({ status }) => status === 'open');
}

/** The tasks planned for each day, in the order of the plan. Tasks without a day are under null. */
export const tasksByDay = derivedGroups('tasks', () => ({ scheduledFor }): (DayKey | null)[] => [
  scheduledFor,
]);

/** The tasks by the day of their deadline. */
export const tasksByDeadline = derivedGroups('tasks', () => ({ deadline }): (DayKey | null | undefined)[] => [
  deadline,
]);

/** The tasks of a day that a place shows, done and released ones too: by their start, then untimed ones in order. */
export function tasksOfDay(plan: PlanDocument, day: DayKey, place = 'today'): Task[] {
  // Sorts after every time of day.
  const start = (task: Task) => task.scheduledStart || '~';
  return (tasksByDay(plan).get(day) ?? [])
    .filter((task) => !isHiddenForPlace(plan, task, place))
    .sort((a, b) => compareKeys(start(a), start(b)) || (a.scheduledStart ? 0 : a.order - b.order));
}

/** The tasks of the seven days from a week's start that a place shows, in the order of the plan. */
export function tasksOfWeek(plan: PlanDocument, weekStart: DayKey, place = 'week'): Task[] {
  const days = new Set<DayKey | null>(weekDates(weekStart));
  return plan.tasks.filter((task) => days.has(task.scheduledFor) && !isHiddenForPlace(plan, task, place));
}

/** The open tasks that were created at least `minimumDays` days ago, oldest first. */
export function staleTasks(plan: PlanDocument, minimumDays = 14): { task: Task; days: number }[] {
  const today = todayKey();
  return openTasks(plan)
    .filter((task) => !isWaiting(task))
    .map((task) => ({ task, days: daysBetween(dateKeyOf(task.createdAt), today) }))
    .filter(({ days }) => days >= minimumDays)
    .sort((a, b) => b.days - a.days);
}

/** How many open tasks were planned for a day that has passed; those resting in Someday do not count. */
export function overdueCount(plan: PlanDocument, day: DayKey = todayKey()): number {
  return openTasks(plan, 'today').filter(
    ({ reviewOff, scheduledFor }) => !reviewOff && !!scheduledFor && scheduledFor < day,
  ).length;
}

/** The day that "out a couple of days" means. */
export function soonDay(day: DayKey = todayKey()): DayKey {
  return addDays(day, 2);
}
