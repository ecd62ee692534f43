/*
 * Opens the page of a folder in a small app and checks what it shows and what its buttons do to
 * the store. The first test covers the cards, their limits and a missing folder, and the second
 * follows one folder through renaming, colouring, deletion and undo.
 */
import { expect, test } from 'vitest';
import { makeGoal, makeList, makeNote, makeTask } from '#kit/plans.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { buttonsNamed, press, pressKey } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { registerPages } from '#shell/page-builders.ts';
import { renderFolderPage } from './folder-page.ts';

// `openRoomPage` can only show pages that are registered, so this has to run before the tests.
registerPages({ folder: renderFolderPage });

const folder = (name: string, parentId?: string) => ({
  id: `bf-${name}`,
  name,
  hue: 0,
  order: 0,
  open: false,
  ...(parentId && { parentId }),
});

test('a folder shows the open tasks of its lists and goals', () => {
  // Ten tasks are on House, but Swept is done: of the nine open ones, six get a row and three are
  // counted. Attic is archived and gets no card.
  const house = makeList('House', { folderId: 'bf-Home' });
  const learn = makeGoal('Learn Dutch', { folderId: 'bf-Home' });
  const store = makeStore({
    boardFolders: [folder('Home'), folder('Garden', 'bf-Home')],
    lists: [house, makeList('Attic', { folderId: 'bf-Home', archivedAt: '2026-01-01T00:00:00Z' })],
    goals: [learn],
    tasks: [
      ...Array.from({ length: 9 }, (_, index) => makeTask(`Task ${index}`, { listId: house.id })),
      makeTask('Swept', { listId: house.id, status: 'done' }),
    ],
    notes: [makeNote('', { attachedToType: 'goal', attachedToId: learn.id })],
  });
  const page = openRoomPage(store, 'folder', 'bf-Home');
  // Only the first quiet line of each card is read. For the goal that is its note, which has
  // neither title nor text.
  const cards = [...document.querySelectorAll('.folder-card')].map((card) => [
    card.querySelector('b')?.textContent,
    card.querySelectorAll('.task').length,
    card.querySelector('.folder-quiet')?.textContent,
  ]);
  expect(cards).toEqual([
    ['Learn Dutch', 0, 'Untitled'],
    ['House', 6, '3 more on the list.'],
  ]);
  press('Garden');
  expect(page.at).toBe('folder?bf-Garden');
  expect(document.querySelector('.folder-card')).toBeNull();
  page.go('folder', 'gone');
  expect(document.querySelector('h1')?.textContent).toBe('That folder is gone');
});

test('a folder can be renamed, coloured and deleted; its contents then move up one level', async () => {
  const store = makeStore({
    boardFolders: [folder('Home'), folder('Garden', 'bf-Home')],
    lists: [makeList('Roses', { folderId: 'bf-Garden' })],
  });
  const page = openRoomPage(store, 'folder', 'bf-Garden');
  // Pressing the name turns it into a text field with the focus, so the next line can reach it as
  // the active element.
  press('Garden');
  (document.activeElement as HTMLInputElement).value = 'Plot';
  pressKey('Enter');
  press('Color');
  press('Green');
  expect(store.boardFolders[1]).toMatchObject({ name: 'Plot', hue: expect.any(Number) });
  // Picking a colour also closes the colours.
  expect(buttonsNamed('Green')).toEqual([]);

  press('Delete folder');
  press('Delete it');
  expect([store.data.lists[0]?.folderId, page.at]).toEqual(['bf-Home', 'today?']);
  press('Undo');
  // Undo puts the list back into the folder but doesn't return to the folder's page.
  expect([store.data.lists[0]?.folderId, page.at]).toEqual(['bf-Garden', 'today?']);

  page.go('folder', 'bf-Home');
  press('+ Sub-folder');
  // Adding a folder inside Home also opens Home in the sidebar, although it started closed.
  expect(store.boardFolders).toMatchObject([{ open: true }, {}, { name: 'New folder', parentId: 'bf-Home' }]);
  expect(page.at).toBe(`folder?${store.boardFolders[2]?.id}`);
  // Otherwise the letters of its name would be shortcuts.
  await expect.poll(() => document.activeElement).toBeInstanceOf(HTMLTextAreaElement);
  expect(document.activeElement).toHaveProperty('value', 'New folder');
});
