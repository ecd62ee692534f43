/*
 * Checks which tasks belong to an event, their order, and how many are done.
 */
import { expect, test } from 'vitest';
import { makePlan, makeTask } from '#kit/plans.ts';
import { eventTaskProgress, eventTasks } from './event-tasks.ts';

test('an event is done when all tasks that follow it are', () => {
  const tied = { eventId: 'ev-call' };
  const plan = makePlan({
    tasks: [
      makeTask('Done', { ...tied, status: 'done', order: 0 }),
      makeTask('Open', { ...tied, order: 5 }),
      makeTask('Elsewhere', { ...tied, eventOwnTime: true, order: 2 }),
      makeTask('Let go', { ...tied, status: 'released' }),
    ],
  });
  // Done comes last despite its order of 0, and the released task is left out.
  expect(eventTasks(plan, 'ev-call').map(({ title }) => title)).toEqual(['Elsewhere', 'Open', 'Done']);
  // Elsewhere has its own time, so it is listed but not counted.
  expect(eventTaskProgress(plan, 'ev-call')).toEqual({ total: 2, done: 1, all: false });
  expect(eventTaskProgress(plan, 'ev-other')).toEqual({ total: 0, done: 0, all: false });
});
