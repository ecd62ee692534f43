import { expect, test } from 'vitest';
import { makeList, makePlan } from '#kit/plans.ts';
import { liesInFolder } from './sidebar-places.ts';

test('a folder holds what lies in it at any depth, but not itself', () => {
  const folder = (id: string, parentId?: string) => ({
    id,
    name: id,
    order: 0,
    ...(parentId && { parentId }),
  });
  const plan = makePlan({
    boardFolders: [folder('top'), folder('inner', 'top'), folder('beside')],
    lists: [makeList('Deep', { folderId: 'inner' }), makeList('Loose')],
  });
  const inTop = ['top', 'inner', 'beside', 'l-deep', 'l-loose'].filter((id) => liesInFolder(plan, id, 'top'));
  expect(inTop).toEqual(['inner', 'l-deep']);
});
