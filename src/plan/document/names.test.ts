import { expect, test } from 'vitest';
import { makeGoal, makeList, makePlan, makeProject } from '#kit/plans.ts';
import { copyName, freeItemName, nameTaken } from './names.ts';

const plan = makePlan({
  goals: [makeGoal('Garden')],
  projects: [makeProject('New  shed'), makeProject('Old shed')],
  lists: [
    makeList('Work'),
    makeList('work 2'),
    makeList('Old', { archivedAt: '2024-01-02T00:00:00Z' }),
    makeList('Greenhouse', { projectId: 'pr-old-shed' }),
    makeList('Hidden', { isDefault: true, goalId: 'g-garden' }),
  ],
});

test('a name is taken by a visible record of the same kind, whatever its case and spacing', () => {
  expect(['  WORK ', 'new shed'].filter((name) => !nameTaken(plan, 'board', name))).toEqual([]);
  const free = ['Old', 'Hidden', 'Garden', 'Old shed', ' '];
  expect(free.filter((name) => nameTaken(plan, 'board', name))).toEqual([]);
  expect(nameTaken(plan, 'vision', 'garden')).toBe(true);
  expect(nameTaken(plan, 'board', 'Work', 'l-work')).toBe(false);
});

test('a taken name gets the first free number', () => {
  expect(freeItemName(plan, 'board', ' Work ')).toBe('Work 3');
  expect(freeItemName(plan, 'board', ' Play ')).toBe('Play');
});

test('a copy gets the first free number', () => {
  expect(copyName('Home', ['Home'])).toBe('Home copy');
  expect(copyName('Home', ['Home copy', 'Home copy 2'])).toBe('Home copy 3');
});
