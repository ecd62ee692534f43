import { expect, test } from 'vitest';
import { makeNote, makePlan } from '#kit/plans.ts';
import { collectImageIdsInUse } from './images-in-use.ts';

test('pictures are found wherever the plan shows them, including the trash', () => {
  const nested = (levels: number): object => (levels ? { in: nested(levels - 1) } : { imageId: 'im-deep' });
  const plan = makePlan({
    notes: [makeNote('A', { imageId: 'im-1', sketches: [{ id: 's', ...{ pics: [{ imageId: 'im-2' }] } }] })],
    settings: { avatarImageId: 'im-me' },
    trash: [{ changes: [{ before: makeNote('B', { imageId: 'im-3' }) }] } as never],
  });
  Object.assign(plan, {
    dashboards: [nested(10)],
    goals: [nested(12), { imageId: 'im-1' }, { imageId: '' }],
  });
  expect(collectImageIdsInUse(plan).sort()).toEqual(['im-1', 'im-2', 'im-3', 'im-deep', 'im-me']);
});
