import { describe, expect, test, vi } from 'vitest';
import { recordById } from '#foundation/records.ts';
import { setClock } from '#kit/clock.ts';
import { MemoryRepository } from '#kit/memory-repository.ts';
import { makeGoal, makeHabit, makeList, makeNote, makePlan, makeTask } from '#kit/plans.ts';
import { derivedGroups } from '#plan/document/derived.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { Task } from '#plan/document/task-types.ts';
import { takePicture } from './plan-picture.ts';
import { PlanStore } from './plan-store.ts';
import type { PlanKeeper } from './saved-plan.ts';

const noRepository: PlanKeeper = { save: async () => {} };

const storeWith = (records: Parameters<typeof makePlan>[0] = {}, repository = noRepository) =>
  new PlanStore(makePlan(records), repository);

const titles = (store: PlanStore) => store.data.tasks.map((task) => task.title);

/** An operation as areas write them. */
function addTask(store: PlanStore, title: string): Task {
  store.checkpoint(`Added ${title}`);
  const task = makeTask(title);
  store.data.tasks.push(task);
  store.commit();
  return task;
}

function deleteTask(store: PlanStore, id: string): void {
  store.deletion('Deleted the task');
  store.deletedByHand.add(id);
  store.data.tasks = store.data.tasks.filter((task) => task.id !== id);
  store.commit();
}

describe('undo', () => {
  test('takes back one operation at a time, also when several ran in one go', () => {
    const store = storeWith();
    for (const title of ['A', 'B', 'C']) addTask(store, title);
    const [, b] = store.data.tasks;
    expect(store.undo()).toBe('Added C');
    Object.assign(store.edit(b) ?? {}, { title: 'B!' });
    store.commit();
    expect(store.undo()).toBe('Added B');
    expect(titles(store)).toEqual(['A']);
    expect(store.data.tombs).toHaveProperty(b?.id ?? '');
  });

  test('takes back a batch whole, with what was changed before an error', () => {
    const store = storeWith();
    const told = vi.fn();
    store.subscribe(told);
    expect(store.batch('Both', () => [addTask(store, 'A'), addTask(store, 'B')].length)).toBe(2);
    expect(told).toHaveBeenCalledOnce();
    const failing = () =>
      store.batch('Failing', () => {
        addTask(store, 'C');
        throw new Error('half-way');
      });
    expect(failing).toThrow('half-way');
    expect([store.undo(), titles(store)]).toEqual(['Failing', ['A', 'B']]);
    expect([store.undo(), titles(store)]).toEqual(['Both', []]);
  });

  test('can aim at an older step, keeps twelve, and says when there is nothing left', () => {
    const store = storeWith();
    store.onNothingToUndo = vi.fn();
    const steps = Array.from({ length: 13 }, (_, n) => {
      addTask(store, `${n}`);
      return store.lastUndo;
    });
    expect(store.undoThis(steps[0])).toBeUndefined();
    expect(store.aimUndo(steps[5], () => store.undo())).toBe('Added 5');
    expect(titles(store)).not.toContain('5');
    while (store.canUndo) store.undo();
    expect(titles(store)).toEqual(['0']);
    store.undo();
    expect(store.onNothingToUndo).toHaveBeenCalledTimes(2);
  });

  test('skips steps that changed nothing, and these push no real change out', async () => {
    const store = storeWith({ tasks: [makeTask('Task', { listId: 'l-home' })], lists: [makeList('Home')] });
    store.batch('Renamed', () => store.updateTask('t-task', { title: 'Other' }));
    const moveHome = () => store.batch('Moved', () => store.moveTaskToList('t-task', 'l-home'));
    for (let time = 0; time < 13; time++) moveHome();
    // A toast gets hold of its step at once.
    const toast = store.lastUndo;
    await Promise.resolve();
    expect([store.undoThis(toast), titles(store)]).toEqual(['Moved', ['Other']]);
    moveHome();
    expect([store.undo(), titles(store), store.canUndo]).toEqual(['Renamed', ['Task'], false]);
  });

  test('takes back all that somebody wrote in one go, until something else is done', () => {
    const store = storeWith({ tasks: [makeTask('Task')] });
    const field = {};
    const write = (note: string) => store.goOn(field, 'Wrote', () => store.updateTask('t-task', { note }));
    store.batch('Renamed', () => store.updateTask('t-task', { title: 'Other' }));
    for (const note of ['A', 'A', 'A tree']) write(note);
    addTask(store, 'B');
    write('A tree falls');
    store.goOn(field, 'Drew', () => addTask(store, 'New'));
    expect([store.undo(), store.data.tasks[0]?.note, titles(store)]).toEqual([
      'Wrote',
      'A tree',
      ['Other', 'B'],
    ]);
    expect([store.undo(), store.undo(), store.data.tasks[0]?.note]).toEqual(['Added B', 'Wrote', undefined]);
    expect([store.undo(), store.canUndo]).toEqual(['Renamed', false]);
  });

  test('covers what an operation changed without a commit', () => {
    const store = storeWith({ tasks: [makeTask('A')] });
    store.operate(() => {
      store.checkpoint('Renamed');
      Object.assign(store.edit('tasks', 't-a') ?? {}, { title: 'B' });
    });
    expect([store.undo(), titles(store)]).toEqual(['Renamed', ['A']]);
  });

  test('stays possible after the plan was replaced, if all steps still apply to the new one', () => {
    const store = storeWith({ tasks: [makeTask('A')] });
    addTask(store, 'B');
    const other = structuredClone(store.data);
    Object.assign(other.tasks[0] ?? {}, { title: 'A!' });
    store.replaceAll(other);
    expect([titles(store), store.undoLabel]).toEqual([['A!', 'B'], 'Added B']);
    store.replaceAll(store.data);
    expect(titles(store)).toEqual(['A!', 'B']);
    store.replaceAll(makePlan());
    expect([titles(store), store.canUndo, store.data.tombs]).toEqual([[], false, undefined]);
  });
});

