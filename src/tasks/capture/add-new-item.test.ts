import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeHabit, makeList, makePillar, makeTask } from '#kit/plans.ts';
import { makeSketch } from '#kit/sketches.ts';
import { makeStore } from '#kit/stores.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { NewItemOptions } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { addNewHabit, addNewNote, addNewTask } from './add-new-item.ts';
import { type NewItem, newItem } from './new-item.ts';

function itemOf(
  store: PlanStore,
  title: string,
  options: Partial<NewItemOptions> = {},
  task: Partial<NewItem['task']> = {},
): NewItem {
  const item = newItem(store, { kind: 'task', toast: () => {}, ...options, title }, '');
  Object.assign(item.task, task);
  return item;
}

test('A new task takes the chosen values first, then the typed ones, then the defaults of its list', () => {
  setClock('2026-03-03T10:00:00Z');
  const lists = [
    makeList('Inbox', { isInbox: true, isDefault: true }),
    makeList('Home', { taskDefaults: { day: 'tomorrow' } }),
    makeList('Work'),
  ];
  const board = { kind: 'list', id: 'l-home' } as const;
  const slot = { date: '2026-03-09', start: '15:00', lengthMin: 45 };
  const repeat = { unit: 'day', n: 1, from: 'scheduled' } as const;
  const cases: [
    title: string,
    options: Partial<NewItemOptions>,
    picked: Partial<NewItem['task']>,
    result: Partial<Task>,
  ][] = [
    ['Sweep', { board }, {}, { listId: 'l-home', scheduledFor: '2026-03-04' }],
    ['Sweep', { board, day: null }, {}, { scheduledFor: null }],
    [
      'Sweep friday 3pm',
      { board },
      {},
      { title: 'Sweep', scheduledFor: '2026-03-06', scheduledStart: '15:00' },
    ],
    ['Sweep #Work', { board }, {}, { listId: 'l-work', scheduledFor: null }],
    ['Sweep #Work', { board }, { listId: 'l-inbox' }, { listId: 'l-inbox' }],
    ['Sweep friday', { board }, { day: null }, { title: 'Sweep friday', scheduledFor: null }],
    ['Sweep at 3pm', { day: '2026-03-07' }, {}, { scheduledFor: '2026-03-07', scheduledStart: '15:00' }],
    ['Sweep daily', { day: '2026-03-07' }, {}, { title: 'Sweep', scheduledFor: '2026-03-07' }],
    ['Sweep at 3pm', {}, {}, { scheduledFor: '2026-03-03', scheduledStart: '15:00' }],
    ['Sweep', { slot }, {}, { scheduledFor: '2026-03-09', scheduledStart: '15:00', estimateMin: 45 }],
    ['Sweep ~2h', { slot }, { time: '16:00' }, { scheduledStart: '16:00', estimateMin: 120 }],
    ['Sweep !high', {}, { impact: 'medium' }, { title: 'Sweep', impact: 'medium' }],
    ['Sweep', {}, { repeat }, { scheduledFor: '2026-03-03', repeat }],
    ['remind me to sweep friday', {}, {}, { title: 'sweep', remindAt: '2026-03-06T09:00' }],
    [
      'remind me to sweep',
      {},
      { reminder: { kind: 'at', at: '2026-03-05T08:00' } },
      { remindAt: '2026-03-05T08:00' },
    ],
    ['', {}, {}, { title: 'New task' }],
  ];
  for (const [title, options, picked, result] of cases) {
    const store = makeStore({ lists: structuredClone(lists) });
    const task = addNewTask(itemOf(store, title, options, picked));
    expect(task, `${title} ${JSON.stringify({ ...options, ...picked })}`).toMatchObject(result);
  }
  const quiet = addNewTask(itemOf(makeStore(), 'remind me to sweep', {}, { reminder: null }));
  expect(quiet.remindAt ?? null).toBeNull();
});

