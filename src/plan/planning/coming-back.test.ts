/*
 * Checks on which later days an open repeating task is announced, although the plan holds only its
 * next occurrence. The clock decides what counts as later, so it has to be set before the days are
 * queried. Each query goes through the month of its day and yields titles.
 */
import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makePlan, makeTask } from '#kit/plans.ts';
import type { RepeatRule } from '#plan/document/task-types.ts';
import { taskAsOf } from '#plan/tasks/task-series.ts';
import { tasksComingBack } from './coming-back.ts';

test('repeating tasks come back on the later days of their series, also if nobody has ticked them off', () => {
  setClock('2026-04-16T09:00:00Z');
  // The end date is inclusive: the 20th is still announced, the 21st is not.
  const daily: RepeatRule = { unit: 'day', n: 1, from: 'scheduled', until: '2026-04-20' };
  const fridays: RepeatRule = { unit: 'week', n: 1, days: [5], from: 'scheduled' };
  const plan = makePlan({
    tasks: [
      makeTask('Bins out', { scheduledFor: '2026-04-17', repeat: fridays }),
      makeTask('Take iron', { scheduledFor: '2026-04-13', scheduledStart: '08:00', repeat: daily }),
      makeTask('Cut hair', { scheduledFor: '2026-04-16', repeat: { ...daily, from: 'completed' } }),
      makeTask('Report', { scheduledFor: '2026-04-16' }),
    ],
  });
  const on = (day: string) => tasksComingBack(plan, `2026-04-${day}`).map(({ title }) => title);
  expect(['15', '16', '17', '20', '21', '24'].map(on)).toEqual([
    [],
    [],
    ['Take iron'],
    ['Take iron'],
    [],
    ['Bins out'],
  ]);
});

test('a task that comes back five times is not announced for later days, but the last is there when it was missed', () => {
  const repeat: RepeatRule = { unit: 'day', n: 1, from: 'scheduled', count: 5 };
  const plan = makePlan({
    tasks: [
      makeTask('Antibiotic', { scheduledFor: '2026-04-16', repeat, seriesDone: 4 }),
      makeTask('Eye drops', { scheduledFor: '2026-04-15', repeat, seriesDone: 2 }),
    ],
  });
  const [last] = plan.tasks;
  setClock('2026-04-16T09:00:00Z');
  const on = (day: string) => tasksComingBack(plan, `2026-04-${day}`).map(({ title }) => title);
  expect(['17', '18', '19'].map(on)).toEqual([['Eye drops'], ['Eye drops'], []]);
  // Two days later the missed last dose has moved along to the new today instead of vanishing.
  setClock('2026-04-18T09:00:00Z');
  expect(last && taskAsOf(plan, last).scheduledFor).toBe('2026-04-18');
});