describe('the trash', () => {
  test('gives back all that a deletion removed, on the capture list where its list is gone', () => {
    const store = storeWith({
      lists: [makeList('Inbox', { isInbox: true }), makeList('Work')],
      tasks: [makeTask('Task', { listId: 'l-work' })],
      habits: [makeHabit('Run')],
      habitEntries: [
        { habitId: 'hb-run', date: '2026-03-01', state: 'done', markedAt: '2026-03-01T00:00:00Z' },
      ],
    });
    setClock('2026-03-04T10:00:00.000Z');
    store.deletion('Deleted both');
    Object.assign(store.data, { tasks: [], habits: [], habitEntries: [] });
    store.bury('hb-run|2026-03-01');
    store.commit();
    store.deletion('Deleted the list');
    store.data.lists = store.data.lists.filter((list) => list.isInbox) ?? [];
    store.commit();
    store.undoSurvives(store.data);
    expect(store.trash.map(({ kind, title, count }) => [kind, title, count])).toEqual([
      ['board', 'Work', 1],
      ['habit', 'Run', 1],
    ]);

    setClock('2026-03-05T10:00:00.000Z');
    const [, entry] = store.trash;
    expect(store.restoreFromTrash(entry?.id ?? '')).toBe(true);
    expect(store.data.tasks).toMatchObject([{ title: 'Task', listId: 'l-inbox' }]);
    expect(store.data.habitEntries).toMatchObject([{ markedAt: '2026-03-05T10:00:00.000Z' }]);
    expect(Object.keys(store.data.tombs ?? {})).toEqual(['l-work']);
    expect(store.restoreFromTrash(entry?.id ?? '')).toBe(false);
    expect(store.undo()).toBe('Restored');
    expect(store.data.tasks).toEqual([]);
  });

  test('can restore one of several things, and leaves the others in the trash', async () => {
    const habitEntries = [{ habitId: 'hb-run', date: '2026-03-01', state: 'done' as const }];
    const store = storeWith({ habits: ['Run', 'Read'].map((label) => makeHabit(label)), habitEntries });
    store.batch('Deleted 2 habits', () => {
      for (const id of ['hb-run', 'hb-read']) store.deleteHabit(id);
    });
    await Promise.resolve();
    const [entry] = store.trash;
    store.restoreFromTrash(entry?.id ?? '', 'hb-run');
    expect([store.data.habits, store.data.habitEntries]).toMatchObject([[{ label: 'Run' }], habitEntries]);
    expect(store.trash).toMatchObject([{ title: 'Read', count: 1, deletedAt: entry?.deletedAt }]);

    // What is written in it from now on isn't lost if it is deleted once more.
    store.updateHabit('hb-run', { description: 'Fresh air' });
    store.batch('Deleted', () => store.deleteHabit('hb-run'));
    await Promise.resolve();
    for (const { id } of store.trash.toReversed()) store.restoreFromTrash(id);
    expect(store.data.habits.toSorted((one, other) => (one.id < other.id ? -1 : 1))).toMatchObject([
      { label: 'Read' },
      { label: 'Run', description: 'Fresh air' },
    ]);
    expect(store.trash).toEqual([]);
  });

  test('takes things home that were restored before their list or notebook, unless they were moved since', async () => {
    const store = storeWith({
      lists: ['Inbox', 'Work', 'Home'].map((name) => makeList(name, { isInbox: name === 'Inbox' })),
      tasks: ['Stays', 'Moves'].map((title) => makeTask(title, { listId: 'l-work' })),
    });
    const book = store.addNotepad('Trip');
    const page = store.addPage(book.id, book.sections[0]?.id ?? '', 'Hotels');
    const steps = [
      () => store.deleteTask('t-stays'),
      () => store.deleteTask('t-moves'),
      () => store.deleteNote(page?.id ?? ''),
      () => store.deleteList('l-work'),
      () => store.deleteNotepad(book.id),
    ];
    for (const step of steps) {
      step();
      await Promise.resolve();
    }
    const lists = () => store.data.tasks.map(({ title, listId }) => `${title} ${listId}`).sort();
    const [notebook, list, ...things] = store.trash.map(({ id }) => id);
    for (const id of things) store.restoreFromTrash(id);
    expect(lists()).toEqual(['Moves l-inbox', 'Stays l-inbox']);
    store.updateTask('t-moves', { listId: 'l-home' });
    for (const id of [list, notebook]) store.restoreFromTrash(id ?? '');
    expect(lists()).toEqual(['Moves l-home', 'Stays l-work']);
    expect(store.findPage(page?.id ?? '')?.pad.id).toBe(book.id);
  });

  test('puts things back on a deleted list, unless they are gone or were moved since', async () => {
    const store = storeWith({
      lists: ['Inbox', 'Work', 'Home'].map((name) => makeList(name, { isInbox: name === 'Inbox' })),
      goals: [makeGoal('Run')],
      tasks: ['Stays', 'Goes', 'Moves'].map((title) =>
        makeTask(title, { listId: 'l-work', goalId: 'g-run', pillarId: 'p-1', pillarIds: ['p-1'] }),
      ),
    });
    store.deleteList('l-work', 'l-inbox');
    await Promise.resolve();
    expect(store.data.tasks[0]).toMatchObject({ listId: 'l-inbox', goalId: 'g-run', pillarIds: ['p-1'] });
    store.updateTask('t-stays', { title: 'Still here' });
    store.discard(() => deleteTask(store, 't-goes'));
    store.moveTaskToList('t-moves', 'l-home');
    expect(store.trash.map(({ kind, title }) => [kind, title])).toEqual([['board', 'Work']]);
    store.restoreFromTrash(store.trash[0]?.id ?? '');
    expect(store.data.tasks).toMatchObject([
      { title: 'Still here', listId: 'l-work', goalId: 'g-run', pillarId: 'p-1', pillarIds: ['p-1'] },
      { title: 'Moves', listId: 'l-home', goalId: null, pillarIds: [] },
    ]);
  });

  test('restores the Inbox as an ordinary list, once another list has taken its place', async () => {
    const store = storeWith({
      lists: [makeList('Inbox', { isInbox: true, isCapture: true }), makeList('Work')],
    });
    store.deleteList('l-inbox', 'l-work', 'l-work');
    await Promise.resolve();
    store.restoreFromTrash(store.trash[0]?.id ?? '');
    const roles = store.data.lists.map(({ name, isInbox, isDefault, isCapture = false }) =>
      [name, isInbox, isDefault, isCapture].join(),
    );
    expect(roles).toEqual(['Inbox,false,false,false', 'Work,true,false,true']);
  });

  test('restores things to where they are seen, when their old place is gone', async () => {
    const store = storeWith({ tasks: [makeTask('Task')], notes: [makeNote('Page')] });
    const notebook = store.addNotepad('Trips');
    store.fileNote('n-page', notebook.id);
    await Promise.resolve();
    store.deleteNote('n-page');
    store.deleteNotepad(notebook.id);
    await Promise.resolve();
    const entry = store.trash.find(({ kind }) => kind === 'note');
    store.restoreFromTrash(entry?.id ?? '');
    expect(store.data.notes).toMatchObject([{ title: 'Page' }]);
    expect(store.data.notes[0]).not.toHaveProperty('notebookId');

    const list = store.batch('Added a list', () => store.addList('Shop'));
    store.moveTaskToList('t-task', list.id);
    store.undo();
    expect(store.data.tasks).toMatchObject([{ title: 'Task', listId: 'l-inbox' }]);
  });

  test('takes what Ctrl+Z removes again, also when it was the first thing in the columns of its list', () => {
    const store = storeWith({ lists: [makeList('Home')] });
    const task = store.batch('Added a task', () => {
      store.ensureLane('list', 'l-home', 'lane-first-l-home', 'main');
      return store.addTask('Pay the rent', { listId: 'l-home', laneId: 'lane-first-l-home' });
    });
    store.updateTask(task.id, { note: 'By Friday' });
    expect([store.undo(), titles(store)]).toEqual(['Added a task', []]);
    store.restoreFromTrash(store.trash[0]?.id ?? '');
    expect(store.data.tasks).toMatchObject([{ title: 'Pay the rent', note: 'By Friday', listId: 'l-home' }]);
  });

  test('gets no deletion that was discarded or undone, and forgets after 30 days', () => {
    setClock('2026-03-04T10:00:00.000Z');
    const store = storeWith({ tasks: ['A', 'B', 'C'].map((title) => makeTask(title)) });
    store.discard(() => deleteTask(store, 't-a'));
    deleteTask(store, 't-b');
    store.undo();
    deleteTask(store, 't-c');
    store.undoSurvives(store.data);
    expect(store.trash.map(({ title }) => title)).toEqual(['C']);
    setClock('2026-04-04T10:00:00.000Z');
    expect(store.trash).toEqual([]);
  });

  test('takes in what is deleted even when a damaged plan has an empty entry', () => {
    const store = storeWith({ tasks: [makeTask('A')], trash: JSON.parse('[null]') });
    deleteTask(store, 't-a');
    store.undoSurvives(store.data);
    expect(store.trash.map(({ title }) => title)).toEqual(['A']);
  });

  test('restores a damaged record as one that can be shown', () => {
    const before = { id: 't-a', title: 5, tags: 'x' };
    const changes = [{ k: 'item', key: 'tasks', by: 'id', id: 't-a', before, index: 0 }] as const;
    const entry = { id: 'tr', kind: 'task', title: 'A', count: 1, deletedAt: new Date().toISOString() };
    const store = storeWith({ trash: [{ ...entry, changes: [...changes] }] });
    expect(store.restoreFromTrash('tr')).toBe(true);
    expect(store.data.tasks).toMatchObject([{ title: '5', status: 'open' }]);
    expect(store.data.tasks[0]).not.toHaveProperty('tags');
  });
});

