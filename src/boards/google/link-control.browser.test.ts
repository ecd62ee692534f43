import { afterEach, expect, test, vi } from 'vitest';
import { makeGoogleSync } from '#cloud/google/sync-engine.ts';
import { googleTasksClient } from '#cloud/google/tasks-client.ts';
import { makeDiv } from '#foundation/ui/element.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { GoogleList } from '#kit/google-tasks.ts';
import { makeList, makeTask } from '#kit/plans.ts';
import { buttonsNamed, choose, press, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { GoogleTasksError, NeedsConsentError } from '#plan/calendar/google-access.ts';
import { leavePage } from '#shell/shell-state.ts';
import { loadGtasksLists } from './google-lists.ts';
import { gtasksLinkControl, gtasksListPicker } from './link-control.ts';

const home = makeList('Home');
const work = makeList('Work');
const store = makeStore({ lists: [home, work], tasks: [makeTask('Call', { listId: home.id })] });
const google = new GoogleList();
const client = googleTasksClient();
const lists = vi.spyOn(client, 'lists');
const createList = vi.spyOn(client, 'createList');
for (const request of ['changed', 'create', 'update', 'remove'] as const) {
  vi.spyOn(client, request).mockImplementation((google[request] as () => never).bind(google));
}
makeGoogleSync(store);

const text = () => document.body.textContent;
afterEach(() => document.body.replaceChildren());

test('a list can be linked to a Google list, and to another one if that was deleted', async () => {
  lists.mockRejectedValueOnce(new NeedsConsentError('Google sign-in was closed.'));
  const main = document.createElement('main');
  document.body.append(main);
  showInParts(main, () => gtasksLinkControl(store, 'list', home.id));
  press('Pick a list…');
  await expect.poll(text).toContain('Google sign-in was closed.');

  lists.mockResolvedValueOnce([{ id: 'G', title: 'My Tasks' }]);
  press('Pick a list…');
  await expect.poll(text).toContain('My Tasks');
  choose('Google Tasks list', 'My Tasks');
  await expect.poll(text).toContain('1 change.');
  expect(text()).toContain('Last synced today');
  expect(google.live).toMatchObject([{ title: 'Call' }]);

  // Neither another list nor a new one can be linked to the same Google list.
  const others = makeDiv(
    '',
    gtasksLinkControl(store, 'list', work.id),
    gtasksListPicker(store, undefined, () => {}),
  );
  expect(others.textContent).toContain('Not synced');
  expect(others.textContent).not.toContain('My Tasks');

  google.onRequest = () => {
    throw new GoogleTasksError('Google returned 404.', 404);
  };
  press('Sync now');
  await expect.poll(text).toContain('Orvane can’t find the Google list this was syncing with.');
  expect(buttonsNamed('Sync now')).toEqual([]);

  // The list stays linked to the deleted Google list until there is a new one.
  createList.mockRejectedValueOnce(new GoogleTasksError('Quota exceeded.', 403));
  press('Create a new list');
  write('Name of the new Google list', 'Errands');
  press('Create list');
  await expect.poll(text).toContain('Quota exceeded.');
  expect(store.gtaskList('list', home.id)).toBe('G');

  google.onRequest = () => {};
  google.tasks.clear();
  createList.mockResolvedValueOnce({ id: 'G2', title: 'Errands' });
  press('Create list');
  await expect.poll(text).toContain('1 change.');
  expect(createList).toHaveBeenLastCalledWith('Errands');
  expect(store.gtaskList('list', home.id)).toBe('G2');
  expect(google.live).toMatchObject([{ title: 'Call' }]);
});

test('a Google list that was made and linked elsewhere since the lists were loaded isn’t said to be missing', async () => {
  // Another device has linked it.
  store.setGtaskList('list', work.id, 'G3');
  const main = document.createElement('main');
  document.body.append(main);
  showInParts(main, () => gtasksLinkControl(store, 'list', work.id));
  expect(text()).not.toContain('can’t find');
  lists.mockResolvedValueOnce([{ id: 'G3', title: 'Groceries' }]);
  press('Change list…');
  await expect.poll(text).toContain('Groceries');

  lists.mockResolvedValueOnce([{ id: 'G4', title: 'Other' }]);
  await loadGtasksLists();
  await expect.poll(text).toContain('can’t find');
});

test('a Google list that was made since the lists were loaded can be chosen after a move to another page', async () => {
  const main = document.createElement('main');
  document.body.append(main);
  store.setGtaskList('list', work.id, null);
  showInParts(main, () => gtasksLinkControl(store, 'list', work.id));
  lists.mockResolvedValueOnce([{ id: 'G5', title: 'Old' }]);
  await loadGtasksLists();
  await expect.poll(text).toContain('Old');
  leavePage({ page: 'lists', query: work.id }, { page: 'today', query: '' });
  lists.mockResolvedValueOnce([{ id: 'G6', title: 'Garden' }]);
  await vi.waitFor(() => press('Pick a list…'));
  await expect.poll(text).toContain('Garden');
});
