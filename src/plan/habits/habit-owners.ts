import { recordById } from '#foundation/records.ts';
import type { Habit } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { isHabitTracking } from './habit-rules.ts';

/** What a habit belongs to: its goal, else its project, else its pillar. */
export type HabitRoot = { kind: 'goal' | 'project' | 'pillar'; id: string } | { kind: 'none'; id: null };

/** Finds what a habit belongs to. */
export function habitRoot(habit: Pick<Habit, 'goalId' | 'projectId' | 'pillarId'>): HabitRoot {
  if (habit.goalId) return { kind: 'goal', id: habit.goalId };
  if (habit.projectId) return { kind: 'project', id: habit.projectId };
  if (habit.pillarId) return { kind: 'pillar', id: habit.pillarId };
  return { kind: 'none', id: null };
}

/** The pillar of a habit: that of its goal or project, even if these have none, else its own. */
export function pillarOfHabit(
  plan: PlanDocument,
  habit: Pick<Habit, 'goalId' | 'projectId' | 'pillarId'>,
): string | null {
  const board = recordById(plan.goals, habit.goalId) ?? recordById(plan.projects, habit.projectId);
  return board ? board.pillarId : habit.pillarId;
}

/** The tracked habits filed under a goal, project or list, in order. */
export function habitsUnder(plan: PlanDocument, kind: string, id: string): Habit[] {
  const field = kind === 'goal' ? 'goalId' : kind === 'project' ? 'projectId' : 'listId';
  return plan.habits
    .filter((habit) => isHabitTracking(habit) && habit[field] === id)
    .sort((a, b) => a.order - b.order);
}
