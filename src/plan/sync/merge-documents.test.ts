import { expect, test, vi } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeGoal, makeList, makeNote, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { TrashEntry } from '#plan/document/change-types.ts';
import type { HabitEntry } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { GtaskGoneEntry, Task } from '#plan/document/task-types.ts';
import { mergeDocuments, mergeNotifiedAndGone, mergeOtherKeys } from './merge-documents.ts';
import { mergeFromBase } from './merge-from-base.ts';

// Both sides were the same at ten o'clock.
const at = (minute: number) => `2026-03-04T10:${String(minute).padStart(2, '0')}:00.000Z`;
const agreed = at(0);
const before = '2026-03-04T09:00:00.000Z';

const merge = (local: Partial<PlanDocument>, remote: Partial<PlanDocument>) =>
  mergeDocuments(makePlan(local), makePlan(remote), agreed);

/** Merges two plans that contain the same task in different states, and returns the task. */
function mergeTask(mine: Partial<Task>, theirs: Partial<Task>): Task | undefined {
  const base = { updatedAt: before };
  const [local, remote] = [mine, theirs].map((fields) => makeTask('Milk', { ...base, ...fields }));
  return merge({ tasks: local ? [local] : [] }, { tasks: remote ? [remote] : [] }).tasks[0];
}

test.each<[string, string | undefined, string | undefined, string | undefined, boolean]>([
  ['made here since', at(5), undefined, undefined, true],
  ['removed there', before, undefined, undefined, false],
  ['removed there and changed here later', at(7), undefined, at(5), true],
  ['removed there after it was changed here', at(3), undefined, at(5), false],
  ['made there', undefined, before, undefined, true],
  ['removed here', undefined, before, at(5), false],
  ['removed here and changed there later', undefined, at(7), at(5), true],
  ['changed on both sides after an old removal', before, before, at(5), true],
])('keeps or drops a record that was %s', (_, local, remote, tomb, stays) => {
  const side = (updatedAt: string | undefined) => ({
    notes: updatedAt ? [makeNote('Ideas', { createdAt: before, updatedAt })] : [],
    lists: updatedAt ? [makeList('Work', { updatedAt })] : [],
  });
  const tombs = tomb ? { 'n-ideas': tomb, 'l-work': tomb } : {};
  const merged = merge({ ...side(local), tombs }, side(remote));
  expect([merged.notes.length, merged.lists?.length]).toEqual(stays ? [1, 1] : [0, 0]);
});

test('edits of different fields of a task are both kept, whichever copy is the later one', () => {
  const mine = { title: 'Oat milk', updatedAt: at(5), fieldAt: { title: at(5) } };
  const theirs = { estimateMin: 5, updatedAt: at(7), fieldAt: { estimateMin: at(7), title: before } };
  const both = { title: 'Oat milk', estimateMin: 5, fieldAt: { title: at(5), estimateMin: at(7) } };
  expect(mergeTask(mine, theirs)).toMatchObject(both);
  expect(mergeTask(theirs, mine)).toMatchObject(both);
});

test('an edit made offline or by a slow clock survives, though it looks older than the last agreement', () => {
  const mine = { title: 'Oat milk', updatedAt: at(5), fieldAt: { title: at(5) } };
  const theirs = { estimateMin: 5, updatedAt: before, fieldAt: { estimateMin: before } };
  expect(mergeTask(mine, theirs)).toMatchObject({ title: 'Oat milk', estimateMin: 5 });
});

test('a tick survives an edit or a move of the open copy, and a later untick survives the tick', () => {
  const done = { status: 'done', doneAt: at(5), laneId: 'now', updatedAt: at(5) } as const;
  const ticked = { ...done, fieldAt: { status: at(5), doneAt: at(5) } };
  const edited = { title: 'Oat milk', laneId: 'later', updatedAt: at(7) };
  expect(mergeTask(edited, ticked)).toMatchObject({ title: 'Oat milk', status: 'done', laneId: 'later' });

  const unticked = { doneAt: null, updatedAt: at(6), fieldAt: { status: at(6), doneAt: at(6) } };
  const renamed = { ...ticked, title: 'Oat milk', updatedAt: at(7) };
  expect(mergeTask(unticked, renamed)).toMatchObject({ status: 'open', doneAt: null, title: 'Oat milk' });
});

