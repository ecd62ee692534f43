import { recordById } from '#foundation/records.ts';
import { derived, derivedGroups } from '#plan/document/derived.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { isActiveGoal, sortedGoals } from '#plan/goals/goal-categories.ts';
import { goalOfTask } from '#plan/goals/pillars.ts';
import { isHabitTracking } from '#plan/habits/habit-rules.ts';
import { goalsOfHabit, goalsOfTask, goalsServedByList, uniqueIds } from '#plan/links/record-links.ts';

/**
 * Returns a function that names the goals that a task works towards: those linked to it, and those that its list serves
 * or belongs to.
 */
export function goalsWorkedFor({ lists }: Pick<PlanDocument, 'lists'>): (task: Task) => string[] {
  const goalsByList = new Map(
    lists.map((list) => [list.id, [...goalsServedByList(list), list.goalId ?? '']] as const),
  );
  return (task) => uniqueIds([...goalsOfTask(task), ...(goalsByList.get(task.listId) ?? [])]);
}

const goalsOfTaskIn = derived(goalsWorkedFor);

/** The goals under which a task is found: all that it works towards, and that of its project. */
export function goalsToFindTask(plan: PlanDocument, task: Task): string[] {
  return uniqueIds([...goalsOfTaskIn(plan)(task), goalOfTask(plan, task)]);
}

const tasksByGoal = derivedGroups('tasks', goalsWorkedFor);

const openTasksByGoal = derivedGroups('tasks', (plan) => {
  const goalsOf = goalsWorkedFor(plan);
  return (task) => (task.status === 'open' ? goalsOf(task) : []);
});

/** The tasks that work towards a goal, done and released ones too. */
export function goalTasks(plan: PlanDocument, goal: Pick<Goal, 'id'>): readonly Task[] {
  return tasksByGoal(plan).get(goal.id) ?? [];
}

/** The open tasks that work towards a goal. */
export function goalOpenTasks(plan: PlanDocument, goal: Pick<Goal, 'id'>): readonly Task[] {
  return openTasksByGoal(plan).get(goal.id) ?? [];
}

/** The habits that are tracked for a goal. */
export function goalTrackingHabits(plan: PlanDocument, goal: Pick<Goal, 'id'>): Habit[] {
  return plan.habits.filter((habit) => isHabitTracking(habit) && goalsOfHabit(habit).includes(goal.id));
}

/** The active goals of a pillar, in order. */
export function pillarGoals(plan: PlanDocument, pillarId: string): Goal[] {
  return plan.goals
    .filter((goal) => goal.pillarId === pillarId && isActiveGoal(goal))
    .sort((a, b) => a.order - b.order);
}

/** The goals of a pillar that are active, kept for someday or achieved, in that order. */
export function goalsOfPillar(plan: PlanDocument, pillarId: string): Goal[] {
  return sortedGoals(plan).filter((goal) => goal.pillarId === pillarId);
}

/** Whether a task advances an active goal, not one that is only maintained. */
export function advancesGoal(plan: PlanDocument, task: Pick<Task, 'goalId' | 'listId'>): boolean {
  const goal = recordById(plan.goals, goalOfTask(plan, task));
  return goal !== undefined && isActiveGoal(goal);
}