describe('a removed task that Google Tasks knows', () => {
  const linked = (title: string, gtaskId = 'g1') => makeTask(title, { gtaskId, gtaskList: 'gl' });
  test.each([
    ['deleted by the person', (store: PlanStore) => deleteTask(store, 't-a'), { why: 'deleted' }],
    [
      'gone by a sync',
      (store: PlanStore) => store.applying(() => store.data.tasks.shift()),
      { why: 'gone', kept: true },
    ],
  ])('%s is queued for removal there', (_, remove, expected) => {
    const store = storeWith({ tasks: [linked('A')] });
    remove(store);
    expect(store.data.gtaskGone).toEqual([
      { id: 'g1', list: 'gl', task: 't-a', at: expect.any(String), ...expected },
    ]);
  });

  test('stays there while another task is linked to it', () => {
    const store = storeWith({ tasks: [linked('A'), linked('B')] });
    deleteTask(store, 't-a');
    expect(store.data.gtaskGone).toBeUndefined();
  });
});

test('a record changes only through a copy that takes its place, until the operation ends', () => {
  const store = storeWith({ tasks: [makeTask('A', { steps: [] }), makeTask('B')] });
  const [a, b] = store.data.tasks;
  expect(() => Object.assign(a ?? {}, { title: 'Changed' })).toThrow(TypeError);
  expect(() => a?.steps?.push({ id: 's', text: '', done: false, order: 0 })).toThrow(TypeError);
  const told = vi.fn();
  store.subscribe(told);
  const task = store.operate(() => {
    const own = store.edit(a);
    addTask(store, 'C');
    store.edit(b);
    // The record from before leads to the same copy.
    Object.assign(store.edit(a) ?? {}, { title: 'Changed' });
    return own;
  });
  expect([a?.title, titles(store)]).toEqual(['A', ['Changed', 'B', 'C']]);
  expect(store.data.tasks[0]?.fieldAt).toHaveProperty('title');
  expect(store.data.tasks[1]).toBe(b);
  expect(told).toHaveBeenCalledOnce();
  expect(() => Object.assign(task ?? {}, { title: 'Late' })).toThrow(TypeError);
});