test('a task that got two Google tasks keeps one, and the other is queued for removal', () => {
  const tasks = (gtaskId: string | null, updatedAt: string) => [
    makeTask('Milk', { gtaskId, gtaskList: 'g', updatedAt }),
  ];
  const merged = merge({ tasks: tasks('a', at(5)) }, { tasks: tasks('b', at(3)) });
  expect(merged.tasks[0]?.gtaskId).toBe('a');
  expect(merged.gtaskGone).toEqual([
    { id: 'b', list: 'g', why: 'copy', task: 't-milk', at: expect.any(String) },
  ]);
  expect(merge({ tasks: tasks(null, at(5)) }, { tasks: tasks('b', at(3)) }).tasks[0]?.gtaskId).toBe('b');
});

test('the latest linking of a board to Google, or its unlinking, counts', () => {
  const list = (fields: object) => ({ lists: [makeList('Work', fields)] });
  const linked = list({ gtaskListId: 'g', gtaskLinkedAt: at(3), updatedAt: at(3) });
  expect(merge(linked, list({ updatedAt: at(5) })).lists?.[0]?.gtaskListId).toBe('g');
  const unlinked = list({ gtaskListId: null, gtaskUnlinkedAt: at(4), updatedAt: at(4) });
  expect(merge(unlinked, linked).lists?.[0]?.gtaskListId).toBeNull();
  const renamed = list({ gtaskListId: 'g', gtaskLinkedAt: at(3), updatedAt: at(6) });
  expect(merge(renamed, unlinked).lists?.[0]?.gtaskListId).toBeNull();
});

test('the Inbox of this device is merged into that of the account, with its tasks', () => {
  const inbox = (id: string) => makeList('Inbox', { id, isInbox: true, isDefault: true, updatedAt: at(5) });
  const task = makeTask('Milk', { listId: 'mine', updatedAt: at(5) });
  const merged = merge({ lists: [inbox('mine')], tasks: [task] }, { lists: [inbox('theirs')] });
  expect(merged.lists?.map(({ id }) => id)).toEqual(['theirs']);
  expect(merged.tasks[0]?.listId).toBe('theirs');
  expect(task.listId).toBe('mine');
});

test('comments, history, logged values, pillar notes and used sections of both copies are kept', () => {
  const by = { name: 'Ann' };
  const entries = (from: number, to: number) =>
    Array.from({ length: to - from }, (_, n) => n + from).map((n) => ({
      ...{ id: `h${n}`, at: at(n), by, what: 'title', how: 'changed' as const },
    }));
  const comment = (id: string, minute: number) => ({ id, at: at(minute), by, text: id });
  const task = mergeTask(
    { history: entries(0, 40), comments: [comment('a', 1)], updatedAt: at(5) },
    { history: entries(20, 59), comments: [comment('b', 2)], updatedAt: at(7) },
  );
  expect(task?.history?.map(({ id }) => id)).toEqual(entries(0, 59).map(({ id }) => id));
  expect(task?.comments?.map(({ id }) => id)).toEqual(['a', 'b']);

  const value = (minute: number, current: number) => ({
    at: at(minute),
    value: current,
    kind: 'state' as const,
  });
  const measure = (current: number) => ({
    kind: 'state' as const,
    question: '',
    start: 1,
    current,
    target: 5,
  });
  const goals = (minute: number, current: number) => [
    makeGoal('Fit', {
      updatedAt: at(10 - minute),
      measure: measure(current),
      measureLog: [value(minute, current)],
    }),
  ];
  const [goal] = merge({ goals: goals(6, 4) }, { goals: goals(2, 2) }).goals;
  expect(goal).toMatchObject({ measure: { current: 4 }, measureLog: [{ value: 2 }, { value: 4 }] });

  const note = (id: string) => ({ id, body: id, createdAt: '2026-03-04' });
  const pillars = (id: string, minute: number) => [
    makePillar('Home', { notes: [note(id), note('gone')].slice(0, minute), updatedAt: at(minute) }),
  ];
  const tombs = { gone: at(1) };
  const [pillar] = merge({ pillars: pillars('a', 2), tombs }, { pillars: pillars('b', 3) }).pillars;
  expect(pillar?.notes.map(({ id }) => id)).toEqual(['b', 'gone', 'a']);

  const notebook = (minute: number, ...ids: string[]) => ({
    id: 'nb',
    name: 'Trips',
    order: 0,
    createdAt: before,
    updatedAt: at(minute),
    sections: ids.map((id) => ({ id, name: id })),
  });
  const page = makeNote('Rome', { notebookId: 'nb', sectionId: 'used', updatedAt: at(2) });
  const joined = merge(
    { notepads: [notebook(2, 'used', 'empty')], notes: [page] },
    { notepads: [notebook(3, 's')] },
  );
  expect(joined.notepads?.[0]?.sections).toEqual([
    { id: 's', name: 's' },
    { id: 'used', name: 'used' },
  ]);
});

