import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeHabit, makeNote, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

test('what an AI app changed is restored with a newer stamp than the copy on the server', () => {
  setClock('2026-03-04T10:00:00.000Z');
  const now = new Date().toISOString();
  const old = '2026-03-01T10:00:00.000Z';
  const day = (date: string) => ({ habitId: 'hb-run', date, markedAt: old });
  const store = makeStore({
    tasks: [makeTask('Made'), makeTask('Call', { title: 'Call nobody' })],
    notes: [makeNote('Plan', { body: 'gone', updatedAt: old })],
    habits: [makeHabit('Run')],
    habitEntries: [
      { ...day('2026-03-02'), state: 'done' },
      { ...day('2026-03-03'), state: 'done' },
      { ...day('2026-03-04'), state: 'done' },
    ],
  });
  store.restoreAgentChange({
    before: {
      tasks: [makeTask('Call'), makeTask('Deleted')],
      notes: [makeNote('Plan', { body: 'kept', updatedAt: old })],
    },
    created: [{ kind: 'task', id: 't-made' }],
    habitEntries: {
      keys: [day('2026-03-03'), day('2026-03-04')],
      before: [{ ...day('2026-03-03'), state: 'skipped' }],
    },
  });
  const { tasks, notes, habitEntries, tombs, activity } = store.data;
  expect(tasks.map((task) => task.title)).toEqual(['Deleted', 'Call']);
  expect(notes).toMatchObject([{ body: 'kept', updatedAt: now }]);
  expect(habitEntries).toEqual([
    { ...day('2026-03-02'), state: 'done' },
    { ...day('2026-03-03'), state: 'skipped', markedAt: now },
  ]);
  expect(tombs).toMatchObject({ 't-made': now, 'hb-run|2026-03-04': now });
  expect(activity ?? []).toEqual([]);

  expect(store.undo()).toBe('Undid an AI app’s change');
  expect(store.data.tasks.map((task) => task.title)).toEqual(['Made', 'Call nobody']);
});