test('a record that an operation took without changing it stays one record for whatever was worked out from it', () => {
  const store = storeWith({ tasks: ['A', 'B', 'C'].map((title) => makeTask(title)) });
  const onList = derivedGroups('tasks', () => ({ listId }) => [listId]);
  const shown = () =>
    onList(store.data)
      .get('l-inbox')
      ?.map(({ title }) => title);
  store.operate(() => {
    store.edit('tasks', 't-a');
    expect(shown()).toEqual(['A', 'B', 'C']);
    store.updateTask('t-b', { title: 'B!' });
    store.checkpoint('Goes on');
    expect(shown()).toEqual(['A', 'B!', 'C']);
  });
  store.updateTask('t-a', { title: 'A!' });
  expect(shown()).toEqual(['A!', 'B!', 'C']);
});

test('an operation that changes nothing commits nothing, whatever older versions have left in the plan', () => {
  const store = storeWith(JSON.parse('{ "other": null, "names": ["A"], "gtaskGone": [] }'));
  store.operate(() => delete store.data.gtaskGone);
  expect(store.revision).toBe(0);
});

test('bookkeeping within an operation keeps none of its other changes quiet', () => {
  const store = storeWith({ tasks: [makeTask('A'), makeTask('B')] });
  const rename = (title: string) => store.updateTask('t-a', { title });
  store.operate(() => {
    store.commitQuiet();
    store.checkpoint('Renamed');
    rename('A!');
  });
  expect(store.revision).toBe(1);
  store.operate(() => {
    rename('A!!');
    const other = store.edit('tasks', 't-b');
    store.applying(() => store.markNotified('reminder'), true);
    Object.assign(other ?? {}, { title: 'B!' });
  });
  expect(store.revision).toBe(2);
  expect(titles(store)).toEqual(['A!!', 'B!']);
});

