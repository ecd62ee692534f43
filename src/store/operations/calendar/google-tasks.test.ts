import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeList, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { type GoogleTask, gtaskFieldsOfTask, taskToGooglePush } from '#plan/calendar/google-tasks-fields.ts';
import { type GtaskPlan, planGoogleTasksSync } from '#plan/calendar/google-tasks-sync.ts';
import { listedTrash } from '#plan/changes/trash.ts';
import { stableId } from '#plan/document/ids.ts';
import type { Task } from '#plan/document/task-types.ts';
import { mergeFromBase } from '#plan/sync/merge-from-base.ts';
import type { PlanStore } from '#store/plan-store.ts';

const now = '2026-03-04T10:00:00.000Z';
const [earlier, later] = ['2026-03-03T10:00:00.000Z', '2026-03-04T09:00:00.000Z'];
beforeEach(() => setClock(now));

const home = makeList('Home', { gtaskListId: 'G-home', gtaskSyncedAt: earlier });
const work = makeList('Work', { gtaskListId: 'G-work' });

/** A task on Home that is the same as when its Google task was last seen. */
function mirrored(title: string, fields: Partial<Task> = {}): Task {
  const task = makeTask(title, { listId: home.id, ...fields });
  const link = { gtaskId: `g-${title}`, gtaskList: 'G-home', gtaskSeen: earlier };
  return { ...task, ...link, gtaskBase: gtaskFieldsOfTask(task), ...fields };
}

const makeLinkedStore = (...tasks: Task[]) => makeStore({ lists: structuredClone([home, work]), tasks });
const google = (id: string, fields: Partial<GoogleTask> = {}): GoogleTask => ({
  id: `g-${id}`,
  title: id,
  status: 'needsAction',
  updated: later,
  ...fields,
});

/** Plans a sync of Home with what changed in Google. */
const planOf = (store: PlanStore, ...changed: GoogleTask[]) =>
  planGoogleTasksSync(store.tasksForGoogle('list', home.id), changed, earlier, {
    gone: new Set(),
    known: store.knownGtaskIds(),
  });
const apply = (store: PlanStore, plan: GtaskPlan) => store.applyGtaskPlan('list', home.id, plan);

test('a board linked to another Google list begins anew there', () => {
  const store = makeLinkedStore(mirrored('Call'));
  store.setGtaskList('list', home.id, 'G-home');
  expect(store.revision).toBe(0);
  store.forgetGtaskSync('list', home.id);
  expect(store.gtaskSyncedAt('list', home.id)).toBeNull();
  store.setGtaskList('list', home.id, 'G-new');
  expect(store.data.tasks[0]).not.toHaveProperty('gtaskId');
  expect(store.data.tasks[0]).not.toHaveProperty('gtaskBase');
  expect(store.data.lists[0]).toMatchObject({
    gtaskListId: 'G-new',
    gtaskSyncedAt: null,
    gtaskLinkedAt: now,
  });
  store.setGtaskList('list', home.id, null);
  expect(store.data.lists[0]).toMatchObject({ gtaskListId: null, gtaskUnlinkedAt: now });
  expect(store.canUndo).toBe(false);
});

test('changes from Google arrive, except in what the person changed meanwhile', () => {
  const weekly = { repeat: { unit: 'week', n: 1, from: 'scheduled' }, scheduledFor: '2026-03-04' } as const;
  const store = makeLinkedStore(
    mirrored('Call', { scheduledFor: '2026-03-04', scheduledStart: '09:00' }),
    mirrored('Water', weekly),
  );
  const plan = planOf(
    store,
    google('Call', { title: 'Call Ann', notes: 'Now', due: '2026-03-06T00:00:00.000Z' }),
    google('Water', { status: 'completed', due: '2026-03-04T00:00:00.000Z' }),
  );
  store.updateTask('t-call', { title: 'Call Bob' });
  apply(store, plan);
  const [call, water, next] = store.data.tasks;
  expect(call).toMatchObject({
    title: 'Call Bob',
    note: 'Now',
    scheduledFor: '2026-03-06',
    scheduledStart: '09:00',
  });
  expect(water?.status).toBe('done');
  expect(next).toMatchObject({ title: 'Water', scheduledFor: '2026-03-11' });
  // What was typed meanwhile goes to Google with the next sync.
  expect(planOf(store).push).toContainEqual(taskToGooglePush(call as Task));
});

test('what was written in Google meanwhile stays, also when the own words are undone', async () => {
  const store = makeLinkedStore(mirrored('Camp', { note: 'Bus 8:00' }), mirrored('Call'));
  const plan = planOf(store, google('Camp', { notes: 'Bus 7:30!' }), google('Call', { notes: 'At noon' }));
  const notes = () => store.data.tasks.map(({ note = '' }) => note);
  store.batch('Wrote', () => {
    store.updateTask('t-camp', { note: 'Bus 8:00\nInsulin' });
    store.updateTask('t-call', { note: 'Ask for Ann' });
  });
  await Promise.resolve();
  apply(store, plan);
  expect(notes()).toEqual(['Bus 7:30!\nInsulin', 'Ask for Ann\nAt noon']);
  store.undo();
  expect(notes()).toEqual(['Bus 7:30!', 'At noon']);
});

