import { beforeEach, expect, test } from 'vitest';
import { makeList, makeTask } from '#kit/plans.ts';
import { newSharer, openSharer, passes, type Sharer } from '#kit/sharers.ts';
import { standIn } from '#kit/stand-in.ts';
import { makeStore } from '#kit/stores.ts';
import type { PlacedWords } from './written-words.ts';

let ann: Sharer;
let bob: Sharer;
let id = '';
let returned: string[];

beforeEach(async () => {
  const store = makeStore({
    lists: [makeList('Inbox', { isInbox: true }), makeList('Trip')],
    tasks: [makeTask('Tickets', { listId: 'l-trip' })],
  });
  [ann, bob] = await Promise.all([newSharer(standIn, 'ann', store), newSharer(standIn, 'bob')]);
  id = (await ann.engine.shareBoard('list', 'l-trip', 'Trip'))?.id ?? '';
  await ann.engine.invite(id, bob.visitor.email, 'coowner');
  await passes(ann, bob);
  await bob.engine.respond(id, true);
  await passes(ann, bob);
  returned = [];
  bob.engine.returnWords = ({ texts }) => returned.push(Object.values(texts).join('\n'));
});

test('who writes in a task while its owner deletes it gets all words back, once', async () => {
  await bob.engine.editTask(id, 't-tickets', { note: 'Two' });
  await bob.engine.editTask(id, 't-tickets', { note: 'Two seats' });
  const comment = {
    id: 'cm-1',
    at: '2026-01-05T09:00:00Z',
    by: { uid: bob.visitor.id, email: bob.visitor.email, name: bob.visitor.email.split('@')[0] ?? '' },
    text: 'By the window?',
  };
  await bob.engine.editTask(id, 't-tickets', { comments: [comment] });
  ann.store.deleteTask('t-tickets');
  await passes(ann, bob, bob);
  expect(returned).toEqual(['Two seats\nBy the window?']);
});

const deleteTask = () => ann.store.deleteTask('t-tickets');
const moveTask = () => ann.store.updateTask('t-tickets', { listId: 'l-inbox' });

test.each<[whose: string, hoursAgo: number, remove: () => unknown, expected: string[]]>([
  ['that its owner had deleted earlier without a network', 3, deleteTask, ['Two seats']],
  ['whose owner had them long before deleting it', 3, () => passes(ann).then(deleteTask), []],
  ['whose whole list is deleted', 0, () => ann.store.deleteList('l-trip'), ['Two seats']],
  ['that its owner moves to a list of her own', 0, moveTask, []],
  ['that Bob has deleted himself', 0, () => bob.engine.deleteTask(id, 't-tickets'), []],
])('of words in a task %s, nothing is lost, and nothing is returned needlessly', async (...row) => {
  const [, hoursAgo, remove, expected] = row;
  await bob.engine.editTask(id, 't-tickets', { note: 'Two seats' });
  const at = new Date(Date.now() - hoursAgo * 3_600_000).toISOString();
  for (const one of bob.engine.st.written ?? []) one.at = at;
  await remove();
  await passes(ann, bob);
  expect(returned).toEqual(expected);
});

test('who adds a task gets its words back if its owner had just deleted the list, but not if she deletes the task', async () => {
  const add = (title: string) => bob.engine.addTask(id, title, null, undefined, { note: 'Two photos' });
  await add('Passport');
  await passes(ann);
  const taskId = ann.store.data.tasks.find(({ title }) => title === 'Passport')?.id ?? '';
  await bob.engine.setDone(id, taskId, true);
  await passes(ann);
  ann.store.deleteTask(taskId);
  await passes(ann, bob);
  expect(returned).toEqual([]);
  ann.store.deleteList('l-trip');
  await passes(ann);
  await add('Visa');
  await passes(bob);
  expect(returned).toEqual(['Visa\nTwo photos']);
});

test('words that were returned are in their place again once their list is restored', async () => {
  const lost: PlacedWords[] = [];
  bob.engine.returnWords = (words) => lost.push(words);
  let areInPlace: boolean[] = [];
  bob.engine.onRead = (isInPlace) => {
    areInPlace = lost.map(isInPlace);
  };
  await bob.engine.editTask(id, 't-tickets', { title: 'Train tickets' });
  await passes(ann);
  ann.store.deleteList('l-trip', 'l-inbox');
  await passes(ann, bob, bob);
  expect(areInPlace).toEqual([false]);
  ann.store.undo();
  await passes(ann, bob);
  expect(areInPlace).toEqual([true]);
  ann.store.updateTask('t-tickets', { title: 'Tickets' });
  await passes(ann, bob);
  expect(areInPlace).toEqual([false]);
});

test('a device on which the person wrote earlier does not offer that old state of the text', async () => {
  const phone = openSharer(bob.visitor);
  phone.engine.returnWords = ({ texts }) => returned.push(`phone: ${texts.note}`);
  await passes(phone);
  await phone.engine.editTask(id, 't-tickets', { note: 'Two' });
  for (const one of phone.engine.st.written ?? []) one.at = new Date(Date.now() - 17 * 60_000).toISOString();
  await passes(bob);
  await bob.engine.editTask(id, 't-tickets', { note: 'Two seats' });
  ann.store.deleteTask('t-tickets');
  await passes(ann, phone, bob);
  expect(returned).toEqual(['Two seats']);
});
