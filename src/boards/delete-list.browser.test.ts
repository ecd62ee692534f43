import { afterEach, expect, test } from 'vitest';
import { makeHabit, makeList, makeNote, makeTask } from '#kit/plans.ts';
import { field, press } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { boardPieces, registerBoardPieces } from './board-pieces.ts';
import { confirmDeleteList } from './delete-list.ts';

afterEach(() => {
  delete boardPieces.sharedWith;
  document.body.replaceChildren();
});

const inbox = makeList('Inbox', { isInbox: true, isDefault: true });
const make = (records: Parameters<typeof makeStore>[0] = {}) =>
  makeStore({ lists: [makeList('Home'), structuredClone(inbox), makeList('Work')], ...records });

function remove(store: PlanStore, listId = 'l-home') {
  const reports: unknown[] = [];
  confirmDeleteList(store, listId, (refusal) => reports.push(refusal));
  return reports;
}
const sheet = () => document.querySelector('.key-sheet')?.textContent;
const names = (store: PlanStore) => store.data.lists.map(({ name }) => name);

test('an empty list is deleted without a question', () => {
  const store = make();
  expect(remove(store)).toEqual([undefined]);
  expect(names(store)).toEqual(['Inbox', 'Work']);
  expect(remove(store)).toEqual(['That list no longer exists.']);
});

test('the tasks of a list move to the Inbox unless the person chooses otherwise', () => {
  const store = make({ tasks: [makeTask('Paint', { listId: 'l-home', goalId: 'g-move' })] });
  remove(store);
  expect(sheet()).toContain('It has 1 task.');
  expect(sheet()).toContain('Delete the 1 task too');
  press('Cancel');
  expect(names(store)).toContain('Home');

  const reports = remove(store);
  press('Delete list');
  expect(reports).toEqual([undefined]);
  expect(store.data.tasks[0]?.listId).toBe('l-inbox');
  store.undo();
  remove(store);
  field('Delete the 1 task too').click();
  press('Delete list');
  expect(store.data.tasks).toEqual([]);
});

test('tasks that others add while the person decides are only deleted after asking again', () => {
  const store = make({ tasks: [makeTask('Paint', { listId: 'l-home' })] });
  remove(store);
  field('Delete the 1 task too').click();
  store.addTask('Sofa', { listId: 'l-home' });
  press('Delete list');
  expect(names(store)).toContain('Home');
  expect(sheet()).toContain('It has 2 tasks.');
  field('Delete the 2 tasks too').click();
  press('Delete list');
  expect(store.data.tasks).toEqual([]);
});

test('the question also mentions habits on the list and people who share it', () => {
  registerBoardPieces({ sharedWith: () => 2 });
  const store = make({ habits: [makeHabit('Stretch', { listId: 'l-home' })] });
  remove(store);
  expect(sheet()).toContain('It has no tasks.');
  expect(sheet()).toContain('Its 1 habit move there, or stay on no list.');
  expect(sheet()).toContain('It’s shared with 2 people.');
  field('Leave them on no list').click();
  press('Delete list');
  expect(store.data.habits[0]?.listId).toBeNull();
});

test('nobody sees what was on a secluded list unless they have been told so', () => {
  const onList = { attachedToType: 'list', attachedToId: 'l-home' } as const;
  const store = make({
    lists: [makeList('Home', { secluded: true }), makeList('Work')],
    notes: [makeNote('Diary', onList), makeNote('Recipe', { ...onList, notebookId: 'np-food' })],
    notepads: [{ id: 'np-food', name: 'Food', sections: [], order: 0, createdAt: '' }],
  });
  remove(store);
  expect(sheet()).toContain('It has 1 note.');
  expect(sheet()).toContain('unless they move to a secluded list: “Recipe”.');
  field('Delete them too').click();
  press('Delete list');
  expect(store.data.notes.map(({ title }) => title)).toEqual(['Recipe']);
});

test('the question says what AI can read once a private list is gone', () => {
  const coach = { privateRefs: [{ kind: 'list', id: 'l-home' } as const] };
  const store = make({ settings: { coach }, habits: [makeHabit('Stretch', { listId: 'l-home' })] });
  remove(store);
  expect(sheet()).toContain('The Assistant and AI apps can read what you keep of it');
});

test('the Inbox can only be deleted if another list replaces it, which isn’t secluded', () => {
  const lonely = makeStore({ lists: [structuredClone(inbox), makeList('Diary', { secluded: true })] });
  expect(remove(lonely, 'l-inbox')[0]).toMatch(/^Make another list first: when Inbox goes/);

  const store = make({ tasks: [makeTask('Paint')] });
  const reports = remove(store, 'l-inbox');
  const home = field<HTMLSelectElement>('New default list');
  home.value = 'l-work';
  home.dispatchEvent(new Event('change'));
  press('Delete list');
  expect(reports).toEqual([undefined]);
  expect(store.data.tasks[0]?.listId, 'tasks move to the list that takes new tasks').toBe('l-work');
  expect(store.data.lists.find(({ isInbox }) => isInbox)?.name).toBe('Work');
});
