import { compareKeys, sortedBy } from '#foundation/ordering.ts';
import { recordById } from '#foundation/records.ts';
import type { Energy, Pillar, Project } from '#plan/document/goal-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { pillarIdsOf } from '#plan/links/record-links.ts';

/** The hours a week that an energy level stands for. */
const energyHours: Readonly<Record<Energy, number>> = { none: 0, low: 2, medium: 5, high: 10 };

/** The plan's pillars in order. This sorts the plan's own array. */
export function sortedPillars(plan: PlanDocument): Pillar[] {
  return plan.pillars.sort((a, b) => a.order - b.order);
}

/** The plan's pillars in order, with the one for unsorted items last. */
export function pillarsInOrder(plan: PlanDocument): Pillar[] {
  return sortedBy(sortedPillars(plan), ({ system }) => Number(system === 'unassigned'), compareKeys);
}

/** The pillar with an id. */
export function pillarById(plan: PlanDocument, id: string | null | undefined): Pillar | undefined {
  return recordById(plan.pillars, id);
}

/** The id of a pillar if the person made that pillar, else null. */
export function userPillarId(plan: PlanDocument, id: string | null | undefined): string | null {
  const pillar = pillarById(plan, id);
  return pillar && !pillar.system ? pillar.id : null;
}

/** The ids of all pillars that belong to a pillar; at present only its own. */
export function pillarFamily(_plan: PlanDocument, id: string): string[] {
  return [id];
}

/** The hours a week that a pillar is meant to get. */
export function pillarWeeklyTarget(pillar: Pick<Pillar, 'targetHoursPerWeek' | 'desiredEnergy'>): number {
  return pillar.targetHoursPerWeek ?? energyHours[pillar.desiredEnergy];
}

/** How satisfied the person is with a pillar. */
export function pillarRating(
  _plan: PlanDocument,
  pillar: Pick<Pillar, 'satisfaction'>,
): { kind: 'unrated' } | { kind: 'uniform'; value: number } {
  const value = pillar.satisfaction ?? undefined;
  return value === undefined ? { kind: 'unrated' } : { kind: 'uniform', value };
}

/** Whether a pillar is neither good nor bad and gets little, though it is meant to get something. */
export function isDriftingPillar(
  pillar: Pick<Pillar, 'stance' | 'satisfaction' | 'energy' | 'desiredEnergy'>,
): boolean {
  return (
    pillar.stance !== 'deferred' &&
    pillar.stance !== 'untracked' &&
    pillar.satisfaction === 3 &&
    pillar.desiredEnergy !== 'none' &&
    energyHours[pillar.energy] <= energyHours.low
  );
}

/** How far a pillar's rating is below the one that the person wants. */
export function satisfactionGap(pillar: Pick<Pillar, 'satisfaction' | 'desiredSatisfaction'>): number {
  const { satisfaction, desiredSatisfaction } = pillar;
  return satisfaction && desiredSatisfaction ? desiredSatisfaction - satisfaction : 0;
}

/** The project of a task's list. */
export function projectOfTask(plan: PlanDocument, task: Pick<Task, 'listId'>): Project | undefined {
  return recordById(plan.projects, recordById(plan.lists, task.listId)?.projectId);
}

/**
 * The goal that a task belongs to, directly or through its list. A goal stored in the task itself may no longer exist.
 */
export function goalOfTask(plan: PlanDocument, task: Pick<Task, 'goalId' | 'listId'>): string | null {
  if (task.goalId) return task.goalId;
  const served = recordById(plan.goals, recordById(plan.lists, task.listId)?.servesGoalId);
  return served?.id ?? projectOfTask(plan, task)?.goalId ?? null;
}

/**
 * The pillar to which a task belongs: that of its goal, else its own, else that of its list. A goal without a pillar of
 * the person's making only decides if the task has none either.
 */
export function resolveTaskPillar(
  plan: PlanDocument,
  task: Pick<Task, 'goalId' | 'listId' | 'pillarId'>,
): string | null {
  const goal = recordById(plan.goals, task.goalId);
  if (goal && (userPillarId(plan, goal.pillarId) || !userPillarId(plan, task.pillarId))) return goal.pillarId;
  if (task.pillarId) return task.pillarId;
  const list = recordById(plan.lists, task.listId);
  if (!list) return null;
  // The first record that the list is linked to decides, even if it has no pillar.
  if (list.pillarId) return list.pillarId;
  const goalId = list.goalId ?? list.servesGoalId;
  const tied = goalId ? recordById(plan.goals, goalId) : recordById(plan.projects, list.projectId);
  return tied?.pillarId ?? null;
}

/**
 * The pillar that a list belongs to, directly or through its goal or project; null unless the person made that pillar.
 */
export function pillarOfList(plan: PlanDocument, listId: string | null | undefined): string | null {
  const list = recordById(plan.lists, listId);
  if (!list) return null;
  const first =
    list.pillarIds?.find(Boolean) ??
    list.pillarId ??
    recordById(plan.goals, list.goalId)?.pillarId ??
    recordById(plan.goals, list.servesGoalId)?.pillarId ??
    recordById(plan.projects, list.projectId)?.pillarId;
  return userPillarId(plan, first);
}

/** Whether a list's tasks count for no pillar. */
export function isListOffBalance(plan: PlanDocument, listId: string | null | undefined): boolean {
  return recordById(plan.lists, listId)?.offBalance === true;
}

/** Whether a task counts for no pillar. */
export function isOffBalanceTask(plan: PlanDocument, task: Pick<Task, 'listId'>): boolean {
  return isListOffBalance(plan, task.listId);
}

/** Whether a calendar's events count for no pillar. */
export function isSourceOffBalance(plan: PlanDocument, sourceId: string): boolean {
  return recordById(plan.calendar?.sources, sourceId)?.offBalance === true;
}

/** Makes a function that returns the id of a pillar if the plan has it, else null. */
export function pillarResolver(plan: PlanDocument): (id: string | null | undefined) => string | null {
  return (id) => pillarById(plan, id)?.id ?? null;
}

/** The pillars of the person's own making, in order. */
export function userPillars(plan: PlanDocument): Pillar[] {
  return plan.pillars.filter(({ system }) => !system).sort((a, b) => a.order - b.order);
}

/** Whether an id belongs to no pillar that the person made. */
export function isNotUserPillar(plan: PlanDocument, id: string | null | undefined): boolean {
  return userPillarId(plan, id) === null;
}

/** The pillars of a task: its own, else that of its goal, else that of its list. */
export function pillarsOfTask(
  plan: PlanDocument,
  task: Pick<Task, 'goalId' | 'listId' | 'pillarId' | 'pillarIds'>,
): string[] {
  const own = pillarIdsOf(task);
  if (own.length) return own;
  const pillar = resolveTaskPillar(plan, task) ?? pillarOfList(plan, task.listId);
  return pillar ? [pillar] : [];
}
