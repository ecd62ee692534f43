import { expect, test } from 'vitest';
import { recordById } from '#foundation/records.ts';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeHabit, makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { listedTrash } from '#plan/changes/trash.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { mergeFromBase } from '#plan/sync/merge-from-base.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import type { PlanStore } from '#store/plan-store.ts';

const copyOf = (plan: PlanDocument): PlanDocument => JSON.parse(JSON.stringify(plan));
const listed = (store: PlanStore) =>
  listedTrash(store.data).map(({ kind, title, count }) => [kind, title, count]);

type Edit = (store: PlanStore) => void;

/** A plan that two devices have changed separately, one a minute after the other. */
async function changedApart(first: Edit, second: Edit): Promise<PlanStore> {
  setClock('2026-04-20T12:00:00Z');
  const plan = upgradePlan(
    makePlan({
      lists: [makeList('Inbox', { isInbox: true }), makeList('House', { servesGoalId: 'g-fit' })],
      tasks: ['Paint the door', 'Sweep'].map((title) => makeTask(title, { listId: 'l-house' })),
      goals: [makeGoal('Fit')],
      habits: [makeHabit('Run', { goalId: 'g-fit' })],
      habitEntries: [{ habitId: 'hb-run', date: '2026-04-19', state: 'done' }],
    }),
  );
  const devices = [];
  for (const [minute, edit] of [first, second].entries()) {
    setClock(`2026-04-20T12:1${minute}:00Z`);
    const store = makeStore(copyOf(plan));
    edit(store);
    // Deletions go to the trash when the running code has ended.
    await Promise.resolve();
    devices.push(copyOf(store.data));
  }
  const [mine, theirs] = devices as [PlanDocument, PlanDocument];
  return makeStore(upgradePlan(mergeFromBase(copyOf(plan), mine, theirs)));
}

const deleteDoor: Edit = (store) => store.deleteTask('t-paint-the-door');
const door = ['task', 'Paint the door', 1];

test.each<[string, Edit, Edit, unknown[][]]>([
  [
    'a task that another device has renamed',
    deleteDoor,
    (store) => store.updateTask('t-paint-the-door', { title: 'Paint it red' }),
    [],
  ],
  ['a task that both have deleted', deleteDoor, deleteDoor, [door]],
  [
    'a task that one has deleted alone, and the other with its list',
    deleteDoor,
    (store) => store.deleteList('l-house'),
    [['board', 'House', 1]],
  ],
  [
    'a task that one has deleted before somebody else did so on a shared list',
    deleteDoor,
    (store) => store.releaseSharedTask('t-paint-the-door'),
    [door],
  ],
  [
    'a task that one has deleted after somebody else did so on a shared list',
    (store) => store.releaseSharedTask('t-paint-the-door'),
    deleteDoor,
    [door],
  ],
  [
    'a habit that was renamed, but has lost its marks',
    (store) => store.deleteHabit('hb-run'),
    (store) => store.updateHabit('hb-run', { label: 'Run far' }),
    [['habit', 'Run', 1]],
  ],
])('the trash lists what is gone, once: %s', async (_, first, second, expected) => {
  const store = await changedApart(first, second);
  expect(listed(store)).toEqual(expected);
  for (const { id } of listedTrash(store.data)) store.restoreFromTrash(id);
  expect(listed(store)).toEqual([]);
  const open = store.data.tasks.filter(({ status }) => status === 'open');
  expect([open.length, store.data.habits.length, store.entries.length]).toEqual([2, 1, 1]);
});

test('a goal that stays because another device has renamed it keeps its lists and habits', async () => {
  const store = await changedApart(
    (store) => store.deleteGoal('g-fit'),
    (store) => store.updateGoal('g-fit', { title: 'Fitter' }),
  );
  const { goals, habits, lists } = store.data;
  expect([listed(store), goals.map(({ title }) => title)]).toEqual([[], ['Fitter']]);
  expect(habits[0]?.goalId).toBe('g-fit');
  expect(lists.find(({ name }) => name === 'House')?.servesGoalId).toBe('g-fit');
});

