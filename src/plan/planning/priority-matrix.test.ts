/*
 * Checks where the two charts place their dots and how large they make them. Each test builds a
 * small plan, then turns the column and row numbers into their labels, so that the expectations
 * read like the chart. The day is passed in, so no clock has to be set.
 */
import { expect, test } from 'vitest';
import { makeGoal, makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import {
  matrixColumns,
  matrixGoalDots,
  matrixImpacts,
  matrixStages,
  matrixTaskDots,
} from './priority-matrix.ts';

const today = '2026-03-04';

test('tasks are placed by deadline and impact, and longer ones are larger', () => {
  // 18 March is exactly 14 days after today and still Soon; one day more is Later. 61 minutes is
  // just over the step of 60 and gets 9, while 300 is over the last step, 240, and gets 12.
  const plan = makePlan({
    tasks: [
      makeTask('Late', { deadline: '2026-03-03', impact: 'high', estimateMin: 15 }),
      makeTask('In two weeks', { deadline: '2026-03-18', impact: 'medium', estimateMin: 61 }),
      makeTask('After that', { deadline: '2026-03-19', estimateMin: 0 }),
      makeTask('Some day', { estimateMin: 300 }),
      makeTask('Over', { status: 'done' }),
    ],
  });
  const dots = matrixTaskDots(plan, today).map(({ says, column, row, size }) => [
    says,
    matrixColumns[column],
    matrixImpacts[row],
    size,
  ]);
  expect(dots).toEqual([
    ['Late — 15 min', 'Now', 'High', 4],
    ['In two weeks — 61 min', 'Soon', 'Medium', 9],
    ['After that', 'Later', 'Low', 4],
    ['Some day — 300 min', 'No date', 'Low', 12],
  ]);
});

test('goals and dreams are placed by their target date, and are larger the more open tasks they have', () => {
  const plan = makePlan({
    pillars: [makePillar('Health', { hue: 10 })],
    goals: [
      makeGoal('Run', { outcome: 'Run 10 km', pillarId: 'p-health', targetDate: today }),
      makeGoal('Sail', { status: 'dormant' }),
      makeGoal('Rest', { status: 'achieved' }),
      makeGoal('Let go', { status: 'released' }),
      makeGoal('Old', { archivedAt: '2026-01-01' }),
    ],
    lists: [makeList('Inbox'), makeList('Training', { servesGoalId: 'g-run' })],
    tasks: [
      ...['a', 'b', 'c'].map((title) => makeTask(title, { goalId: 'g-run' })),
      ...['d', 'e'].map((title) => makeTask(title, { listId: 'l-training' })),
    ],
  });
  const dots = matrixGoalDots(plan, today).map(({ says, column, row, size, hue }) => [
    says,
    matrixColumns[column],
    matrixStages[row],
    size,
    hue,
  ]);
  // Run has three open tasks of its own and two in the list that serves it: 6 + 1.5 × 5 = 13.5.
  // Its text uses the outcome, not the title. Sail has no open tasks, so it keeps the base size of
  // 6.
  expect(dots).toEqual([
    ['Run 10 km — 5 open', 'Now', 'Goal', 13.5, 10],
    ['Sail — 0 open', 'No date', 'Dream', 6, 190],
  ]);
});
