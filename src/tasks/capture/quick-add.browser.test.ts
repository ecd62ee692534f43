import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { setClock } from '#kit/clock.ts';
import { makeList } from '#kit/plans.ts';
import { field, press, pressKey } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { closeQuickAdd, openQuickAdd, setQuickAddHost } from './quick-add.ts';
import type { QuickAddRequest } from './quick-add-dialog.ts';

beforeEach(() => {
  localStorage.clear();
  setClock('2026-03-03T10:00:00Z');
});
afterEach(() => {
  closeQuickAdd();
  document.body.replaceChildren();
});

function request(store: PlanStore, kind: QuickAddRequest['kind'], defaults = {}): QuickAddRequest {
  const add = {
    task: (title: string) => store.addTask(title),
    habit: (title: string) => store.addHabit(title),
    note: (title: string, body = '') => store.addNote({ title, body }),
  };
  setQuickAddHost(store);
  return { kind, defaults, onAdd: vi.fn(add[kind]) };
}
const isOpen = () => document.querySelector('.quick-add') !== null;
async function openDialog(asked: QuickAddRequest): Promise<void> {
  openQuickAdd(asked);
  await vi.waitFor(() => expect(isOpen()).toBe(true));
}

test('A host handles all requests', () => {
  const store = makeStore();
  const asked = request(store, 'task');
  const host = vi.fn();
  setQuickAddHost(store, host);
  openQuickAdd(asked);
  expect(host).toHaveBeenCalledWith(asked);
  expect(isOpen()).toBe(false);
});

test('The small dialog adds a task with the typed and chosen values', async () => {
  const lists = [makeList('Inbox', { isInbox: true }), makeList('Home')];
  const store = makeStore({ lists });
  const asked = request(store, 'task', { listId: 'l-home', day: '2026-03-09' });
  await openDialog(asked);
  expect(field('Date').value).toBe('2026-03-09');
  await userEvent.keyboard('Sweep friday every day');
  expect(field('Date').value).toBe('2026-03-06');
  press('friday. Keep "friday" as text');
  await userEvent.type(field('Details'), 'Under the bed');
  press('Add');
  expect(isOpen()).toBe(false);
  expect(store.data.tasks).toEqual([
    expect.objectContaining({ title: 'Sweep friday', listId: 'l-home', note: 'Under the bed' }),
  ]);
  store.undo();
  expect(store.data.tasks).toEqual([]);
});

test('Ctrl+Enter in a field of the small dialog adds the task', async () => {
  const store = makeStore();
  await openDialog(request(store, 'task'));
  await userEvent.keyboard('Sweep at 4pm');
  await userEvent.fill(field('Time'), '09:00');
  await userEvent.fill(field('Date'), '2026-03-09');
  await userEvent.keyboard('{Control>}{Enter}');
  expect(store.data.tasks).toMatchObject([
    { title: 'Sweep', scheduledFor: '2026-03-09', scheduledStart: '09:00' },
  ]);
});

test('A note without a title is named after its first line', async () => {
  const store = makeStore();
  await openDialog(request(store, 'note'));
  await userEvent.type(field('Note'), 'Milk is off{Enter}Buy more');
  press('Add');
  expect(store.data.notes).toEqual([
    expect.objectContaining({ title: 'Milk is off', body: 'Milk is off\nBuy more' }),
  ]);
});

test('Escape keeps the draft for the same kind, and Cancel deletes it', async () => {
  const store = makeStore();
  await openDialog(request(store, 'note'));
  await userEvent.keyboard('Ideas');
  pressKey('Escape');
  await openDialog(request(store, 'task'));
  expect(field('Title').value).toBe('');
  closeQuickAdd();
  await openDialog(request(store, 'note'));
  expect(field('Title').value).toBe('Ideas');
  press('Cancel');
  await openDialog(request(store, 'note'));
  expect(field('Title').value).toBe('');
});
