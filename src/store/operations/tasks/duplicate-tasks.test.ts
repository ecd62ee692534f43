import { expect, test } from 'vitest';
import { makeList, makeNote, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { Comment } from '#plan/document/history-types.ts';
import type { TaskStep } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';

const step = (text: string, done = false): TaskStep => ({ id: `st-${text}`, text, done, order: 0 });
const comment = (id: string): Comment => ({
  id,
  at: `2024-01-0${id}T08:00:00.000Z`,
  by: { name: 'Ann' },
  text: id,
});
const file = (id: string) => ({
  id,
  imageId: id,
  name: id,
  type: 'text/plain',
  size: 1,
  addedAt: '2024-01-01T08:00:00.000Z',
});

test('of duplicate tasks, the oldest takes over everything that belonged to the others', () => {
  const store = makeStore({
    tasks: [
      makeTask('Call Ann', {
        steps: [step('Find number'), step('Ring')],
        comments: [comment('2')],
        tags: ['phone'],
        attachments: [file('a')],
      }),
      makeTask('call  ann.', {
        id: 't-twin',
        createdAt: '2024-01-02T09:00:00.000Z',
        steps: [step('ring', true), step('Thank')],
        comments: [comment('1')],
        tags: ['family', 'phone'],
        attachments: [file('b')],
        noteId: 'n-number',
        links: [{ kind: 'goal', id: 'g-friends' }],
      }),
      makeTask('Next call', { seriesId: 't-twin' }),
      makeTask('Call Bob'),
    ],
    notes: [makeNote('Number', { attachedToType: 'task', attachedToId: 't-twin' })],
    checkIns: [
      {
        id: 'ci-1',
        targetType: 'task',
        targetId: 't-twin',
        slot: 'morning',
        at: null,
        ask: '',
        status: 'on',
        createdAt: '2024-01-01',
        order: 0,
      },
    ],
  });

  expect(store.mergeTwinTasks()).toBe(1);
  const [kept, next] = store.data.tasks;
  expect(store.data.tasks.map(({ title }) => title)).toEqual(['Call Ann', 'Next call', 'Call Bob']);
  expect(kept).toMatchObject({ tags: ['phone', 'family'], attachments: [{ id: 'a' }, { id: 'b' }] });
  expect(kept?.steps?.map(({ text, done }) => [text, done])).toEqual([
    ['Find number', false],
    ['Ring', true],
    ['Thank', false],
  ]);
  expect(kept?.comments?.map(({ id }) => id)).toEqual(['1', '2']);
  expect(kept?.links).toEqual([
    { kind: 'goal', id: 'g-friends' },
    { kind: 'note', id: 'n-number' },
  ]);
  expect(next?.seriesId).toBe(kept?.id);
  expect(store.data.notes[0]?.attachedToId).toBe(kept?.id);
  expect(store.data.checkIns[0]?.targetId).toBe(kept?.id);
});

test.each([
  ['read the same', undefined, undefined],
  ['read the same and have a Google task each', 'google-1', 'google-2'],
  ['stand for one Google task', 'google-1', 'google-1'],
])('tasks that %s stay apart once their merge was taken back', (_, one, other) => {
  const tasks = [
    makeTask('Call', { gtaskId: one ?? null }),
    makeTask('Call', { id: 't-2', gtaskId: other ?? null }),
  ];
  const store = makeStore({ tasks });
  store.addTask('Something else');

  expect(store.mergeTwinTasks()).toBe(1);
  expect(store.data.tasks).toHaveLength(2);
  expect(store.undo()).toBe('Merged duplicate tasks');
  expect(store.data.tasks.filter(({ title }) => title === 'Call')).toHaveLength(2);
  expect(store.mergeTwinTasks()).toBe(0);
  expect(store.canUndo).toBe(false);
});

test('a task that is written down a second time is merged', () => {
  const store = makeStore();
  for (const title of ['Milk run', 'milk run.', 'Bread']) store.addTask(title);
  expect(store.mergeTwinTasks()).toBe(1);
  expect(store.data.tasks).toHaveLength(2);
});

test.each<[string, (store: PlanStore) => void]>([
  ['their list is deleted', (store) => store.deleteList('l-old', 'l-new')],
  ['their column is deleted', (store) => store.deleteLaneWith('list', 'l-old', 'bed', { move: 'kitchen' })],
])('tasks that stood apart stay apart when %s and they move beside equal ones', (_, move) => {
  const lanes = ['kitchen', 'bed'].map((id, order) => ({ id, name: id, order }));
  const store = makeStore({
    lists: [makeList('Old', { lanes }), makeList('New')],
    tasks: [
      makeTask('Read the meter', { id: 't-new', listId: 'l-new' }),
      makeTask('Read the meter', { id: 't-kitchen', listId: 'l-old', laneId: 'kitchen' }),
      makeTask('Read the meter', { id: 't-bed', listId: 'l-old', laneId: 'bed' }),
    ],
  });
  move(store);
  expect(store.mergeTwinTasks()).toBe(0);
  expect(store.data.tasks).toHaveLength(3);
});

test('the Google task of a merged duplicate is removed, unless the kept task is linked to it', () => {
  const store = makeStore({
    tasks: [
      makeTask('Call', { gtaskId: 'kept' }),
      makeTask('Call', { id: 't-2', gtaskId: 'other', createdAt: '2024-01-02T09:00:00.000Z' }),
      makeTask('Call back', { id: 't-3', gtaskId: 'kept', updatedAt: '2023-01-01T09:00:00.000Z' }),
    ],
  });
  store.mergeTwinTasks();
  store.mergeTwinTasks();
  expect(store.data.tasks.map(({ gtaskId }) => gtaskId)).toEqual(['kept']);
  expect(store.data.gtaskGone?.map(({ id, why }) => [id, why])).toEqual([['other', 'deleted']]);
});
