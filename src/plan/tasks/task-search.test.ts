import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeList, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { openTasks } from './task-queries.ts';
import { taskSections, tasksToSweep } from './task-search.ts';

test('deleting all tasks that have been open for weeks leaves the next one of a monthly series', async () => {
  setClock('2026-03-01T09:00:00Z');
  const onWork = { listId: 'l-work', createdAt: '2026-01-01T09:00:00Z' };
  const monthly = { unit: 'month', n: 1, from: 'scheduled' } as const;
  const store = makeStore({
    lists: [makeList('Work')],
    tasks: [
      makeTask('Pay the rent', { ...onWork, scheduledFor: '2026-03-01', repeat: monthly }),
      ...['A', 'B', 'C'].map((title) => makeTask(title, onWork)),
    ],
  });
  store.toggleTaskDone('t-pay-the-rent');
  await Promise.resolve();
  setClock('2026-03-20T09:00:00Z');
  const [sitting] = taskSections(store.data, openTasks(store.data));
  expect(sitting).toMatchObject({ id: 'sitting', tasks: { length: 4 } });
  for (const { id } of sitting ? tasksToSweep(sitting) : []) store.deleteTask(id);
  expect(store.data.tasks.map(({ title, status }) => `${title}, ${status}`)).toEqual([
    'Pay the rent, done',
    'Pay the rent, open',
  ]);
});