test('what was undone or replaced within an operation can be changed in it, but no copy from before', () => {
  const steps = [{ id: 's', text: 'Pack', done: false, order: 0 }];
  const store = storeWith({ tasks: [makeTask('A', { steps })] });
  store.batch('Renamed', () => store.updateTask('t-a', { title: 'B' }));
  store.batch('Ticked', () => {
    store.undo();
    store.toggleStep('t-a', 's');
  });
  expect(store.data.tasks).toMatchObject([{ title: 'A', steps: [{ done: true }] }]);
  store.operate(() => {
    const task = store.edit('tasks', 't-a');
    store.editAll();
    expect(() => Object.assign(task ?? {}, { title: 'Lost' })).toThrow(TypeError);
  });
});

test('a removed record can be put back as it was, and is newer than its tomb', () => {
  const store = storeWith({ tasks: [makeTask('A')] });
  const tasks = [...store.data.tasks];
  deleteTask(store, 't-a');
  const tomb = store.data.tombs?.['t-a'] ?? '';
  store.data.tasks = tasks;
  store.commit();
  expect([titles(store), (store.data.tasks[0]?.updatedAt ?? '') > tomb]).toEqual([['A'], true]);
});

test('history names who did it, and leaves out what came from outside or was undone', () => {
  const store = storeWith({ tasks: [makeTask('A')], notes: [makeNote('N')] });
  const task = () => store.data.tasks[0] as Task;
  const told = () => (task().history ?? []).map(({ by, field }) => [by.name, field]);
  store.applying(() => Object.assign(store.edit(task()), { title: 'B' }));
  expect(told()).toEqual([]);
  store.asActor({ name: 'Helper', ai: 'Helper' }, () =>
    store.applying(() => Object.assign(store.edit(task()), { title: 'C' })),
  );
  store.checkpoint('Pinned');
  store.edit(task()).starred = true;
  Object.assign(store.edit('notes', 'n-n') ?? {}, { body: 'text' });
  store.commit();
  expect(told()).toEqual([
    ['Helper', 'title'],
    ['You', 'starred'],
  ]);
  expect(store.data.notes[0]?.history).toMatchObject([{ field: 'body', how: 'edited' }]);
  const { updatedAt } = task();
  store.commit();
  expect(task().updatedAt).toBe(updatedAt);
  store.undo();
  expect(store.data.tasks[0]?.history).toMatchObject([{ field: 'title' }]);
});

