import { expect, test } from 'vitest';
import { makePillar, makePlan, makeTask } from '#kit/plans.ts';
import { earnedHiddenViews, unearnedViews } from './earned-views.ts';
import { mergeNavOrder } from './nav-order.ts';

test.each([
  [undefined, ['b', 'a'], ['b', 'a']],
  [
    ['a', 'x', 'y', 'b'],
    ['b', 'a'],
    ['b', 'a', 'x', 'y'],
  ],
  [
    ['x', 'a', 'b'],
    ['b', 'a'],
    ['x', 'b', 'a'],
  ],
])('with the saved order %j, the new order %j becomes %j', (saved, keys, merged) => {
  expect(mergeNavOrder(saved, keys)).toEqual(merged);
});

test('a page that the plan hid is earned by its first content', () => {
  const autoHidden = ['tags', 'released'];
  const plan = makePlan({ tasks: [makeTask('Read')], settings: { autoHidden } });
  expect(unearnedViews(plan)).toEqual(autoHidden);
  expect(earnedHiddenViews(plan)).toEqual([]);

  plan.pillars = [makePillar('Health', { tags: ['body'] })];
  expect(unearnedViews(plan)).toEqual(['released']);
  expect(earnedHiddenViews(plan)).toEqual(['tags']);
  plan.tasks = [makeTask('Read', { status: 'released' })];
  expect(earnedHiddenViews(plan)).toEqual(autoHidden);
});
