import { expect, test } from 'vitest';
import { makeList, makePlan } from '#kit/plans.ts';
import { boardFolderChildren, boardsUnderFolder, boardTreeOrder, isInFolder } from './folders.ts';

const folder = (id: string, order: number, parentId?: string) => ({
  id,
  name: id,
  order,
  ...(parentId && { parentId }),
});

test('the sidebar shows new folders first, then what was placed, then new boards', () => {
  const plan = makePlan({
    boardFolders: [
      folder('f-late', 2),
      folder('f-early', 1),
      folder('f-placed', 0),
      folder('f-in', 0, 'f-early'),
    ],
    lists: [
      makeList('New', { order: -5 }),
      makeList('Placed'),
      makeList('Inside', { folderId: 'f-in' }),
      makeList('Lost', { folderId: 'gone' }),
    ],
    settings: { boardOrder: ['l-placed', 'f-placed'] },
  });
  expect(boardTreeOrder(plan)).toEqual([
    'f-early',
    'f-in',
    'l-inside',
    'f-late',
    'l-placed',
    'f-placed',
    'l-new',
    'l-lost',
  ]);
  expect(boardsUnderFolder(plan, 'f-early').map((board) => board.id)).toEqual(['l-inside']);
});

test('folders that contain each other are shown at the top level and cause no endless loop', () => {
  const plan = makePlan({
    lists: [],
    boardFolders: [folder('a', 0, 'b'), folder('b', 1, 'a'), folder('c', 2, 'a')],
  });
  expect(boardFolderChildren(plan)).toHaveLength(3);
  expect(boardTreeOrder(plan)).toEqual(['a', 'b', 'c']);
  expect(isInFolder(plan, 'a', 'b')).toBe(false);
  expect(isInFolder(plan, 'a', 'a')).toBe(true);
});
