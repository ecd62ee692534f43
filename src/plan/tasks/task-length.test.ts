import { expect, test } from 'vitest';
import { makePlan, makeTask } from '#kit/plans.ts';
import { actionMinutes, defaultEstimate, taskMinutes } from './task-length.ts';

test("tasks that wait for somebody or were released don't count as planned time", () => {
  const minutes = actionMinutes([
    makeTask('Do', { estimateMin: 10 }),
    makeTask('Decide', { kind: 'decision', estimateMin: 20 }),
    makeTask('Done', { status: 'done', estimateMin: 40 }),
    makeTask('Let go', { status: 'released', estimateMin: 80 }),
    makeTask('Wait', { kind: 'waiting', estimateMin: 160 }),
  ]);
  expect(minutes).toBe(70);
});

test('new tasks start with the estimate of the settings, within limits', () => {
  const estimate = (defaultEstimateMin: number) =>
    defaultEstimate(makePlan({ settings: { defaultEstimateMin } }));
  expect([0, 2000, 12.6, Number.NaN].map(estimate)).toEqual([5, 1440, 13, 30]);
});

test('a task without a length takes half an hour', () => {
  expect([0, 45].map((estimateMin) => taskMinutes({ estimateMin }))).toEqual([30, 45]);
});
