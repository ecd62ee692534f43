/*
 * Checks the fraction and the caption together for the different sources that a progress block can
 * have, against one small shared plan.
 */
import { expect, test } from 'vitest';
import { makeGoal, makeList, makePlan, makeTask } from '#kit/plans.ts';
import { progressOfBlock } from './progress.ts';

/**
 * The rows below find these records by ids built from their names, such as g-move-house. Home has
 * one done, one open and one released task, and Read is outside that list, so a list and the whole
 * plan give different shares.
 */
const plan = makePlan({
  goals: [
    makeGoal('Sleep', {
      measure: { kind: 'state', question: '', start: 1, current: 3, target: 5 },
      targetDate: '2024-06-01',
    }),
    makeGoal('Move house', { measure: { kind: 'binary', done: true } }),
  ],
  lists: [makeList('Home'), makeList('Empty')],
  tasks: [
    makeTask('Sweep', { listId: 'l-home', status: 'done' }),
    makeTask('Mop', { listId: 'l-home' }),
    makeTask('Let go', { listId: 'l-home', status: 'released' }),
    makeTask('Read', { status: 'done' }),
  ],
});

// The rated goal is halfway because (3 - 1) / (5 - 1) is 0.5. The released task counts nowhere,
// which leaves 1 of 2 for Home and 2 of 3 for all tasks.
test.each([
  ['a number set by hand', { source: 'manual', value: 150 }, 1, ''],
  ['a rated goal', { source: 'goal', goalId: 'g-sleep' }, 0.5, '1 / 5 → 3 / 5 → 5 / 5 · by 2024-06-01'],
  ['a goal without a number', { source: 'vision', goalId: 'g-move-house' }, 1, 'Move house'],
  ['a goal that is gone', { source: 'goal', goalId: 'g-x' }, 0, 'Pick a goal in Block Settings.'],
  ['a list', { source: 'tasks', listId: 'l-home' }, 0.5, '1 of 2 done'],
  ['a list without tasks', { listId: 'l-empty' }, 0, 'No tasks yet'],
  ['all tasks', {}, 2 / 3, '2 of 3 tasks done'],
  ['all tasks without their number', { showNumbers: false }, 2 / 3, ''],
  ['what a lens picks, done tasks too', { lens: { lists: ['l-home'] } }, 0.5, '1 of 2 tasks done'],
  ['one task', { lens: { text: 'read' } }, 1, '1 of 1 task done'],
])('the progress of %s', (_what, config, fraction, caption) => {
  expect(progressOfBlock(plan, config, undefined)).toEqual({ fraction, caption });
});
