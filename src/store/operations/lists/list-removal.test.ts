import { beforeEach, describe, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeHabit, makeList, makeNote, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { listsOfNote } from '#plan/links/record-links.ts';

const now = '2026-03-04T10:00:00.000Z';

beforeEach(() => setClock(now));

function storeWithLists() {
  return makeStore({
    lists: [
      makeList('Inbox', { isInbox: true, isDefault: true, order: -1 }),
      makeList('Attic'),
      makeList('Garden', { pillarId: 'p-home', pillarIds: ['p-home'] }),
      makeList('Sleeping', { someday: true }),
      makeList('Hidden', { isDefault: true, goalId: 'g-run' }),
    ],
    tasks: [
      makeTask('Call'),
      makeTask('Sort boxes', { listId: 'l-attic', laneId: 'ln-1' }),
      makeTask('Sweep', { listId: 'l-attic', status: 'done' }),
    ],
    habits: [makeHabit('Air the rooms', { listId: 'l-attic' })],
    notes: [makeNote('Plan', { attachedToType: 'list', attachedToId: 'l-attic', laneId: 'ln-1' })],
  });
}

const listIds = (store: ReturnType<typeof storeWithLists>) => store.data.lists.map(({ id }) => id);

test('a deleted list takes its tasks along and lets go of its notes and habits, until it is undone', () => {
  const store = storeWithLists();
  const before = structuredClone(store.data.tasks);
  expect(store.deleteList('l-attic')).toBeUndefined();
  expect(store.data.tasks.map(({ title }) => title)).toEqual(['Call']);
  expect(store.data.habits[0]?.listId).toBeNull();
  expect(store.data.notes[0]).toMatchObject({ attachedToType: null, attachedToId: null, updatedAt: now });
  // With the column of the deleted list, the note would not be seen on another list.
  expect(store.data.notes[0]).not.toHaveProperty('laneId');
  expect(store.undo()).toBe('Deleted the list');
  expect(store.data.tasks.map(({ id }) => id)).toEqual(before.map(({ id }) => id));
  expect(store.data.notes[0]?.attachedToId).toBe('l-attic');
});

test('the tasks and habits of a deleted list move to another list when one is named', () => {
  const store = storeWithLists();
  expect(store.deleteList('l-attic', 'l-garden')).toBeUndefined();
  expect(store.data.tasks.slice(1)).toMatchObject([
    { title: 'Sort boxes', listId: 'l-garden', laneId: null, pillarId: 'p-home' },
    { title: 'Sweep', listId: 'l-garden', status: 'done' },
  ]);
  expect(store.data.habits[0]?.listId).toBe('l-garden');
  expect(listIds(store)).not.toContain('l-attic');
  expect(store.undo()).toBe('Moved its tasks and habits and deleted the list');
});

test('what only a secluded list has kept out of sight goes with it, or moves to another list', async () => {
  const onList = { attachedToType: 'list', attachedToId: 'l-diary' } as const;
  const store = makeStore({
    lists: [makeList('Inbox', { isInbox: true }), makeList('Diary', { secluded: true }), makeList('Attic')],
    tasks: [makeTask('Write', { listId: 'l-diary' })],
    habits: [makeHabit('Dream', { listId: 'l-diary' })],
    habitEntries: [{ habitId: 'hb-dream', date: '2026-03-03' }] as never,
    notes: [
      makeNote('Attached', { ...onList, laneId: 'ln-1' }),
      makeNote('Of the task', { attachedToType: 'task', attachedToId: 't-write' }),
      makeNote('Linked', { links: [{ kind: 'list', id: 'l-diary' }] }),
      makeNote('Also of a goal', {
        ...{ attachedToType: 'goal', attachedToId: 'g-run', laneId: 'ln-2' },
        links: [{ kind: 'list', id: 'l-diary' }],
      }),
    ],
    goals: [makeGoal('Run')],
  });
  const before = structuredClone(store.data.notes);
  const left = () => store.data.notes.map(({ title }) => title);
  store.deleteList('l-diary');
  expect([left(), store.data.habits, store.data.habitEntries]).toEqual([['Also of a goal'], [], []]);
  await Promise.resolve();
  const [entry] = store.data.trash ?? [];
  expect(entry).toMatchObject({ kind: 'board', title: 'Diary' });
  store.undo();
  expect(store.data.notes).toMatchObject(before);

  store.deleteList('l-diary', 'l-attic');
  expect(store.data.notes.map((note) => listsOfNote(note).join())).toEqual([
    'l-attic',
    '',
    'l-attic',
    'l-attic',
  ]);
  expect(store.data.notes.map(({ laneId }) => laneId)).toEqual([undefined, undefined, undefined, 'ln-2']);
  expect(store.data.habits[0]?.listId).toBe('l-attic');
});

describe('what cannot be deleted stays, with everything on it', () => {
  test.each([
    ['a list that is gone', ['l-gone'], 'That list no longer exists.'],
    ['to a list that is gone', ['l-attic', 'l-gone'], 'That list no longer exists.'],
    [
      'the list of a goal',
      ['l-hidden'],
      'That list belongs to its pillar, goal or project and goes with it.',
    ],
    [
      'the Inbox without another',
      ['l-inbox'],
      'Pick the list that takes Inbox’s place first: new tasks need somewhere to go.',
    ],
    [
      'the Inbox for a hidden list',
      ['l-inbox', 'l-hidden'],
      'Pick the list that takes Inbox’s place first: new tasks need somewhere to go.',
    ],
  ] as const)('%s', (_case, [id, target], refusal) => {
    const store = storeWithLists();
    const before = structuredClone(store.data);
    expect(store.deleteList(id, target)).toBe(refusal);
    expect(store.data).toEqual(before);
    expect(store.canUndo).toBe(false);
  });
});

test('tasks of a deleted list keep their goal, and their pillars on a list without one', () => {
  const store = storeWithLists();
  store.data.tasks.push(
    makeTask('Dig', { listId: 'l-garden', goalId: 'g-run', status: 'done' }),
    makeTask('Call Ben', { listId: 'l-garden', pillarId: 'p-job', pillarIds: ['p-job'] }),
  );
  const filed = () =>
    store.data.tasks
      .slice(-2)
      .map(({ listId, goalId, pillarIds }) => [listId, goalId ?? null, ...(pillarIds ?? [])].join());
  expect(store.deleteList('l-garden', 'l-inbox')).toBeUndefined();
  expect(filed()).toEqual(['l-inbox,g-run,p-home', 'l-inbox,,p-job']);
  store.undo();
  // “Moving” one to the list on which it is changes nothing, either.
  const before = filed();
  store.moveTaskToList('t-call-ben', 'l-garden');
  expect(filed()).toEqual(before);
});

test('another list becomes the Inbox before the Inbox is deleted', () => {
  const store = storeWithLists();
  expect(store.deleteList('l-inbox', 'l-garden', 'l-sleeping')).toBeUndefined();
  expect(store.inbox()).toMatchObject({ id: 'l-sleeping', isInbox: true, isCapture: true });
  expect(store.inbox()).not.toHaveProperty('someday');
  expect(store.data.tasks[0]).toMatchObject({ title: 'Call', listId: 'l-garden' });
  expect(store.undo()).toBe('Deleted the list and made another one the default');
  expect(store.inbox().id).toBe('l-inbox');
});