test('what was deleted first is still there after hundreds of other deletions', async () => {
  const tasks = Array.from({ length: 320 }, (_, at) => makeTask(`Box ${at}`));
  const store = makeStore({ lists: [makeList('House')], tasks });
  store.deleteList('l-house');
  for (const { id } of tasks) {
    await Promise.resolve();
    store.deleteTask(id);
  }
  expect(store.restoreFromTrash(store.trash.at(-1)?.id ?? '')).toBe(true);
  expect(recordById(store.data.lists, 'l-house')).toBeDefined();
});

test('of very many deletions, the newest are kept, also when they come from two devices', () => {
  setClock('2026-04-20T12:00:00Z');
  const deletedOn = (day: string) =>
    Array.from({ length: 2_000 }, (_, at) => ({
      ...{ id: `${day}-${at}`, kind: 'task', title: 'Box', count: 1, changes: [] },
      deletedAt: `2026-04-${day}T09:00:00.000Z`,
    }));
  const [base, phone, laptop] = [[], deletedOn('18'), deletedOn('19')].map((trash) => makePlan({ trash }));
  if (!base || !phone || !laptop) throw new Error('There are no plans.');
  const store = makeStore(mergeFromBase(base, phone, laptop));
  const days = () => [store.trash.length, store.trash.filter(({ id }) => id.startsWith('19')).length];
  expect(days()).toEqual([3_000, 2_000]);
  const { id } = store.addTask('New');
  store.deleteTask(id);
  store.undoSurvives(store.data);
  expect([store.data.trash?.[0]?.title, ...days()]).toEqual(['New', 3_000, 2_000]);
});

test('a pillar that comes back has its notebooks again, unless they were given to another one', async () => {
  const store = makeStore({ pillars: [makePillar('Body'), makePillar('Mind')] });
  const pads = ['Log', 'Diary'].map((name) => store.addNotepad(name).id);
  for (const id of pads) store.updateNotepad(id, { pillarId: 'p-body', pillarIds: ['p-body'] });
  store.deletePillar('p-body');
  await Promise.resolve();
  const [log = '', diary = ''] = pads;
  store.addSection(log, 'Runs');
  store.updateNotepad(diary, { pillarId: 'p-mind', pillarIds: ['p-mind'] });
  store.restoreFromTrash(store.trash[0]?.id ?? '');
  expect(store.data.notepads).toMatchObject([
    { pillarId: 'p-body', pillarIds: ['p-body'], sections: [{ name: 'Notes' }, { name: 'Runs' }] },
    { pillarId: 'p-mind', pillarIds: ['p-mind'] },
  ]);
});

test('a task that two devices have deleted comes back as it was last, and goes for good from both entries', async () => {
  const write: Edit = (store) => {
    store.updateTask('t-paint-the-door', { note: 'Two coats' });
    deleteDoor(store);
  };
  for (const edits of [
    [write, deleteDoor],
    [deleteDoor, write],
  ] as const) {
    const store = await changedApart(...edits);
    const [entry] = listedTrash(store.data);
    store.restoreFromTrash(entry?.id ?? '');
    expect(store.data.tasks.find(({ id }) => id === 't-paint-the-door')?.note).toBe('Two coats');
    store.undo();
    expect(listed(store)).toEqual([door]);
    store.deleteFromTrash(entry?.id ?? '');
    expect(listed(store)).toEqual([]);
  }
});

test('a task that somebody else has deleted on a shared list is in the trash, though it stays in the plan', async () => {
  const store = makeStore({ tasks: [makeTask('Pack'), makeTask('Book')] });
  const stays = () => store.data.tasks.map(({ id, status }) => [id, status]);
  for (const id of ['t-pack', 't-book']) store.releaseSharedTask(id);
  expect(listed(store).sort()).toEqual([
    ['task', 'Book', 1],
    ['task', 'Pack', 1],
  ]);
  expect(store.restoreFromTrash('t-pack')).toBe(true);
  expect([listed(store), stays()]).toEqual([
    [['task', 'Book', 1]],
    [
      ['t-pack', 'open'],
      ['t-book', 'released'],
    ],
  ]);
  store.deleteFromTrash('t-book');
  store.releaseSharedTask('t-pack');
  store.deleteTask('t-pack');
  await Promise.resolve();
  store.restoreFromTrash(store.trash[0]?.id ?? '');
  expect([listed(store), stays()]).toEqual([[], [['t-pack', 'open']]]);
  store.releaseSharedTask('t-pack');
  store.emptyTrash();
  expect([listed(store), stays()]).toEqual([[], []]);
});
