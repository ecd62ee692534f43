/*
 * Checks which records of a small plan are offered as something to point the Assistant at, and
 * which name is shown for a reference to one.
 */
import { expect, test } from 'vitest';
import { makeGoal, makePillar, makePlan } from '#kit/plans.ts';
import { refCandidates, refDisplayName } from './assistant-refs.ts';

test('the Assistant can be pointed at whatever a person would name, including the application’s own calendar', () => {
  const plan = makePlan({
    pillars: [makePillar('Health'), makePillar(' '), makePillar('Other', { system: 'other' })],
    goals: [makeGoal('Run'), makeGoal('Dropped', { status: 'released' })],
  });
  const names = (kind: Parameters<typeof refCandidates>[1]) =>
    refCandidates(plan, kind).map(({ name }) => name);
  // The blank pillar, the pillar with a system mark and the released goal drop out.
  expect([names('pillar'), names('goal'), names('calendar')]).toEqual([['Health'], ['Run'], ['Orvane only']]);
  expect(refDisplayName(plan, { kind: 'calendar', id: 'orvane-local' })).toBe('Orvane only');
  // No goal has this id, so the kind stands in for the name.
  expect(refDisplayName(plan, { kind: 'goal', id: 'gone' })).toBe('A goal');
});