test.each([
  ['days ago', '2026-02-23T08:00:00.000Z', '2026-02-26'],
  ['by a clock that is ahead', '2026-03-09T08:00:00.000Z', '2026-03-07'],
  ['at a time that isn’t told', undefined, '2026-03-07'],
])('a task that was ticked in Google %s goes on from there, but never from a day to come', (_, at, next) => {
  const repeat = { unit: 'day', n: 3, from: 'completed' } as const;
  const store = makeLinkedStore(mirrored('Water', { repeat, scheduledFor: '2026-02-22' }));
  const completed = at && { completed: at };
  apply(store, planOf(store, google('Water', { status: 'completed', due: '2026-02-22', ...completed })));
  expect(store.data.tasks.map(({ scheduledFor }) => scheduledFor)).toEqual(['2026-02-22', next]);

  apply(store, planOf(store, google('Milk', { status: 'completed', ...completed })));
  expect(store.data.tasks[0]).toMatchObject({ title: 'Milk', doneAt: at && at < now ? at : now });
});

test('a task made in Google is made here once, and not again after it was deleted', () => {
  const store = makeLinkedStore();
  const plan = planOf(
    store,
    google('Bread', { due: '2026-03-06T00:00:00.000Z' }),
    google('Milk', { status: 'completed' }),
  );
  apply(store, plan);
  apply(store, plan);
  const id = stableId('t', 'g:g-Bread');
  expect(store.data.tasks.map(({ title, status }) => `${title} ${status}`)).toEqual([
    'Milk done',
    'Bread open',
  ]);
  expect(store.data.tasks[1]).toMatchObject({
    id,
    listId: home.id,
    scheduledFor: '2026-03-06',
    gtaskList: 'G-home',
  });
  expect(planOf(store).push).toEqual([]);
  store.deleteTask(id);
  apply(store, plan);
  expect(store.data.tasks).toHaveLength(1);
});

test('a task deleted in Google is set aside, but what is done stays done', () => {
  const store = makeLinkedStore(mirrored('Call'), mirrored('Milk', { status: 'done', doneAt: earlier }));
  apply(store, planOf(store, google('Call', { deleted: true }), google('Milk', { deleted: true })));
  expect(store.data.tasks).toMatchObject([
    { status: 'released', releasedReason: 'Deleted in Google Tasks' },
    { status: 'done' },
  ]);
  expect(planOf(store).push).toEqual([]);
});

test('of a repeating task, only the one that was deleted in Google goes, and it can be brought back', () => {
  const repeat = { unit: 'week', n: 1, from: 'scheduled' } as const;
  const store = makeLinkedStore(mirrored('Money', { repeat, scheduledFor: '2026-03-04' }));
  const open = () => store.data.tasks.flatMap((task) => (task.status === 'open' ? task.scheduledFor : []));
  apply(store, planOf(store, google('Money', { deleted: true })));
  expect(open()).toEqual(['2026-03-11']);
  expect(planOf(store).push).toMatchObject([{ fields: { due: '2026-03-11T00:00:00.000Z' } }]);

  const [entry] = listedTrash(store.data);
  expect(entry).toMatchObject({ title: 'Money', kind: 'task' });
  store.restoreFromTrash(entry?.id ?? '');
  expect(open()).toEqual(['2026-03-04']);
  expect(listedTrash(store.data)).toEqual([]);
});

test('a sync that ends after its board was unlinked changes nothing', () => {
  const store = makeLinkedStore();
  const plan = planOf(store, google('Bread'));
  store.setGtaskList('list', home.id, null);
  apply(store, plan);
  expect(store.data.tasks).toEqual([]);
});

test('a task that moved between linked boards leaves its old Google task to be removed', () => {
  const store = makeLinkedStore(mirrored('Call'), mirrored('Stay'));
  expect(store.unlinkMovedGtasks()).toBe(0);
  store.moveTaskToList('t-call', work.id);
  expect(store.unlinkMovedGtasks()).toBe(1);
  expect(store.data.tasks[0]).not.toHaveProperty('gtaskId');
  expect(store.sendableGtaskGone()).toEqual([{ id: 'g-Call', list: 'G-home', byHand: false }]);
});

test('so does one that another device deleted before it was moved', () => {
  const [laptop, phone] = [makeLinkedStore(mirrored('Call')), makeLinkedStore(mirrored('Call'))];
  const base = structuredClone(phone.data);
  laptop.deleteTask('t-call');
  setClock('2026-03-04T10:01:00.000Z');
  phone.moveTaskToList('t-call', work.id);
  phone.takeOver(mergeFromBase(base, phone.data, laptop.data));
  phone.unlinkMovedGtasks();
  phone.settleGtaskGone();
  expect(phone.data.tasks).toMatchObject([{ id: 't-call', listId: work.id }]);
  expect(phone.sendableGtaskGone()).toMatchObject([{ id: 'g-Call', list: 'G-home' }]);
});

test('it stays in Google when its new board is unlinked before the next sync', () => {
  const store = makeLinkedStore(mirrored('Call'));
  store.moveTaskToList('t-call', work.id);
  store.setGtaskList('list', work.id, null);
  expect(store.sendableGtaskGone()).toEqual([]);
});

test('of two tasks with the same Google task, the one on the linked list keeps it, and nothing is deleted', () => {
  const twin = mirrored('Twin', { gtaskId: 'g-Call', listId: work.id });
  const store = makeLinkedStore(twin, mirrored('Call'));
  expect(store.unlinkMovedGtasks()).toBe(1);
  expect(store.data.tasks.map(({ gtaskId }) => gtaskId)).toEqual([undefined, 'g-Call']);
  expect(store.data.gtaskGone ?? []).toEqual([]);
});
