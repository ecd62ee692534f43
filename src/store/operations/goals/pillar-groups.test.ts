import { expect, test } from 'vitest';
import { makePillar } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

test('groups are ordered, renamed and deleted without their pillars', () => {
  const store = makeStore({ pillars: [makePillar('Health')] });
  const [body, mind] = [store.addPillarGroup(' Body '), store.addPillarGroup(' ')];
  store.movePillarGroup(body, 9);
  store.renamePillarGroup(mind, 'Mind');
  store.renamePillarGroup(mind, ' ');
  expect(store.data.settings.pillarGroups?.map((group) => group.name)).toEqual(['Mind', 'Body']);

  store.setPillarGroup('p-health', body);
  expect(store.data.pillars[0]?.groupId).toBe(body);
  store.deletePillarGroup(body);
  expect(store.data.pillars[0]).not.toHaveProperty('groupId');
  store.setPillarGroup('p-health', 'gone');
  expect(store.data.pillars[0]).not.toHaveProperty('groupId');
});
