import { expect, test } from 'vitest';
import { makeGoal, makeList, makeTask } from '#kit/plans.ts';
import { press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { moveToListWithUndo, tellLostGoals } from './move-to-list.ts';

test('moving a task to another list says which goal it has lost, and Undo restores both', () => {
  const store = makeStore({
    lists: [
      makeList('Inbox', { isInbox: true }),
      makeList('Home'),
      makeList('Training', { servesGoalId: 'g-run' }),
    ],
    goals: [makeGoal('Run')],
    tasks: [makeTask('Buy shoes', { goalId: 'g-run' }), makeTask('Sweep')],
  });
  moveToListWithUndo(store, 't-sweep', 'l-home');
  expect(toastText()).toBe('Moved to Home');
  document.querySelector('.toast')?.remove();
  moveToListWithUndo(store, 't-sweep', 'l-home');
  expect(toastText(), 'it is there already').toBeUndefined();
  moveToListWithUndo(store, 't-buy-shoes', 'l-home');
  expect(toastText()).toBe('Moved to Home. It no longer serves “Run”.');
  press('Undo');
  expect(store.data.tasks[0]).toMatchObject({ listId: 'l-inbox', goalId: 'g-run' });
  // A task of a goal stands there, and not on its list.
  moveToListWithUndo(store, 't-buy-shoes', 'l-inbox');
  expect(toastText()).toBe('Moved to Inbox. It no longer serves “Run”.');
  press('Undo');
  moveToListWithUndo(store, 't-buy-shoes', 'l-training');
  expect(toastText(), 'the list serves the same goal').toBe('Moved to Training');
  press('Undo');

  const ids = store.data.tasks.map(({ id }) => id);
  tellLostGoals(store, ids, 'Moved 2 into a list', () =>
    store.batch('Moved', () => {
      for (const id of ids) store.moveTaskToList(id, 'l-home');
    }),
  );
  expect(toastText()).toBe('Moved 2 into a list. 1 no longer serves its goal.');
});
