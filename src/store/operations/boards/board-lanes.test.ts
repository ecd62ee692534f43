import { beforeEach, describe, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeList, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { listShapeOf } from '#store/list-shape.ts';
import type { PlanStore } from '#store/plan-store.ts';

beforeEach(() => setClock('2026-03-04T10:00:00.000Z'));

const lane = (id: string, order: number, fields = {}) => ({ id, name: id, order, slot: 'main', ...fields });

test('the first edit of a board stores the column that was only implied before', () => {
  const store = makeStore({ lists: [makeList('Trip')] });
  const names = () => store.lanes('list', 'l-trip').map(({ name, order }) => `${order} ${name}`);
  const added = store.addLane('list', 'l-trip', ' Pack ');
  expect(names()).toEqual(['0 Tasks', '1 Pack']);
  store.renameLane('list', 'l-trip', 'lane-first-l-trip', 'To do');
  store.renameLane('list', 'l-trip', 'lane-band-l-trip', 'Top');
  expect(names()).toEqual(['0 To do', '1 Pack', '2 Top']);
  store.placeLane('list', 'l-trip', added ?? '', 'lane-first-l-trip', false);
  store.moveLane('list', 'l-trip', 'lane-band-l-trip', 1);
  expect(names()).toEqual(['0 Pack', '1 To do', '2 Top']);
  expect(store.addLane('list', 'l-gone', 'Pack')).toBeUndefined();
});

test('the only column of a board stays when it is deleted', () => {
  const store = makeStore({ lists: [makeList('Trip', { lanes: [lane('a', 0), lane('b', 4)] })] });
  store.deleteLane('list', 'l-trip', 'a');
  store.deleteLane('list', 'l-trip', 'b');
  expect(store.data.lists[0]?.lanes).toEqual([lane('b', 0)]);
});

test('moving the only column is nothing to undo', () => {
  const store = makeStore({ lists: [makeList('Trip')] });
  store.moveLane('list', 'l-trip', 'lane-first-l-trip', 1);
  expect(store.canUndo).toBe(false);
});

const two = [lane('a', 0), lane('b', 1)];
test.each<[string, ReturnType<typeof lane>[], (store: PlanStore) => void]>([
  ['list', [], (store) => store.addLane('list', 'l-trip', 'Pack')],
  ['list', [], (store) => store.addRuleLane('list', 'l-trip', 'today')],
  ['kanban', two, (store) => store.deleteLane('list', 'l-trip', 'b')],
  ['kanban', two, (store) => store.deleteLaneWith('list', 'l-trip', 'b', { move: 'a' })],
])('a list that nobody gave a shape stays a %s when a column comes or goes', (shape, lanes, change) => {
  const store = makeStore({ lists: [makeList('Trip', { lanes })] });
  change(store);
  expect(store.lanes('list', 'l-trip')).toHaveLength(lanes.length ? 1 : 2);
  expect(listShapeOf(store, 'l-trip')).toBe(shape);
  store.undo();
  expect(store.data.dashboards).toEqual([]);
});

test('a list goes on showing the layout that was picked for it when a column is added', () => {
  const store = makeStore({ lists: [makeList('Trip')] });
  const { id } = store.addLayout('list:l-trip');
  store.addLane('list', 'l-trip', 'Pack');
  expect(store.activeLayout('list:l-trip')?.id).toBe(id);
});

test('the implied lane of a strip is stored once something is put into it, and no other lane is made up', () => {
  const store = makeStore({ lists: [makeList('Trip', { lanes: [lane('a', 0)] })] });
  store.ensureLane('list', 'l-trip', 'lane-notes-l-trip', 'notes');
  store.ensureLane('list', 'l-trip', 'lane-notes-l-trip', 'notes');
  store.ensureLane('list', 'l-trip', 'ln-other', 'notes');
  expect(store.data.lists[0]?.lanes).toMatchObject([{ name: 'Notes', slot: 'notes', order: 0 }, { id: 'a' }]);
});

describe('putting a task into a column', () => {
  const board = () =>
    makeStore({
      lists: [
        makeList('Trip', {
          lanes: [
            lane('plan', 0),
            lane('finished', 1, { done: true }),
            lane('today', 2, { rule: 'today' }),
            lane('later', 3, { rule: 'later' }),
            lane('overdue', 4, { rule: 'overdue' }),
            lane('nodate', 5, { rule: 'nodate' }),
          ],
        }),
      ],
      tasks: [
        makeTask('Pack', { listId: 'l-trip', laneId: 'plan', reviewOff: true }),
        makeTask('Book', {
          listId: 'l-trip',
          laneId: 'finished',
          status: 'done',
          doneAt: '2026-03-01T10:00:00.000Z',
          scheduledFor: '2026-03-01',
          scheduledStart: '09:00',
        }),
      ],
    });

  test.each([
    ['t-pack', 'today', { laneId: 'today', scheduledFor: '2026-03-04', reviewOff: false }],
    ['t-pack', 'overdue', { laneId: 'plan', scheduledFor: null }],
    ['t-pack', 'finished', { laneId: 'plan', status: 'done' }],
    ['t-book', 'later', { laneId: 'later', status: 'open', scheduledFor: '2026-03-05' }],
    ['t-book', 'nodate', { status: 'open', scheduledFor: null, scheduledStart: null }],
    ['t-book', 'plan', { laneId: 'plan', doneFromLaneId: null, status: 'open', scheduledFor: '2026-03-01' }],
  ])('%s into %s', (id, laneId, expected) => {
    const store = board();
    const task = () => store.data.tasks.find((each) => each.id === id);
    const before = structuredClone(task());
    store.setTaskLane(id, laneId);
    expect(task()).toMatchObject(expected);
    // One undo takes back all that the move changed.
    if (store.canUndo) store.undo();
    expect(task()).toMatchObject({ laneId: before?.laneId, status: before?.status });
    expect(store.canUndo).toBe(false);
  });

  test('a done task keeps its column on the page of its goal, also if an earlier version took it out', () => {
    const done = { listId: 'l-trip', goalId: 'g-travel', status: 'done' } as const;
    const store = makeStore({
      goals: [makeGoal('Travel', { lanes: [lane('ideas', 0), lane('reached', 1, { done: true })] })],
      lists: [
        makeList('Trip', { lanes: [lane('plan', 0), lane('pack', 1), lane('over', 2, { done: true })] }),
      ],
      tasks: [
        makeTask('Map', { ...done, laneId: 'pack' }),
        makeTask('Tent', { ...done, laneId: 'over', doneFromLaneId: 'pack' }),
      ],
    });
    for (const { id } of store.data.tasks) {
      store.setTaskLane(id, 'ideas');
      store.toggleTaskDone(id);
    }
    expect(store.data.tasks.map(({ laneId }) => laneId)).toEqual(['pack', 'pack']);
  });

  test('tasks of a deleted column move or go with it, and done ones stay done', () => {
    const store = board();
    store.deleteLaneWith('list', 'l-trip', 'finished', { move: 'plan' });
    expect(store.data.tasks).toMatchObject([
      { laneId: 'plan', status: 'open' },
      { laneId: 'plan', status: 'done' },
    ]);
    expect(store.lastUndo?.label).toBe('Deleted the column');
    store.deleteLaneWith('list', 'l-trip', 'plan', { remove: true });
    expect(store.data.tasks).toEqual([]);
    expect(store.undo()).toBe('Deleted the column and its tasks');
    expect(store.data.tasks).toHaveLength(2);
    expect(store.lanes('list', 'l-trip')).toHaveLength(5);
  });

  test.each([{ remove: true } as const, { move: 'plan' }])(
    'a task that shows in another column by now stays when its old one is deleted with %o',
    (choice) => {
      const store = board();
      store.setTaskLane('t-pack', 'today');
      expect(store.laneTasks('list', 'l-trip', 'today')).toHaveLength(1);
      store.updateTask('t-pack', { scheduledFor: '2026-03-03' });
      expect(store.laneTasks('list', 'l-trip', 'today')).toEqual([]);
      store.deleteLaneWith('list', 'l-trip', 'today', choice);
      expect(store.data.tasks[0]).toMatchObject({ title: 'Pack', laneId: 'today' });
    },
  );
});
