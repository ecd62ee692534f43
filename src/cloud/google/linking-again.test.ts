import { beforeEach, expect, test, vi } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { GoogleList } from '#kit/google-tasks.ts';
import { makeList } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { mergeFromBase } from '#plan/sync/merge-from-base.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { type GoogleAccess, GoogleTasksSync } from './tasks-sync.ts';

class ListSync extends GoogleTasksSync {}
const access = { isConfigured: () => true, isConnected: () => true } as GoogleAccess;
const lists = ['Errands', 'Shopping', 'Home'].map((name) => makeList(name));
const [errands, shopping, home] = ['l-errands', 'l-shopping', 'l-home'] as const;

let google: GoogleList;
beforeEach(() => {
  setClock('2026-03-04T10:00:00.000Z');
  google = new GoogleList();
  for (const title of ['Beans', 'Rice']) google.write(undefined, { title, status: 'needsAction' });
});

const pass = () => vi.setSystemTime(Date.now() + 60_000);

/** Links a list to the Google list, or unlinks it, and syncs. Returns what the person is told. */
async function link(store: PlanStore, id: string, googleListId: string | null = 'G'): Promise<string> {
  pass();
  store.setGtaskList('list', id, googleListId);
  return (await new ListSync(store, access, google).syncBoard('list', id)).said;
}

const on = ({ data }: PlanStore, id: string) =>
  data.tasks.flatMap(({ listId, status, title }) => (listId === id && status === 'open' ? title : [])).sort();
const there = () => google.live.map(({ title }) => title).sort();

/** A plan whose list Errands was linked to the Google list and isn't any more. */
async function unlinked(): Promise<PlanStore> {
  const store = makeStore({ lists: structuredClone(lists) });
  expect(await link(store, errands)).toBe('2 changes.');
  await link(store, errands, null);
  pass();
  return store;
}
const idOf = ({ data }: PlanStore, title: string) =>
  data.tasks.find((task) => task.title === title)?.id ?? '';

const undo = (store: PlanStore) => store.undo();
const restore = (store: PlanStore) => store.restoreFromTrash(store.trash[0]?.id ?? '');

test.each<[string, (store: PlanStore) => unknown, string[]]>([
  ['was unlinked', () => {}, ['Beans', 'Rice']],
  ['was emptied', (store) => store.deleteTask(idOf(store, 'Beans')), ['Rice']],
  ['was deleted', (store) => store.deleteList(errands), []],
  [
    'was deleted while it was linked',
    async (store) => {
      await link(store, errands);
      store.deleteList(errands);
    },
    [],
  ],
  [
    'became a project while it was linked',
    async (store) => {
      await link(store, errands);
      store.convertBoard('list', errands, 'project');
    },
    ['Beans', 'Rice'],
  ],
])('everything comes to another list after the first one %s', async (_, change, left) => {
  const store = await unlinked();
  await change(store);
  expect(await link(store, shopping)).toBe('2 changes.');
  expect(on(store, shopping)).toEqual(['Beans', 'Rice']);
  expect(on(store, errands)).toEqual(left);
  expect(await link(store, shopping)).toBe('Up to date.');
  expect(there()).toEqual(['Beans', 'Rice']);
});

test.each([
  ['the same list', errands],
  ['another list', shopping],
])('a deleted task doesn’t come back when %s is linked', async (_, next) => {
  const store = await unlinked();
  await link(store, errands);
  pass();
  store.deleteTask(idOf(store, 'Beans'));
  store.setGtaskList('list', errands, null);
  expect(await link(store, next)).toBe(next === errands ? 'Up to date.' : '1 change.');

  // Nor does it when Google isn't reached before it is deleted.
  pass();
  store.setGtaskList('list', next, null);
  store.setGtaskList('list', next, 'G');
  pass();
  for (const { id, listId } of store.data.tasks) if (listId === next) store.deleteTask(id);
  await new ListSync(store, access, google).syncTasks(false);
  expect(on(store, next)).toEqual([]);
});

test.each([
  ['linked', errands, errands],
  ['linked', errands, shopping],
  ['unlinked', null, errands],
  ['unlinked', null, shopping],
])(
  'a task that was moved away while its list was %s isn’t doubled (%s, then %s)',
  async (_, linked, next) => {
    const store = await unlinked();
    if (linked) await link(store, linked);
    store.moveTaskToList(idOf(store, 'Beans'), home);
    await link(store, errands, null);
    await link(store, next);
    expect([on(store, next), on(store, home)]).toEqual([['Rice'], ['Beans']]);
  },
);

test('nor is one that was moved to a list with another Google list meanwhile', async () => {
  const store = await unlinked();
  store.setGtaskList('list', home, 'O');
  pass();
  store.moveTaskToList(idOf(store, 'Beans'), home);
  await link(store, errands);
  expect([on(store, errands), on(store, home)]).toEqual([['Rice'], ['Beans']]);
});

