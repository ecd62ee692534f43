import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeList, makePlan, makeTask } from '#kit/plans.ts';
import type { Task } from '#plan/document/task-types.ts';
import { cleanupCandidates, cleanupReason, listsByCleanup, somedayLists, somedayTasks } from './clean-up.ts';

const made = (title: string, day: string, fields: Partial<Task> = {}) =>
  makeTask(title, { createdAt: `${day}T09:00:00.000Z`, ...fields });

test('a task needs a decision when its day or deadline has passed, when it has no day, or was put off for months', () => {
  setClock('2026-06-15T10:00:00Z');
  const ahead = { scheduledFor: '2027-06-15' };
  const tasks = [
    made('Today', '2026-01-01', { scheduledFor: '2026-06-15' }),
    made('Expired', '2026-01-01', { scheduledFor: '2026-06-15', deadline: '2026-06-14' }),
    made('Left', '2026-01-01', { scheduledFor: '2026-06-01' }),
    made('New', '2026-06-15'),
    made('Undated', '2026-05-16'),
    made('Put off', '2026-02-15', { ...ahead, moves: 2 }),
    made('Put off once', '2026-02-14', { ...ahead, moves: 1, keptOn: '2026-03-17' }),
    made('Kept', '2026-01-01', { ...ahead, keptOn: '2026-03-18' }),
    made('Made lately', '2026-03-18', ahead),
    made('Repeats', '2026-01-01', { ...ahead, repeat: { unit: 'year', n: 1, from: 'scheduled' } }),
    made('Prepares', '2026-01-01', { ...ahead, eventId: 'ev-fair' }),
    made('Rests', '2026-01-01', { reviewOff: true }),
  ];
  const plan = makePlan({ tasks });
  expect(cleanupCandidates(plan).map((each) => `${each.task.title}: ${cleanupReason(each)}`)).toEqual([
    'New: No date · made today',
    'Expired: Deadline passed · 1 day ago',
    'Left: Overdue · 2 weeks',
    'Undated: No date · 4 weeks old',
    'Put off: Here 4 months · moved 2 times',
    'Put off once: Here 4 months · moved 1 time',
  ]);
});

test('lists come with the number of their tasks that need a decision, and those in Someday come last', () => {
  const plan = makePlan({
    lists: [
      makeList('Work'),
      makeList('Home'),
      makeList('Calm'),
      makeList('Empty', { someday: true }),
      makeList('Dreams', { someday: true }),
      makeList('Old', { archivedAt: '2026-01-01T00:00:00.000Z', someday: true }),
    ],
    tasks: [
      made('Mow', '2026-01-01', { listId: 'l-home' }),
      made('File', '2026-01-01', { listId: 'l-work', reviewOff: true }),
      made('Sort', '2026-01-02', { listId: 'l-calm', reviewOff: true }),
      made('Sail', '2026-01-01', { listId: 'l-dreams' }),
      made('Forget', '2026-01-01', { listId: 'l-old' }),
    ],
  });
  expect(listsByCleanup(plan).map(({ name, count, someday }) => [name, count, someday])).toEqual([
    ['Home', 1, false],
    ['Calm', 0, false],
    ['Work', 0, false],
    ['Dreams', 0, true],
  ]);
  expect(somedayLists(plan).map(({ name, open }) => [name, open])).toEqual([
    ['Dreams', 1],
    ['Empty', 0],
  ]);
  expect(somedayTasks(plan).map(({ title }) => title)).toEqual(['Sort', 'File']);
});