describe('saving', () => {
  const failing = (state: { broken: boolean }, saved: PlanDocument[] = []): PlanKeeper => ({
    save: async (_, whole) => {
      if (state.broken) throw new Error('disk full');
      saved.push(JSON.parse(whole()));
      return { kind: 'saved', mark: 'last' };
    },
  });

  test('happens once after a run of changes, and again when a change came while it ran', async () => {
    vi.useFakeTimers();
    const saved: PlanDocument[] = [];
    const store = storeWith({}, failing({ broken: false }, saved));
    for (const title of ['A', 'B']) addTask(store, title);
    store.beforeSave = () => void addTask(store, 'C');
    await vi.advanceTimersByTimeAsync(149);
    expect(saved).toEqual([]);
    await vi.advanceTimersByTimeAsync(1);
    expect(saved.map((plan) => plan.tasks.length)).toEqual([3]);
    expect(store.hasUnsaved).toBe(false);
    vi.useRealTimers();
  });

  test('does nothing when the device already has the plan as it is', async () => {
    const saved: PlanDocument[] = [];
    const plan = makePlan({ tasks: [makeTask('A')] });
    const stored = { picture: takePicture(plan), mark: 'first' };
    const open = () => new PlanStore(plan, failing({ broken: false }, saved), stored);
    await open().persistNews();
    expect(saved).toEqual([]);
    // As an upgrade does before the store gets the plan.
    plan.tasks = [makeTask('A', { title: 'B' })];
    const store = open();
    await store.persistNews();
    await store.persistNews();
    expect(saved.map(({ tasks }) => tasks[0]?.title)).toEqual(['B']);
  });

  test('of an upgraded plan is missed only if something has changed', async () => {
    const plan = makePlan();
    const stored = { picture: takePicture(plan), mark: 'first', upgradedBy: 'today' };
    const store = new PlanStore(plan, failing({ broken: true }, []), stored);
    await store.persistNews();
    await store.flush();
    expect(store.saveError).toBeUndefined();
    addTask(store, 'A');
    await store.flush();
    expect(store.saveError).toBeDefined();
  });

  test('is not prevented by a screen that fails', async () => {
    vi.useFakeTimers();
    const saved: PlanDocument[] = [];
    const store = storeWith({}, failing({ broken: false }, saved));
    store.subscribe(() => {
      throw new Error('no screen');
    });
    expect(() => addTask(store, 'A')).toThrow('no screen');
    await vi.advanceTimersByTimeAsync(150);
    expect(saved.map((plan) => plan.tasks.length)).toEqual([1]);
    vi.useRealTimers();
  });

  test('tells when it begins to fail and when it works again', async () => {
    const state = { broken: true };
    const store = storeWith({}, failing(state));
    addTask(store, 'A');
    const told = vi.fn();
    store.subscribe(told);
    await store.flush();
    const { saveErrorAt } = store;
    expect([store.saveError, store.hasUnsaved]).toEqual(['disk full', true]);
    await store.flush();
    expect(store.saveErrorAt).toBe(saveErrorAt);
    state.broken = false;
    await store.flush();
    expect([store.saveError, store.saveErrorAt, store.hasUnsaved]).toEqual([undefined, undefined, false]);
    expect(told).toHaveBeenCalledTimes(3);
  });

  test('at once includes quiet changes, and first takes in what another tab has saved', () => {
    const repository = new MemoryRepository();
    const store = storeWith({}, repository);
    const save = vi.spyOn(repository, 'saveSync');
    store.flushSync();
    expect(save).not.toHaveBeenCalled();
    store.data.notified = { reminder: '2026-03-04T10:00:00.000Z' };
    store.commitQuiet();
    expect(store.hasUnsaved).toBe(false);
    store.flushSync();
    expect(save).toHaveBeenCalledOnce();

    save.mockReturnValueOnce({ kind: 'moved', text: '{}' });
    const takeIn = vi.fn();
    store.onMoved = takeIn;
    addTask(store, 'A');
    store.flushSync();
    expect(takeIn).toHaveBeenCalledOnce();
    expect(store.hasUnsaved).toBe(false);
  });
});

