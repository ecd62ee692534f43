import { expect, test } from 'vitest';
import { makeTask } from '#kit/plans.ts';
import { press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { offerDeletedTasks } from './deleted-by-others.ts';

test('the owner reads who has deleted what, and brings back what is still gone', async () => {
  const store = makeStore({ tasks: ['Pack', 'Book', 'Call'].map((title) => makeTask(title)) });
  const ids = store.data.tasks.map(({ id }) => id);
  const gone = () => ids.filter((id) => store.isDeletedOnShare(id));
  for (const id of ids) store.releaseSharedTask(id);
  // Another device was faster with one of them.
  store.returnSharedTask('t-pack');
  offerDeletedTasks(store, 'ben', ids);
  expect(toastText()).toContain('ben has deleted “Book” and 1 more.');
  press('Bring back');
  expect([gone(), store.undo(), gone()]).toEqual([[], 'Brought back what was deleted', ['t-book', 't-call']]);
  offerDeletedTasks(store, 'ben', ['t-call']);
  expect(toastText()).toContain('ben has deleted “Call”.');
  store.returnSharedTask('t-call');
  await expect.poll(toastText).toBeUndefined();
  offerDeletedTasks(store, 'ben', ['t-call']);
  expect(toastText()).toBeUndefined();
});
