import { expect, test } from 'vitest';
import { boardKindForFeatures, featureBlockers, featureRemovalCost } from './board-features.ts';

test('the features of a board decide the simplest kind of board that can have them', () => {
  const kinds = [
    ['progress', 'gtasks'],
    ['progress', 'deadline'],
    ['deadline', 'coach'],
    ['unknown'],
    [],
  ].map((on) => boardKindForFeatures(new Set(on)));
  expect(kinds).toEqual(['list', 'project', 'goal', 'list', 'list']);
});

test('a goal stays one while other features need it, and tells what is lost when nothing does', () => {
  const used = new Set(['goal', 'goalbar', 'coach', 'deadline']);
  expect(featureBlockers('goal', 'goal', used).map(({ id }) => id)).toEqual(['deadline', 'goalbar', 'coach']);
  expect(featureRemovalCost('goal', 'goal', used)).toBe('');
  const free = new Set(['goal', 'progress']);
  expect(featureBlockers('goal', 'goal', free)).toEqual([]);
  expect(featureRemovalCost('goal', 'goal', free)).toContain('Its measure and where it started');
  expect(featureBlockers('goalbar', 'goal', used)).toEqual([]);
  expect(featureRemovalCost('deadline', 'goal', free)).toBe('');
});
