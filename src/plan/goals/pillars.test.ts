/*
 * Checks how tasks and lists find their pillar and goal through the records they are linked to,
 * and when a pillar counts as drifting. Most tests share one plan, whose lists are replaced as
 * they go; the last one builds its own.
 */
import { expect, test } from 'vitest';
import { makeGoal, makeList, makePillar, makePlan, makeProject, makeTask } from '#kit/plans.ts';
import type { PlanList } from '#plan/document/board-types.ts';
import { goalOfTask, isDriftingPillar, pillarOfList, pillarsOfTask, resolveTaskPillar } from './pillars.ts';

const plan = makePlan({
  pillars: [makePillar('Health'), makePillar('Home'), makePillar('System', { system: 'all' })],
  goals: [makeGoal('Run', { pillarId: 'p-health' }), makeGoal('Loose')],
  projects: [makeProject('Build', { goalId: 'g-run' })],
  lists: [],
});
/**
 * Each call replaces the plan's only list under the same id, so a task made earlier then resolves
 * through the newest list. Expectations about a task must come before the next call.
 */
const onList = (fields: Partial<PlanList>) => {
  plan.lists = [makeList('List', fields)];
  return makeTask('Task', { listId: 'l-list' });
};

test('the goal of a task decides its pillar, then the task itself, then what its list is tied to first', () => {
  const task = onList({ pillarId: 'p-home' });
  expect(resolveTaskPillar(plan, { ...task, goalId: 'g-run', pillarId: 'p-home' })).toBe('p-health');
  // A goal without a pillar still decides when the task has none of its own, so the list's
  // `p-home` is not reached.
  expect(resolveTaskPillar(plan, { ...task, goalId: 'g-loose' })).toBeNull();
  expect(resolveTaskPillar(plan, { ...task, goalId: 'gone', pillarId: 'p-health' })).toBe('p-health');
  expect(resolveTaskPillar(plan, task)).toBe('p-home');
  // The list's goal is found but has no pillar, and the search stops there without trying the
  // project.
  expect(resolveTaskPillar(plan, onList({ goalId: 'g-loose', projectId: 'pr-build' }))).toBeNull();
  expect(resolveTaskPillar(plan, onList({ servesGoalId: 'g-run' }))).toBe('p-health');
  // Only the project's own pillar is read; its goal `g-run` would have led to `p-health`.
  expect(resolveTaskPillar(plan, onList({ projectId: 'pr-build' }))).toBe('p-home');
});

test('the pillar that somebody chose for a task counts if its goal has none of theirs', () => {
  const goals = [null, 'p-gone', 'p-system'].map((pillarId, order) =>
    makeGoal(`Goal ${order}`, { id: `g-${order}`, pillarId }),
  );
  const found = goals.map(({ id }) =>
    resolveTaskPillar({ ...plan, goals }, makeTask('Task', { goalId: id, pillarId: 'p-home' })),
  );
  expect(found).toEqual(['p-home', 'p-home', 'p-home']);
});

test('a list belongs to the first pillar that it or its goal names, unless that is not the person’s own', () => {
  const pillarOf = (fields: Partial<PlanList>) => pillarOfList(plan, onList(fields).listId);
  // The first id is chosen before the check for a system pillar, so `p-home` is not tried after
  // it.
  expect(pillarOf({ pillarIds: ['p-system', 'p-home'] })).toBeNull();
  expect(pillarOf({ pillarIds: [], pillarId: 'p-home' })).toBe('p-home');
  // Unlike in `resolveTaskPillar`, a goal without a pillar is passed over here and the next link
  // is tried.
  expect(pillarOf({ goalId: 'g-loose', servesGoalId: 'g-run' })).toBe('p-health');
  expect(pillarOfList(plan, 'gone')).toBeNull();
});

test('a task belongs to the goal that its list serves while that exists, else to its project’s', () => {
  const task = onList({ servesGoalId: 'gone', projectId: 'pr-build' });
  expect(goalOfTask(plan, task)).toBe('g-run');
  // A goal id on the task itself is returned without a check that the goal exists, unlike the one
  // its list serves.
  expect(goalOfTask(plan, { ...task, goalId: 'gone' })).toBe('gone');
  expect(goalOfTask(plan, onList({}))).toBeNull();
});

test('a pillar drifts when it is middling and gets little of what it should', () => {
  const middling = makePillar('Art', {
    stance: 'maintaining',
    satisfaction: 3,
    energy: 'low',
    desiredEnergy: 'high',
  });
  expect(isDriftingPillar(middling)).toBe(true);
  // Each change breaks just one of the conditions. Medium energy, for example, stands for 5 hours,
  // above the 2 of low.
  for (const change of [
    { stance: 'deferred' },
    { satisfaction: 2 },
    { energy: 'medium' },
    { desiredEnergy: 'none' },
  ] as const) {
    expect(isDriftingPillar({ ...middling, ...change }), JSON.stringify(change)).toBe(false);
  }
});

test('the pillars of a task come from itself, its goal, or its list', () => {
  const owned = makePlan({
    pillars: [makePillar('Home'), makePillar('Work')],
    goals: [makeGoal('Run', { pillarId: 'p-work' })],
    lists: [makeList('Errands', { pillarIds: ['p-home', 'p-work'] })],
  });
  const pillarsOf = (fields: Parameters<typeof makeTask>[1]) =>
    pillarsOfTask(owned, makeTask('Walk', fields));
  expect(pillarsOf({ pillarIds: ['p-home', '', 'p-home', 'p-work'], goalId: 'g-run' })).toEqual([
    'p-home',
    'p-work',
  ]);
  expect(pillarsOf({ goalId: 'g-run' })).toEqual(['p-work']);
  // The list names two pillars, but a task that inherits from its list gets only the first.
  expect(pillarsOf({ listId: 'l-errands' })).toEqual(['p-home']);
  expect(pillarsOf({})).toEqual([]);
});