test('the later mark of a habit counts, and a removed one stays away', () => {
  const entry = (date: string, state: HabitEntry['state'], markedAt: string): HabitEntry => ({
    habitId: 'run',
    date,
    state,
    markedAt,
  });
  const local = [entry('d1', 'done', at(5)), entry('d2', 'done', at(3)), entry('d3', 'done', before)];
  const remote = [entry('d1', 'missed', at(3)), entry('d2', 'missed', at(5)), entry('d4', 'done', at(2))];
  const merged = merge({ habitEntries: local, tombs: { 'run|d4': at(4) } }, { habitEntries: remote });
  expect(merged.habitEntries?.map(({ date, state }) => `${date} ${state}`)).toEqual(['d1 done', 'd2 missed']);
});

test('events of the own calendar are merged by their stamps, and events of other calendars come from the other side', () => {
  const own = (title: string, syncedAt: string, start = '09:00') =>
    makeEvent(title, '2026-03-05', { sourceId: 'orvane-local', syncedAt, start });
  const google = (start: string) => makeEvent('Standup', '2026-03-05', { start, syncedAt: at(9) });
  const local = [
    own('New', at(5)),
    own('Gone', before),
    own('Moved', at(5), '11:00'),
    own('Late', at(2)),
    google('1'),
  ];
  const remote = [google('2'), own('Moved', at(3)), own('Late', at(6), '12:00'), own('Deleted', at(1))];
  const merged = merge({ events: local, tombs: { 'ev-deleted': at(4) } }, { events: remote });
  expect(merged.events?.map(({ title, start }) => `${title} ${start}`)).toEqual([
    'Standup 2',
    'Moved 11:00',
    'Late 12:00',
    'New 09:00',
  ]);
});

test.each<[string, typeof mergeFromBase]>([
  ['is known', mergeFromBase],
  ['is not known', (_, mine, theirs) => mergeDocuments(mine, theirs, agreed)],
])('days deleted from a repeating event on two devices stay deleted when the plan before %s', (_, join) => {
  setClock(before);
  const first = makeStore();
  const recurrence = ['RRULE:FREQ=DAILY;COUNT=4'];
  const { id } = first.addLocalSeries({ title: 'Choir', date: '2026-03-04', recurrence });
  const [phone, laptop] = [makeStore(structuredClone(first.data)), makeStore(structuredClone(first.data))];
  setClock(at(5));
  phone.skipLocalCopy(`${id}_20260305`);
  setClock(at(7));
  laptop.skipLocalCopy(`${id}_20260306`);
  laptop.updateLocalSeries(id, { title: 'Band' });
  for (const [mine, theirs] of [
    [phone.data, laptop.data],
    [laptop.data, phone.data],
  ] as const) {
    const store = makeStore(structuredClone(join(first.data, mine, theirs)));
    store.fillLocalSeries();
    expect(store.data.events.map(({ title, date }) => `${title} ${date}`)).toEqual([
      'Band 2026-03-04',
      'Band 2026-03-07',
    ]);
  }
});