test('a day typed before midnight stays the same day when the task is added after it', () => {
  const cases: [title: string, day: string][] = [
    ['Collect the pills tomorrow 10am', '2026-03-06'],
    ['Collect the pills friday', '2026-03-06'],
    // The rest of the old day is over.
    ['Collect the pills today', '2026-03-06'],
    ['Collect the pills at 10am', '2026-03-06'],
  ];
  for (const [title, scheduledFor] of cases) {
    setClock('2026-03-05T23:57:00Z');
    const item = itemOf(makeStore(), title);
    setClock('2026-03-06T00:05:00Z');
    expect(addNewTask(item), title).toMatchObject({ title: 'Collect the pills', scheduledFor });
  }
});

test('a morning hour that is typed in the evening is that of tomorrow, also where tasks for today are added', () => {
  setClock('2026-03-05T22:00:00Z');
  const [today, tomorrow] = ['2026-03-05', '2026-03-06'];
  const slot = { date: today, start: '23:00' };
  const cases: [
    title: string,
    options: Partial<NewItemOptions>,
    task: Partial<NewItem['task']>,
    day: string,
  ][] = [
    ['Check the drip at 3am', { day: today }, {}, tomorrow],
    ['Check the drip at 11pm', { day: today }, {}, today],
    ['Check the drip', { day: today }, {}, today],
    ['Check the drip at 3am', { day: '2026-03-09' }, {}, '2026-03-09'],
    ['Check the drip at 3am', { day: today }, { day: today }, today],
    ['Check the drip at 3am', { slot }, {}, today],
  ];
  for (const [title, options, task, scheduledFor] of cases) {
    const added = addNewTask(itemOf(makeStore(), title, options, task));
    expect(added, `${title} ${JSON.stringify({ ...options, ...task })}`).toMatchObject({ scheduledFor });
  }
  const store = makeStore();
  const make = (title: string) => void store.addTask(title, { scheduledFor: today });
  const asked = addNewTask(itemOf(store, 'Remind me to check the drip at 3am', { make }));
  expect(asked).toMatchObject({ scheduledFor: tomorrow, remindAt: `${tomorrow}T03:00` });
});

test('A new task was never put off, although the typed day takes the place of the one that it was made for', () => {
  setClock('2026-03-03T10:00:00Z');
  const store = makeStore({ lists: [makeList('Inbox', { isInbox: true })] });
  const day = '2026-03-04';
  const make = (title: string) => void store.addTask(title, { scheduledFor: day });
  const { id } = addNewTask(itemOf(store, 'Call Ben friday at 10', { day, make }));
  expect(store.data.tasks[0]).toMatchObject({ title: 'Call Ben', scheduledFor: '2026-03-06' });
  expect(store.data.tasks[0]).not.toHaveProperty('moves');
  store.scheduleTask(id, '2026-03-07');
  expect(store.data.tasks[0]?.moves).toBe(1);
});

test('A task made in a column stays there unless the person chooses another list', () => {
  setClock('2026-03-03T10:00:00Z');
  const cases: [title: string, picked: Partial<NewItem['task']>, result: Partial<Task>][] = [
    ['Run', {}, { laneId: 'next', scheduledFor: '2026-03-10', scheduledStart: '09:00', listId: 'l-race' }],
    ['Run friday', {}, { laneId: 'next', scheduledFor: '2026-03-06', scheduledStart: '09:00' }],
    ['Run at 6pm', {}, { scheduledFor: '2026-03-10', scheduledStart: '18:00' }],
    ['Run', { listId: 'l-home' }, { laneId: null, listId: 'l-home', scheduledFor: '2026-03-10' }],
  ];
  for (const [title, picked, result] of cases) {
    const store = makeStore({
      goals: [makeGoal('Race')],
      lists: [
        makeList('Inbox', { isInbox: true, isDefault: true }),
        makeList('Race', { isDefault: true, goalId: 'g-race', taskDefaults: { day: 'today' } }),
        makeList('Home'),
      ],
    });
    const make = (name: string) => {
      const fields = {
        goalId: 'g-race',
        laneId: 'next',
        scheduledFor: '2026-03-10',
        scheduledStart: '09:00',
      };
      store.addTask(name, fields);
    };
    const task = addNewTask(itemOf(store, title, { board: { kind: 'goal', id: 'g-race' }, make }, picked));
    expect(task, title).toMatchObject({ title: 'Run', ...result });
    expect(store.data.tasks).toHaveLength(1);
  }
});

