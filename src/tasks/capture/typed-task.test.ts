import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeList } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { addTypedTask } from './typed-task.ts';

test('A typed line becomes a task as one step to undo', () => {
  setClock('2026-03-03T10:00:00Z');
  const store = makeStore({ lists: [makeList('Inbox', { isInbox: true }), makeList('Home')] });
  const id = addTypedTask(store, 'remind me to review budget every 2nd tue at 3pm !high ~45m', 'l-home');
  expect(store.data.tasks).toEqual([
    expect.objectContaining({
      id,
      title: 'review budget',
      listId: 'l-home',
      scheduledFor: '2026-03-10',
      scheduledStart: '15:00',
      impact: 'high',
      estimateMin: 45,
      repeat: expect.objectContaining({ unit: 'month', monthMode: 'weekday', weekOfMonth: 2 }),
      remindAt: '2026-03-10T15:00',
    }),
  ]);
  expect(store.undo()).toBe('Added a task');
  expect(store.data.tasks).toEqual([]);
  expect(store.canUndo).toBe(false);
});

test('Without a day in the line, the task gets that of its list, and a repeating task starts today', () => {
  setClock('2026-03-03T10:00:00Z');
  const lists = [
    makeList('Inbox', { isInbox: true }),
    makeList('Home', { taskDefaults: { day: 'tomorrow' } }),
  ];
  const store = makeStore({ lists });
  addTypedTask(store, 'Sweep', 'l-home');
  addTypedTask(store, 'Sweep #Home');
  addTypedTask(store, 'Sweep every day');
  expect(store.data.tasks.map(({ scheduledFor }) => scheduledFor)).toEqual([
    '2026-03-03',
    '2026-03-04',
    '2026-03-04',
  ]);
});

test('A line that asks for a reminder without a time gets the first one that is offered', () => {
  setClock('2026-03-03T11:00:00Z');
  const store = makeStore();
  addTypedTask(store, 'rm call bank');
  expect(store.data.tasks).toMatchObject([{ title: 'call bank', remindAt: '2026-03-03T13:00' }]);
});
