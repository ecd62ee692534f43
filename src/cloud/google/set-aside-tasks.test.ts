import { expect, test, vi } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { GoogleList } from '#kit/google-tasks.ts';
import { makeList, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { GoogleTasksError } from '#plan/calendar/google-access.ts';
import { mergeFromBase } from '#plan/sync/merge-from-base.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type GoogleAccess, GoogleTasksSync } from './tasks-sync.ts';

class ListSync extends GoogleTasksSync {}
const access = { isConfigured: () => true, isConnected: () => true } as GoogleAccess;

test.each<[string, (store: PlanStore) => void, (store: PlanStore) => unknown]>([
  ['skipped', (store) => store.skipOccurrence('t-pick'), (store) => store.undo()],
  [
    'deleted by a guest',
    (store) => store.releaseSharedTask('t-pick'),
    (store) => store.returnSharedTask('t-pick'),
  ],
])(
  'a task that was %s isn’t left open in Google, and comes back there when it does here',
  async (_, setAside, bringBack) => {
    setClock('2026-03-03T10:00:00.000Z');
    const google = new GoogleList();
    const repeat = { unit: 'week', n: 1, from: 'scheduled' } as const;
    const pick = makeTask('Pick', { listId: 'l-home', repeat, scheduledFor: '2026-03-03' });
    const store = makeStore({ lists: [makeList('Home', { gtaskListId: 'G' })], tasks: [pick] });
    const sync = async () => {
      vi.setSystemTime(Date.now() + 60_000);
      await new ListSync(store, access, google).syncTasks(false);
    };
    const days = () => google.live.map(({ due }) => due?.slice(0, 10)).sort();
    await sync();
    setAside(store);
    await sync();
    await sync();
    expect(days()).toEqual(['2026-03-10']);
    bringBack(store);
    await sync();
    await sync();
    expect(days()).toEqual(['2026-03-03']);

    // The same before Google has heard of it.
    google.onRequest = (_moment, what) => {
      if (what === 'delete') throw new GoogleTasksError('Quota exceeded.', 403);
    };
    setAside(store);
    await sync();
    google.onRequest = () => {};
    bringBack(store);
    await sync();
    await sync();
    expect(days()).toEqual(['2026-03-03']);
  },
);

test('what was set aside before its list was linked, or done in Google, stays there', async () => {
  setClock('2026-03-03T10:00:00.000Z');
  const google = new GoogleList();
  const store = makeStore({
    lists: [makeList('Home')],
    tasks: [makeTask('Old', { listId: 'l-home' }), makeTask('Done', { listId: 'l-home' })],
  });
  const sync = async () => {
    vi.setSystemTime(Date.now() + 60_000);
    await new ListSync(store, access, google).syncTasks(false);
  };
  store.setGtaskList('list', 'l-home', 'G');
  await sync();
  store.setGtaskList('list', 'l-home', null);
  store.releaseTask('t-old', 'No longer needed');
  vi.setSystemTime(Date.now() + 60_000);
  store.setGtaskList('list', 'l-home', 'G');
  await sync();
  google.write(google.live.find(({ title }) => title === 'Done')?.id, { status: 'completed' });
  await sync();
  store.releaseTask('t-done', 'No longer needed');
  await sync();
  expect(google.live.map(({ title }) => title).sort()).toEqual(['Done', 'Old']);
});

test('a deleted task that is brought back stays, also when another device has deleted it in Google', async () => {
  setClock('2026-03-03T10:00:00.000Z');
  const google = new GoogleList();
  const lists = [makeList('Home', { gtaskListId: 'G' })];
  const store = makeStore({ lists, tasks: [makeTask('Invoice', { listId: 'l-home' })] });
  const sync = async (device: PlanStore) => {
    vi.setSystemTime(Date.now() + 60_000);
    await new ListSync(device, access, google).syncTasks(false);
  };
  await sync(store);
  store.deleteTask('t-invoice');
  const base = structuredClone(store.data);
  const phone = makeStore(structuredClone(base));
  await sync(phone);
  expect(google.live).toEqual([]);

  store.undo();
  store.takeOver(mergeFromBase(base, store.data, phone.data));
  await sync(store);
  await sync(store);
  expect(store.data.tasks).toMatchObject([{ title: 'Invoice', status: 'open' }]);
  expect(google.live).toMatchObject([{ title: 'Invoice', status: 'needsAction' }]);
});

test('a task that is moved to a list without a link stays in Google, and isn’t doubled by moving it back or linking again', async () => {
  setClock('2026-03-03T10:00:00.000Z');
  const google = new GoogleList();
  const lists = [
    makeList('Ann', { gtaskListId: 'G' }),
    makeList('Ben', { gtaskUnlinkedAt: '2026-02-03T10:00:00.000Z' }),
  ];
  const store = makeStore({ lists, tasks: [makeTask('Call', { listId: 'l-ann' })] });
  for (const listId of ['l-ann', 'l-ben', 'l-ann']) {
    store.moveTaskToList('t-call', listId);
    for (const linked of ['G', null, 'G']) {
      vi.setSystemTime(Date.now() + 60_000);
      store.setGtaskList('list', 'l-ann', linked);
      await new ListSync(store, access, google).syncTasks(false);
    }
    expect(google.live).toMatchObject([{ title: 'Call' }]);
    expect(store.data.tasks).toMatchObject([{ title: 'Call', listId }]);
  }
});

test.each([0, 1])(
  'a task that is moved back stays if its Google task was deleted %i syncs ago',
  async (syncs) => {
    setClock('2026-03-03T10:00:00.000Z');
    const google = new GoogleList();
    const lists = [makeList('Ann', { gtaskListId: 'G' }), makeList('Ben')];
    const store = makeStore({ lists, tasks: [makeTask('Call', { listId: 'l-ann' })] });
    const sync = async () => {
      vi.setSystemTime(Date.now() + 60_000);
      await new ListSync(store, access, google).syncTasks(false);
    };
    await sync();
    store.moveTaskToList('t-call', 'l-ben');
    await sync();
    for (const { id } of google.live) google.delete(id);
    if (syncs) await sync();
    vi.setSystemTime(Date.now() + 60_000);
    store.moveTaskToList('t-call', 'l-ann');
    await sync();
    expect(store.data.tasks).toMatchObject([{ title: 'Call', status: 'open', listId: 'l-ann' }]);
    expect(google.live).toMatchObject([{ title: 'Call' }]);
  },
);

test('a task that is deleted in Google after it was moved to its list goes here, too, even if Google doesn’t say when', async () => {
  setClock('2026-03-03T10:00:00.000Z');
  const google = new GoogleList();
  const lists = [makeList('Ann', { gtaskListId: 'G' }), makeList('Ben')];
  const store = makeStore({
    lists,
    tasks: ['Call', 'Pay'].map((title) => makeTask(title, { listId: 'l-ben' })),
  });
  const sync = async () => {
    vi.setSystemTime(Date.now() + 60_000);
    await new ListSync(store, access, google).syncTasks(false);
  };
  for (const { id } of store.data.tasks) store.moveTaskToList(id, 'l-ann');
  await sync();
  const [call, pay] = google.live;
  google.delete(call?.id ?? '');
  google.tasks.set(pay?.id ?? '', { id: pay?.id ?? '', deleted: true });
  await sync();
  expect(store.data.tasks.map(({ status }) => status)).toEqual(['released', 'released']);
});

test('a repeating task that is ticked in Google, and moved here before the next sync, is done for its day only', async () => {
  setClock('2026-03-03T10:00:00.000Z');
  const google = new GoogleList();
  const repeat = { unit: 'day', n: 1, from: 'scheduled' } as const;
  const water = makeTask('Water', { listId: 'l-home', repeat, scheduledFor: '2026-03-03' });
  const store = makeStore({ lists: [makeList('Home', { gtaskListId: 'G' })], tasks: [water] });
  const sync = async () => {
    vi.setSystemTime(Date.now() + 60_000);
    await new ListSync(store, access, google).syncTasks(false);
  };
  await sync();
  for (const { id } of google.live) {
    google.write(id, { status: 'completed', completed: new Date().toISOString() });
  }
  store.moveToDay(['t-water'], '2026-03-04');
  for (let times = 0; times < 3; times++) await sync();
  expect(store.data.tasks).toMatchObject([
    { status: 'done', scheduledFor: '2026-03-03' },
    { status: 'open', scheduledFor: '2026-03-04' },
  ]);
  expect(google.live.map(({ status, due }) => `${status} ${due?.slice(0, 10)}`)).toEqual([
    'completed 2026-03-03',
    'needsAction 2026-03-04',
  ]);
});

test('what guests have deleted goes from Google five by five, and what is brought back meanwhile stays', async () => {
  setClock('2026-03-03T10:00:00.000Z');
  const google = new GoogleList();
  const tasks = Array.from({ length: 12 }, (_, at) => makeTask(`Song ${at}`, { listId: 'l-band' }));
  const store = makeStore({ lists: [makeList('Band', { gtaskListId: 'G' })], tasks });
  const sync = async () => {
    vi.setSystemTime(Date.now() + 60_000);
    await new ListSync(store, access, google).syncTasks(false);
    return google.live.length;
  };
  expect(await sync()).toBe(12);
  for (const { id } of tasks) store.releaseSharedTask(id);
  expect(await sync()).toBe(7);
  const left = tasks.filter(({ title }) => google.live.some((task) => task.title === title));
  for (const { id } of left.slice(1)) store.returnSharedTask(id);
  expect(await sync()).toBe(6);
  expect(await sync()).toBe(6);
});

test('what was set aside with an earlier version stays in Google, and finds its task there when it is back', async () => {
  setClock('2026-03-03T10:00:00.000Z');
  const google = new GoogleList();
  const lists = [makeList('Home', { gtaskListId: 'G' })];
  const before = makeStore({
    lists,
    tasks: ['Old', 'New'].map((title) => makeTask(title, { listId: 'l-home' })),
  });
  const sync = async (device: PlanStore) => {
    vi.setSystemTime(Date.now() + 60_000);
    await new ListSync(device, access, google).syncTasks(false);
    return google.live.map(({ title }) => title).sort();
  };
  await sync(before);
  before.releaseTask('t-old', 'No longer needed');
  const store = makeStore(upgradePlan(structuredClone(before.data)));
  expect(await sync(store)).toEqual(['New', 'Old']);
  store.updateTask('t-old', { status: 'open', releasedAt: null, releasedReason: null });
  expect(await sync(store)).toEqual(['New', 'Old']);

  store.releaseTask('t-old', 'No longer needed');
  upgradePlan(store.data);
  expect(await sync(store)).toEqual(['New']);
});

test('what others had deleted with an earlier version doesn’t come back when the Trash is emptied', async () => {
  setClock('2026-03-03T10:00:00.000Z');
  const google = new GoogleList();
  const lists = [makeList('Band', { gtaskListId: 'G' })];
  const before = makeStore({ lists, tasks: [makeTask('Song', { listId: 'l-band' })] });
  await new ListSync(before, access, google).syncTasks(false);
  before.releaseSharedTask('t-song');
  const store = makeStore(upgradePlan(structuredClone(before.data)));
  store.emptyTrash();
  for (let times = 0; times < 2; times++) {
    vi.setSystemTime(Date.now() + 60_000);
    await new ListSync(store, access, google).syncTasks(false);
  }
  expect(store.data.tasks).toEqual([]);
});