test('Undoing once removes a new task with everything that was set on it', () => {
  const store = makeStore({ pillars: [makePillar('Body')], goals: [makeGoal('Race')] });
  const before = structuredClone(store.data);
  store.batch('Something older', () => store.addTask('Older'));
  const item = itemOf(store, 'Run tomorrow 7am !high ~1h every day #Race', {
    pillarId: 'p-body',
    tag: 'sport',
  });
  expect(addNewTask(item)).toMatchObject({ goalId: 'g-race', pillarIds: ['p-body'], tags: ['sport'] });
  expect(store.undo()).toBe('Added a task');
  expect(store.data.tasks.map(({ title }) => title)).toEqual(['Older']);
  store.undo();
  expect(store.data.tasks).toEqual(before.tasks);
});

test('A task made on the page of a goal belongs to it', () => {
  const store = makeStore({ goals: [makeGoal('Race')], lists: [makeList('Inbox', { isInbox: true })] });
  const task = addNewTask(itemOf(store, 'Run', { board: { kind: 'goal', id: 'g-race' } }));
  expect(task).toMatchObject({ goalId: 'g-race', listId: 'l-inbox' });
});

test('A pillar or goal that the title names is linked unless the person removes the link', () => {
  const plan = { pillars: [makePillar('Body'), makePillar('Mind')], tasks: [makeTask('Old')] };
  const options = { pillarId: 'p-mind' };
  const named = addNewTask(itemOf(makeStore(plan), 'Run #Body', options));
  expect(named.pillarIds).toEqual(['p-mind', 'p-body']);
  const off = addNewTask(itemOf(makeStore(plan), 'Run #Body', options, { unlinkedKey: 'pillar:p-body' }));
  expect(off).toMatchObject({ title: 'Run', pillarId: 'p-mind' });
  expect(off.pillarIds ?? ['p-mind']).toEqual(['p-mind']);
});

test('A new habit goes to the chosen list and pillars, whoever creates it', () => {
  const lists = [makeList('Home', { pillarId: 'p-mind' }), makeList('Work')];
  const store = makeStore({
    lists,
    pillars: [makePillar('Body'), makePillar('Mind')],
    habits: [makeHabit('Old')],
  });
  const make = (title: string) => void store.addHabit(title, { listId: 'l-work' });
  const item = itemOf(store, 'Stretch', { kind: 'habit', pillarId: 'p-body', make });
  item.habit.listId = 'l-home';
  expect(addNewHabit(item)).toMatchObject({ label: 'Stretch', listId: 'l-home', pillarId: 'p-body' });
  item.habit.listId = '';
  expect(addNewHabit(item)).toMatchObject({ listId: null, pillarId: 'p-body' });
  expect(store.data.habits).toHaveLength(3);
});

test('A note made in the column of pinned ones keeps its Priority Pin', () => {
  const store = makeStore();
  const make = (title: string) => store.setStarred('note', store.addNote({ title }).id, true);
  const { id } = addNewNote(itemOf(store, 'Idea', { kind: 'note', make }));
  expect(store.data.notes.find((note) => note.id === id)).toMatchObject({ starred: true, pinned: true });
});

test('A new note keeps its text, its sketch and its board', () => {
  setClock('2026-12-19T10:00:00Z');
  const store = makeStore();
  const board = { kind: 'list', id: 'l-inbox' } as const;
  const item = itemOf(store, '', { kind: 'note', board });
  item.note.sketch = makeSketch();
  expect(addNewNote(item)).toMatchObject({ title: 'Sketch Dec 19', sketches: [{ id: 'sk-1' }] });
  Object.assign(item.typed, { text: 'Milk', html: '<p>Milk</p>' });
  const note = addNewNote(item);
  expect(note).toMatchObject({
    title: 'Untitled',
    body: 'Milk',
    html: '<p>Milk</p>',
    attachedToId: 'l-inbox',
  });
});
