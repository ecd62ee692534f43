import { expect, test } from 'vitest';
import { makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

function storeWithSteps(...texts: string[]) {
  const store = makeStore({ tasks: [makeTask('Trip', { goalId: 'g-1', context: 'personal' })] });
  for (const text of texts) store.addStep('t-trip', text);
  const steps = () => store.data.tasks.find(({ id }) => id === 't-trip')?.steps ?? [];
  return {
    store,
    shown: () => steps().map(({ text, order }) => `${order} ${text}`),
    idOf: (text: string) => steps().find((step) => step.text === text)?.id ?? '',
  };
}

test('steps are numbered without gaps, wherever one is moved or removed', () => {
  const { store, shown, idOf } = storeWithSteps('Pack', '  ', ' Book ', 'Leave');
  expect(shown()).toEqual(['0 Pack', '1 Book', '2 Leave']);
  store.moveStep('t-trip', idOf('Leave'), -2);
  store.moveStep('t-trip', idOf('Leave'), -1);
  expect(shown()).toEqual(['0 Leave', '1 Book', '2 Pack']);
  store.removeStep('t-trip', idOf('Book'));
  expect(shown()).toEqual(['0 Leave', '1 Pack']);
  expect(store.undo()).toBe('Removed a step');
  expect(shown()).toEqual(['0 Leave', '1 Book', '2 Pack']);
});

test('a step becomes a task of its own, and one undo makes it a step again', () => {
  const { store, shown, idOf } = storeWithSteps('Pack', 'Book');
  expect(store.promoteStep('t-trip', idOf('Pack'))).toMatchObject({
    title: 'Pack',
    listId: 'l-inbox',
    goalId: 'g-1',
    context: 'personal',
  });
  expect([shown(), store.data.tasks.length]).toEqual([['0 Book'], 2]);
  store.undo();
  expect([shown(), store.data.tasks.length]).toEqual([['0 Pack', '1 Book'], 1]);
  expect(store.promoteStep('t-trip', 'no step')).toBeNull();
});