test('the trash has what either side has deleted, without what has left it on the other side', () => {
  const entry = (id: string, deletedAt: string): TrashEntry => {
    return { id, kind: 'task', title: id, count: 1, deletedAt, changes: [] };
  };
  const mine = makePlan({ trash: [entry('here', at(5)), entry('emptied there', before)] });
  const theirs = makePlan({ trash: [entry('there', at(7)), entry('old', before)] });
  const titles = ({ trash }: PlanDocument) => trash?.map(({ title }) => title);
  const merged = mergeDocuments(mine, theirs, agreed);
  expect(titles(merged)).toEqual(['there', 'here', 'old']);
  expect(titles(mergeOtherKeys(theirs, mine, merged, theirs))).toEqual(['there', 'here', 'old']);
  expect(titles(mergeDocuments(mine, makePlan(), agreed))).toEqual(['here']);
});

test('a reminder counts as shown from the first time on, and a decision about a Google task stays', () => {
  const gone = (id: string, fields: Partial<GtaskGoneEntry>): GtaskGoneEntry => ({
    id,
    at: before,
    why: 'gone',
    ...fields,
  });
  const local = makePlan({
    notified: { a: at(1), b: at(5) },
    gtaskGone: [gone('1', { keepCopy: true }), gone('2', { chosen: true, why: 'deleted' }), gone('3', {})],
  });
  const remote = makePlan({
    notified: { b: at(3) },
    gtaskGone: [gone('1', { ask: true, sent: true }), gone('2', { ask: true, kept: true })],
  });
  expect(mergeNotifiedAndGone(local, remote)).toEqual({
    notified: { a: at(1), b: at(3) },
    gtaskGone: [
      { ...gone('1', { keepCopy: true, kept: true, sent: true }), list: null },
      { ...gone('2', { chosen: true, why: 'deleted' }), list: null },
      gone('3', {}),
    ],
  });
  expect(mergeNotifiedAndGone(makePlan(), makePlan())).toEqual({ notified: {} });
});

test('settings keep marks, people and shares of both sides, and are merged key by key where the base is known', () => {
  const mine = makePlan({
    settings: {
      displayName: 'Ann',
      eventsDone: { e1: at(5), e2: at(1) },
      assignees: [
        { id: 'x', name: 'X' },
        { id: 'gone', name: 'G' },
      ],
    },
    tombs: { gone: at(1) },
  });
  const theirs = makePlan({ settings: { workStart: '08:00', eventsDone: { e1: at(3), e2: `-${at(2)}` } } });
  const merged = mergeDocuments(mine, theirs, agreed);
  expect(merged.settings).toMatchObject({
    displayName: '',
    workStart: '08:00',
    eventsDone: { e1: at(5), e2: `-${at(2)}` },
    assignees: [{ id: 'x' }],
  });
  const { settings } = mergeOtherKeys(makePlan(), mine, merged, theirs);
  expect(settings).toMatchObject({ displayName: 'Ann', workStart: '08:00' });
});

test('an undo leaves later edits as they are, on other devices too', async () => {
  setClock(at(5));
  const store = makeStore({ tasks: [makeTask('Milk')] });
  const other: PlanDocument = JSON.parse(JSON.stringify(store.data));
  store.toggleTaskDone('t-milk');
  const tick = store.lastUndo;
  await Promise.resolve();
  vi.setSystemTime(at(6));
  store.updateTask('t-milk', { title: 'Oat milk' });
  vi.setSystemTime(at(7));
  store.undoThis(tick);
  Object.assign(other.tasks[0] as Task, {
    estimateMin: 5,
    updatedAt: at(9),
    fieldAt: { estimateMin: at(9) },
  });
  const [task] = mergeDocuments(store.data, other, agreed).tasks;
  expect(task).toMatchObject({ title: 'Oat milk', status: 'open', estimateMin: 5 });
});
