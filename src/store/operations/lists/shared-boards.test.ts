import { expect, test } from 'vitest';
import { makeGoal, makeList, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { rootOfTask } from '#plan/lists/board-reads.ts';

test('what others add arrives once, with the same id, where they added it', () => {
  const store = makeStore({ goals: [makeGoal('Run')] });
  const trip = store.addList('Trip');
  store.adoptSharedTask('t-1', 'list', trip.id, { title: 'Pack', laneId: 'ln-1' });
  store.adoptSharedTask('t-1', 'list', trip.id, { title: 'Pack again' });
  store.adoptSharedTask('t-2', 'goal', 'g-run', { title: 'Train' });
  store.adoptSharedTask('t-3', 'list', '', { title: 'Call' });
  const found = store.data.tasks.map((task) => [task.id, task.title, rootOfTask(store.data, task)?.id]);
  expect(found).toEqual([
    ['t-3', 'Call', store.inbox().id],
    ['t-2', 'Train', 'g-run'],
    ['t-1', 'Pack', trip.id],
  ]);

  const pad = store.addNotepad('Log', { section: 'Week' });
  const section = pad.sections[0]?.id ?? '';
  store.adoptSharedNote('n-1', pad.id, section, { title: 'Monday', body: 'Rain' });
  store.adoptSharedNote('n-1', pad.id, section, { title: 'Tuesday', body: '' });
  expect(store.data.notes.filter(({ title }) => title)).toMatchObject([
    { id: 'n-1', title: 'Monday', notebookId: pad.id, sectionId: section, pageOrder: 1 },
  ]);
  expect(store.data.tombs ?? {}).toEqual({});
});

test('a task deleted on a shared list is set aside once', () => {
  const store = makeStore({ tasks: [makeTask('Pack')] });
  store.releaseSharedTask('t-pack');
  store.releaseSharedTask('t-pack');
  expect(store.data.tasks[0]).toMatchObject({ releasedReason: 'Deleted on a shared list' });
  expect([store.undo(), store.canUndo]).toEqual(['Deleted', false]);
});

test('the columns of a co-owner replace the person’s own, except for what co-owners do not see', () => {
  const filter = { id: 'root', match: 'all' as const, rules: [] };
  const store = makeStore({
    lists: [
      makeList('Trip', {
        lanes: [
          { id: 'a', name: 'Hot', order: 0, slot: 'main', rule: 'filter', filter, beside: true },
          { id: 'b', name: 'Old', order: 1, slot: 'main' },
          { id: 'c', name: 'Top', order: 2, slot: 'band' },
        ],
      }),
    ],
  });
  const shared = [
    { id: 'd', name: 'Done', order: 5, done: true, rule: 'done' },
    { id: 'a', name: 'Warm', order: 2, rule: 'filter' },
    { id: 'c', name: 'Top', order: 1 },
    { id: 'e', name: 'Odd', order: 9, rule: 'explode' },
  ];
  store.applySharedLook('list', 'l-trip', shared, { group: 'due', pinnedFirst: false });
  expect(store.data.lists[0]?.lanes).toEqual([
    { id: 'a', name: 'Warm', order: 0, slot: 'main', rule: 'filter', filter, beside: true },
    { id: 'd', name: 'Done', order: 1, slot: 'main', done: true },
    { id: 'e', name: 'Odd', order: 2, slot: 'main' },
    { id: 'c', name: 'Top', order: 2, slot: 'band' },
  ]);
  expect(store.mainBlockView('list', 'l-trip')).toMatchObject({
    group: 'due',
    dir: 'asc',
    pinnedFirst: false,
  });
  expect(store.undo()).toBe('A co-owner changed the list');
  expect(store.mainBlockView('list', 'l-trip')).toEqual({});
});

test('a column that is also a lane of another strip is removed', () => {
  const lanes = [
    { id: 'a', name: 'A', order: 0 },
    { id: 'b', name: 'B', order: 1, slot: 'main' },
    { id: 'c', name: 'C', order: 2 },
    { id: 'a', name: 'A', order: 3, slot: 'band' },
  ];
  const store = makeStore({ lists: [makeList('Trip', { lanes })] });
  expect([store.healRowCopies('list', 'l-trip'), store.healRowCopies('list', 'l-trip')]).toEqual([1, 0]);
  expect(store.data.lists[0]?.lanes).toMatchObject([
    { id: 'b', order: 0 },
    { id: 'c', order: 1 },
    { id: 'a', slot: 'band' },
  ]);
});
