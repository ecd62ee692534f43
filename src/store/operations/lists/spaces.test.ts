import { expect, test } from 'vitest';
import type { PlanList } from '#plan/document/board-types.ts';
import { emptyPlan } from '#plan/document/empty-plan.ts';
import { PlanStore } from '#store/plan-store.ts';

const store = () => new PlanStore(emptyPlan(), { save: async () => {} });

test('a space needs a name of its own of at most 40 characters', () => {
  const plan = store();
  expect(plan.addSpace(` ${'a'.repeat(41)} `)?.name).toBe('a'.repeat(40));
  const work = plan.addSpace('work');
  expect(plan.addSpace('Work')).toBeUndefined();
  expect(plan.addSpace('  ')).toBeUndefined();
  expect(plan.updateSpace(work?.id ?? '', { name: 'WORK' })).toBe(true);
  expect(plan.updateSpace(work?.id ?? '', { name: 'A'.repeat(40) })).toBe(false);
  expect(plan.data.spaces.map((space) => [space.name, space.hue])).toEqual([
    ['a'.repeat(40), 210],
    ['WORK', 150],
  ]);
});

test('deleting a space leaves what lay in it, and undo puts everything back into it', () => {
  const plan = store();
  const space = plan.addSpace('Work');
  const spaceId = space?.id ?? '';
  plan.data.lists = ['a', 'b', 'c'].map((id) => ({ id, name: id }) as PlanList);
  plan.setSpace('list', 'a', spaceId);
  plan.setSpace('list', 'b', spaceId);
  plan.setSpace('share', 'friend', spaceId);
  plan.setSpace('list', 'c', 'no such space');
  const before = structuredClone(plan.data.lists.map((list) => list.spaceId));

  expect(plan.deleteSpace(spaceId)).toBe(3);
  expect(plan.data.spaces).toEqual([]);
  expect(plan.data.lists.some((list) => list.spaceId)).toBe(false);
  expect(plan.data.settings.shareSpaces).toEqual({ friend: '' });

  expect(plan.undo()).toBe('Deleted the space Work');
  expect(plan.data.lists.map((list) => list.spaceId)).toEqual(before);
  expect(plan.data.settings.shareSpaces).toEqual({ friend: spaceId });
  expect(plan.data.spaces.map((each) => each.name)).toEqual(['Work']);
});
