import { expect, test } from 'vitest';
import { makeGoal, makeList } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { boardTreeOrder } from '#plan/lists/folders.ts';

const folder = (name: string, parentId?: string) => ({
  id: `bf-${name}`,
  name,
  order: 0,
  ...(parentId && { parentId }),
});

/** The folder Work holds a list and the folder Clients, which holds two more lists. Garden and Run are in no folder. */
function storeWithFolders() {
  return makeStore({
    boardFolders: [folder('work'), folder('clients', 'bf-work')],
    goals: [makeGoal('Run')],
    lists: [
      makeList('Office', { folderId: 'bf-work' }),
      makeList('Acme', { folderId: 'bf-clients' }),
      makeList('Bolt', { folderId: 'bf-clients' }),
      makeList('Garden'),
    ],
    settings: {
      boardOrder: ['bf-work', 'l-office', 'bf-clients', 'l-acme', 'l-bolt', 'l-garden', 'g-run'],
    },
  });
}

test.each([
  [
    'before the entry it is dropped on',
    ['list', 'l-garden', 'bf-clients', ['l-acme', 'l-bolt'], 1],
    'bf-work l-office bf-clients l-acme l-garden l-bolt g-run',
  ],
  [
    'last in a folder that ends with a folder, behind all that lies in that',
    ['goal', 'g-run', 'bf-work', ['l-office', 'bf-clients'], 2],
    'bf-work l-office bf-clients l-acme l-bolt g-run l-garden',
  ],
  [
    'first in an empty folder',
    ['board', 'l-garden', 'bf-clients', [], 0],
    'bf-work l-office bf-clients l-garden l-acme l-bolt g-run',
  ],
  [
    'a folder with all it holds, to the end of the top',
    ['folder', 'bf-clients', null, ['bf-work', 'l-garden', 'g-run'], 3],
    'bf-work l-office l-garden g-run bf-clients l-acme l-bolt',
  ],
] as const)('something moves in the sidebar: %s', (_case, [kind, id, parent, shown, index], order) => {
  const store = storeWithFolders();
  store.placeInSidebar(kind, id, parent, shown, index);
  expect(boardTreeOrder(store.data).join(' ')).toBe(order);
  expect(store.undo()).toBe(kind === 'folder' ? 'Moved the folder' : 'Moved the list');
  expect(boardTreeOrder(store.data)).toEqual(boardTreeOrder(storeWithFolders().data));
});

test('a folder does not move into itself or into what it holds', () => {
  const store = storeWithFolders();
  store.placeInSidebar('folder', 'bf-work', 'bf-work', [], 0);
  store.placeInSidebar('folder', 'bf-work', 'bf-clients', [], 0);
  expect(store.boardFolders[0]).not.toHaveProperty('parentId');
  expect(store.canUndo).toBe(false);
});

test('what lay in a deleted folder moves to the folder around it', () => {
  const store = storeWithFolders();
  store.deleteBoardFolder('bf-clients');
  expect(store.data.lists.map(({ folderId }) => folderId)).toEqual([
    'bf-work',
    'bf-work',
    'bf-work',
    undefined,
  ]);
  store.deleteBoardFolder('bf-work');
  expect(store.data.lists.some((list) => list.folderId)).toBe(false);
  expect(store.boardFolders).toEqual([]);
});