test('a change is stamped later than the change it follows, whatever the clocks say', () => {
  const ahead = '2026-03-04T10:05:00.000Z';
  const store = storeWith({
    tasks: [
      makeTask('Task', { updatedAt: ahead, fieldAt: { title: ahead } }),
      makeTask('Gone', { updatedAt: ahead }),
      makeTask('Old', { createdAt: ahead }),
    ],
    notes: [makeNote('Note', { updatedAt: ahead })],
    habitEntries: ['2026-03-03', '2026-03-04'].map((date) => ({
      habitId: 'run',
      date,
      state: 'done',
      markedAt: ahead,
    })),
  });
  setClock('2026-03-04T10:00:00.000Z');
  store.updateTask('t-task', { title: 'New title' });
  store.updateNote('n-note', { title: 'New title' });
  store.deleteTask('t-gone');
  store.deleteTask('t-old');
  const later = '2026-03-04T10:05:00.001Z';
  expect(store.data.tasks[0]).toMatchObject({ updatedAt: later, fieldAt: { title: later } });
  expect(store.data.notes[0]).toMatchObject({ updatedAt: later });
  expect(store.data.tombs).toMatchObject({ 't-gone': later, 't-old': later });

  store.undo();
  store.undo();
  expect(recordById(store.data.tasks, 't-gone')?.updatedAt).toBe('2026-03-04T10:05:00.002Z');

  store.setHabitState('run', 'missed', '2026-03-03');
  store.setHabitState('run', 'unknown', '2026-03-04');
  expect(store.data.habitEntries).toMatchObject([{ state: 'missed', markedAt: later }]);
  expect(store.data.tombs).toMatchObject({ 'run|2026-03-04': later });
  store.setHabitState('run', 'done', '2026-03-04');
  expect(store.data.habitEntries[1]).toMatchObject({ markedAt: '2026-03-04T10:05:00.002Z' });
});
