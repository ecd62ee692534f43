import { expect, test } from 'vitest';
import { makeList, makePlan } from '#kit/plans.ts';
import { boardsByFolder } from './boards-by-folder.ts';

test('boards are grouped by folder, top level first, and folders without any are left out', () => {
  const folder = (id: string, name: string, parentId?: string) => ({
    id,
    name,
    order: 0,
    ...(parentId && { parentId }),
  });
  const plan = makePlan({
    boardFolders: [folder('f-a', 'House'), folder('f-b', 'Garden', 'f-a'), folder('f-c', 'Empty')],
    lists: [
      makeList('Beds', { folderId: 'f-b' }),
      makeList('Top'),
      makeList('Left out', { folderId: 'f-c' }),
      makeList('Lost', { folderId: 'gone' }),
    ],
  });
  const groups = boardsByFolder(plan, (board) => board.name !== 'Left out');
  expect(groups.map(({ name, boards }) => [name, ...boards.map((board) => board.name)])).toEqual([
    ['', 'Lost', 'Top'],
    ['House / Garden', 'Beds'],
  ]);
});
