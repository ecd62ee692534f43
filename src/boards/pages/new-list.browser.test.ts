/*
 * Fills in the form for a new list as a person would and checks the list that comes out of it. The
 * tests cover the chosen settings and the single undo step, refused names and what is left of a
 * half-filled form, and where the focus goes during redraws. The form's draft lives in a module
 * and in device storage, so it outlasts a single draw and the order of visits matters.
 */
import { expect, test, vi } from 'vitest';
import { surroundings } from '#foundation/signals.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { makeGoal, makeList, makePillar, makeProject } from '#kit/plans.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { button, choose, field, press, pressKey, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { listLinksOf } from '#plan/links/record-links.ts';
import { registerPages } from '#shell/page-builders.ts';
import { renderNewListPage } from './new-list.ts';
import { presetNewListLink, presetNewListName } from './new-list-draft.ts';

registerPages({ newboard: renderNewListPage });

const inbox = makeList('Inbox', { isInbox: true, isDefault: true, order: -1 });
const life = makePillar('Life');
const learn = makeGoal('Learn Dutch', { pillarId: life.id });

test('a new list has the chosen settings and a first task, and creating it is one step to undo', () => {
  // The presets come before the page is opened, because the draft takes them up once, when it is
  // first made.
  const store = makeStore({ lists: [inbox], pillars: [life], goals: [learn] });
  presetNewListLink('goal', learn.id);
  presetNewListName('Vocabulary');
  const page = openRoomPage(store, 'newboard');
  expect(field('Name').value).toBe('Vocabulary');

  // The trailing space has to survive the redraws that the next presses cause, and is trimmed only
  // when the list is created.
  write('Name', 'Words ');
  press('Kanban');
  choose('Duration', '30m');
  choose('Show in Today, The week, All tasks and All notes', 'No');
  expect(field('Name').value).toBe('Words ');
  press('Create list');

  const list = store.data.lists.at(-1);
  expect(list).toMatchObject({ name: 'Words', taskDefaults: { estimateMin: 30 } });
  expect(page.at).toBe(`list?${list?.id}`);
  expect(list?.lanes?.map(({ name }) => name)).toEqual(['Inbox', 'Key Projects', 'Scheduled', 'Someday']);
  expect(listLinksOf(store.data, list?.id ?? '').goals).toEqual([learn.id]);
  // The answer "No" is stored in the settings of the places and not on the list: Today keeps a
  // list of ids to leave out.
  expect(store.data.settings.placeLists?.today).toEqual({ mode: 'out', ids: [list?.id] });
  expect(store.data.tasks).toMatchObject([
    { title: 'Sample task — rename me or tick me off', listId: list?.id, laneId: list?.lanes?.[0]?.id },
  ]);

  expect(store.undo()).toBe('Added a list');
  // Only the Inbox is left, so the sample task went in the same step as the list.
  expect([store.data.lists.length, store.data.tasks.length]).toEqual([1, 0]);
});

test('a name that a list or project already has is refused, but that of an archived list is free', () => {
  const store = makeStore({
    lists: [inbox, makeList('Old ideas', { archivedAt: '2026-01-01T00:00:00Z' })],
    projects: [makeProject('Reading')],
  });
  const page = openRoomPage(store, 'newboard');
  // The name is still empty here, so this press must create nothing. The count of lists further
  // down would reveal it.
  press('Create list');
  // Matches the project "Reading" despite the spaces and the small letter.
  write('Name', ' reading ');
  pressKey('Enter');
  expect(document.body.textContent).toContain('You already have a list called “reading”. Pick another name.');
  write('Name', 'Old ideas');
  pressKey('Enter');
  // The two lists from the start and one new one, so both refused attempts added nothing.
  expect(store.data.lists).toHaveLength(3);

  // After creating a list, the form is empty. Whoever leaves it comes back to the typed name, and nothing else.
  page.go('newboard');
  expect(field('Name').value).toBe('');
  write('Name', 'Half a thou');
  press('Kanban');
  page.go('today');
  page.go('newboard');
  expect([field('Name').value, button('Kanban').ariaPressed]).toEqual(['Half a thou', 'false']);
  const back = vi.spyOn(history, 'back').mockImplementation(() => page.go('today'));
  press('Close');
  back.mockRestore();
  page.go('newboard');
  // Close discards the typed name as well, unlike leaving for another page as above.
  expect(field('Name').value).toBe('');
});

test('the icon search gets the focus only when it is opened, not at later redraws', async () => {
  openRoomPage(makeStore({ lists: [inbox] }), 'newboard');
  press('Pick an icon');
  expect(document.activeElement).toBe(field('Find an icon'));
  field('Name').focus();
  // Forces a redraw while the icon search is still open, which is when it could take the focus
  // again.
  surroundings.note();
  drawNow();
  // Waits for a later task, so that any focus change queued by the redraw has happened before the
  // check.
  await new Promise((resolve) => setTimeout(resolve));
  expect(document.activeElement).toBe(field('Name'));
});
