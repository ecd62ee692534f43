import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeList, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { GtaskGoneEntry } from '#plan/document/task-types.ts';

beforeEach(() => setClock('2026-03-04T10:00:00.000Z'));

const lists = () => [
  makeList('Home', { gtaskListId: 'G-home' }),
  makeList('Work', { gtaskListId: 'G-work' }),
];
const onHome = (title: string) =>
  makeTask(title, { listId: 'l-home', gtaskId: `g-${title}`, gtaskList: 'G-home' });
const entry = (id: string, fields: Partial<GtaskGoneEntry>): GtaskGoneEntry => ({
  id,
  list: 'G-work',
  at: '2026-03-01',
  why: 'moved',
  task: 't-call',
  ...fields,
});

test('what the person deleted is removed from Google at once, the rest little by little', () => {
  const store = makeStore({ lists: lists(), tasks: [onHome('Call'), onHome('Milk')] });
  store.deleteTask('t-milk');
  // Removals whose list is unknown can't be sent, so they must not take the places of those that can.
  store.gtaskReplaced('t-call', 'lost');
  store.data.gtaskGone?.push(entry('new', { at: '2026-03-09' }), entry('old', {}));
  expect(store.sendableGtaskGone(0)).toEqual([{ id: 'g-Milk', list: 'G-home', byHand: true }]);
  expect(store.sendableGtaskGone(2).map(({ id }) => id)).toEqual(['g-Milk', 'old', 'new']);
  store.markGtaskGoneSent(['g-Milk', 'old']);
  expect(store.sendableGtaskGone().map(({ id }) => id)).toEqual(['new', 'lost']);
});

test('a removal lapses once its task is back, and the Google task is then kept', () => {
  const store = makeStore({ lists: lists(), tasks: [onHome('Call')] });
  store.deleteTask('t-call');
  expect(store.gtaskGoneValid('g-Call')).toBe(true);
  store.undo();
  expect(store.gtaskGoneValid('g-Call')).toBe(false);
  store.settleGtaskGone();
  expect(store.data.gtaskGone).toEqual([]);

  // The task was moved away and back again, so the old Google task belongs to it once more.
  store.moveTaskToList('t-call', 'l-work');
  store.unlinkMovedGtasks();
  store.moveTaskToList('t-call', 'l-home');
  const before = store.revision;
  store.settleGtaskGone();
  expect(store.revision).toBe(before + 1);
  expect(store.data.tasks[0]).toMatchObject({ gtaskId: 'g-Call', gtaskList: 'G-home' });
  expect(store.data.gtaskGone).toEqual([]);

  store.data.gtaskGone = [entry('orphan', { task: 't-gone' })];
  const { revision } = store;
  store.settleGtaskGone();
  expect(store.data.gtaskGone).toMatchObject([{ id: 'orphan', kept: true }]);
  expect(store.revision).toBe(revision);
});

test.each([
  [true, 'Delete extra copies', ['copy']],
  [false, 'Keep both', []],
])('the answer about copies holds, and can be taken back (delete: %s)', (remove, label, sendable) => {
  const store = makeStore({ lists: lists(), tasks: [onHome('Call')] });
  const copies = [{ id: 'copy', task: 't-call' }];
  store.noteGtaskCopies(copies, 'G-home');
  expect(store.sendableGtaskGone()).toEqual([]);
  expect(store.gtaskCopiesToAsk()).toEqual([{ id: 'copy', list: 'G-home', task: 't-call', title: 'Call' }]);

  expect(store.decideGtaskCopies(remove)).toBe(1);
  expect(store.decideGtaskCopies(remove)).toBe(0);
  store.noteGtaskCopies(copies, 'G-home');
  expect(store.gtaskCopiesToAsk()).toEqual([]);
  expect(store.sendableGtaskGone(0).map(({ id }) => id)).toEqual(sendable);

  expect(store.undo()).toBe(label);
  expect(store.gtaskCopiesToAsk()).toHaveLength(1);
  store.settleGtaskCopies('G-home', []);
  expect(store.gtaskCopiesToAsk()).toEqual([]);
});