test.each<[string, (store: PlanStore) => Promise<unknown>]>([
  ['was unlinked', (store) => link(store, errands, null)],
  [
    'was linked to another Google list',
    async (store) => {
      const first = google;
      google = new GoogleList();
      // Its tasks have other ids than those of the first list.
      for (const title of ['One', 'Two', 'Three']) google.delete(google.write(undefined, { title }).id);
      await link(store, errands, 'O');
      google = first;
      await link(store, errands, null);
    },
  ],
  [
    'was deleted, and restored after another one had been linked',
    async (store) => {
      store.deleteList(errands);
      await link(store, shopping);
      restore(store);
      await link(store, shopping, null);
    },
  ],
])(
  'a task that was made here isn’t doubled when it was renamed or moved away after its list %s',
  async (_, change) => {
    const store = makeStore({ lists: structuredClone(lists) });
    google = new GoogleList();
    for (const title of ['Tea', 'Milk', 'Salt']) store.addTask(title, { listId: errands });
    await link(store, errands);
    pass();
    await change(store);
    pass();
    const own = (title: string) =>
      store.data.tasks.find((task) => task.title === title && task.listId === errands)?.id ?? '';
    store.updateTask(own('Tea'), { title: 'Green tea' });
    store.moveTaskToList(own('Milk'), home);
    await link(store, errands);
    expect([on(store, errands), on(store, home)]).toEqual([['Green tea', 'Salt'], ['Milk']]);
    expect(there()).toEqual(['Green tea', 'Milk', 'Salt']);
  },
);

test('what was deleted or moved before the list was linked again stays so at later syncs', async () => {
  const store = await unlinked();
  store.deleteTask(idOf(store, 'Beans'));
  pass();
  store.setGtaskList('list', errands, 'G');
  // Earlier versions left deleted tasks out at the first sync, too.
  store.markGtaskSynced('list', errands, new Date().toISOString());
  pass();
  await new ListSync(store, access, google).syncTasks(false);
  expect(on(store, errands)).toEqual(['Rice']);
});

test('tasks find their Google tasks again, and what was changed since on either side reaches the other', async () => {
  const store = await unlinked();
  const [beans, rice] = [idOf(store, 'Beans'), idOf(store, 'Rice')];
  store.updateTask(beans, { title: 'Coffee beans' });
  store.updateTask(rice, { note: 'Brown' });
  pass();
  google.write('g2', { title: 'Wild rice' });
  await link(store, errands);
  expect(on(store, errands)).toEqual(['Coffee beans', 'Wild rice']);
  expect(google.live).toMatchObject([{ title: 'Coffee beans' }, { title: 'Wild rice', notes: 'Brown' }]);

  // The tasks stay the same, also when another list was linked in between.
  await link(store, errands, null);
  await link(store, shopping);
  await link(store, shopping, null);
  expect(await link(store, errands)).toBe('Up to date.');
  expect(
    store.data.tasks
      .filter(({ gtaskId }) => gtaskId)
      .map(({ id }) => id)
      .sort(),
  ).toEqual([beans, rice].sort());
  expect(store.data.tasks).toHaveLength(4);
});

test.each<[string, string, (store: PlanStore) => unknown, typeof link]>([
  ['undone', 'was linked meanwhile', undo, link],
  ['restored', 'was linked meanwhile', restore, link],
  [
    'restored',
    'waits for its first sync',
    restore,
    async (store, id) => {
      store.setGtaskList('list', id, 'G');
      return '';
    },
  ],
])(
  'a list whose deletion is %s leaves the Google list to the one that %s',
  async (_, __, bringBack, linkOther) => {
    const store = makeStore({ lists: structuredClone(lists) });
    await link(store, errands);
    pass();
    store.deleteList(errands);
    pass();
    await linkOther(store, shopping);
    pass();
    bringBack(store);
    pass();
    await new ListSync(store, access, google).syncTasks(false);
    for (const id of [errands, shopping]) expect(on(store, id)).toEqual(['Beans', 'Rice']);
    expect(store.linkedGtaskBoards()).toMatchObject([{ id: shopping }]);
    expect(there()).toEqual(['Beans', 'Rice']);
  },
);

test.each([
  ['the same list', shopping, shopping],
  ['different lists', shopping, home],
])('two devices that link %s at once lose nothing and make nothing twice', async (_, one, other) => {
  const base: PlanDocument = structuredClone((await unlinked()).data);
  const [mine, theirs] = [makeStore(structuredClone(base)), makeStore(structuredClone(base))];
  await Promise.all([link(mine, one), link(theirs, other)]);
  mine.addTask('Tea', { listId: one });
  theirs.addTask('Milk', { listId: other });
  const store = makeStore(mergeFromBase(base, mine.data, theirs.data));
  for (let round = 0; round < 3; round++) {
    pass();
    await new ListSync(store, access, google).syncTasks(false);
  }
  expect([...on(store, shopping), ...on(store, home)].sort()).toEqual(['Beans', 'Milk', 'Rice', 'Tea']);
  expect(on(store, errands)).toEqual(['Beans', 'Rice']);
  expect(there()).toEqual(['Beans', 'Milk', 'Rice', 'Tea']);
});

test('a restored backup and the Google list stay in step, also when restoring is undone', async () => {
  const store = makeStore({ lists: structuredClone(lists) });
  await link(store, errands);
  const backup: PlanDocument = structuredClone(store.data);
  const sync = async () => {
    pass();
    await new ListSync(store, access, google).syncTasks(false);
    expect(on(store, errands)).toEqual(there());
  };
  google.write(undefined, { title: 'Nappies', status: 'needsAction' });
  await sync();
  pass();
  store.restorePlan(backup);
  google.write(undefined, { title: 'Wipes', status: 'needsAction' });
  await sync();
  expect(there()).toEqual(['Beans', 'Nappies', 'Rice', 'Wipes']);
  store.undo();
  await sync();
  expect(there()).toEqual(['Beans', 'Nappies', 'Rice', 'Wipes']);
});
