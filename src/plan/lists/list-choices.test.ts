import { expect, test } from 'vitest';
import { makeGoal, makeList, makePillar, makePlan, makeProject } from '#kit/plans.ts';
import { listChoices } from './list-choices.ts';

const plan = makePlan({
  pillars: [makePillar('Home')],
  goals: [
    makeGoal('Run', { pillarId: 'p-home' }),
    makeGoal('Gone', { status: 'released', pillarId: 'p-home' }),
  ],
  projects: [makeProject('Build')],
  lists: [
    makeList('Free'),
    makeList('Inbox', { isInbox: true, isDefault: true }),
    makeList('Old', { archivedAt: '2024-01-02T00:00:00Z' }),
    makeList('Chores', { pillarId: 'p-home' }),
    makeList('of pillar', { isDefault: true, pillarId: 'p-home' }),
    makeList('of project', { isDefault: true, projectId: 'pr-build' }),
    makeList('of goal', { isDefault: true, goalId: 'g-run' }),
    makeList('of gone', { isDefault: true, goalId: 'g-gone' }),
  ],
});
const labels = (...choice: [pillarId?: string, options?: { forHabit: boolean }]) =>
  listChoices(plan, ...choice).map(({ label }) => label);

test('a pillar offers its goals, its projects and its lists that are still in use', () => {
  expect(labels('p-home')).toEqual(['Run', 'Build', 'Chores']);
});

test('without a pillar the Inbox comes first, or no list at all for a habit', () => {
  expect(labels()).toEqual(['Inbox — Default', 'Free']);
  expect(labels(undefined, { forHabit: true })).toEqual(['No list', 'Free']);
});
