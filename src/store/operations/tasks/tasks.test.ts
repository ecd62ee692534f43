import { beforeEach, expect, test } from 'vitest';
import { recordById } from '#foundation/records.ts';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeGoal, makeList, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';

beforeEach(() => setClock('2026-03-04T10:00:00.000Z'));

const lane = (id: string, done?: true) => ({ id, name: id, order: 0, ...(done && { done }) });
const inbox = makeList('Inbox', { isInbox: true, isDefault: true, order: -1 });

test('a new task goes first, with the defaults of the plan and of its list', () => {
  const shop = makeList('Shop', { taskDefaults: { impact: 'medium', estimateMin: 10 } });
  const store = makeStore({
    lists: [inbox, shop],
    goals: [makeGoal('Garden')],
    settings: { defaultEstimateMin: 45 },
  });
  expect(store.addTask(' Buy milk ')).toMatchObject({ title: 'Buy milk', impact: 'low', estimateMin: 45 });
  expect(store.addTask('Dig', { goalId: 'g-garden' })).toMatchObject({ listId: 'l-inbox', order: 1 });
  const onList = (fields: Partial<Task>) => {
    const { impact, priority, estimateMin } = store.addTask('Bread', { listId: 'l-shop', ...fields });
    return [impact, priority, estimateMin];
  };
  expect(onList({})).toEqual(['medium', 'medium', 10]);
  expect(onList({ priority: 'high', estimateMin: 20 })).toEqual(['high', 'high', 20]);
  expect(store.data.tasks.map((task) => task.title)).toEqual(['Bread', 'Bread', 'Dig', 'Buy milk']);
});

test('a new day moves the reminder too, and counts as a postponement when it is later', () => {
  const store = makeStore({
    tasks: [
      makeTask('Call', {
        scheduledFor: '2026-03-05',
        remindAt: '2026-03-05T09:00',
        remindRule: { at: '09:00', daysBefore: 0 },
      }),
    ],
  });
  const call = () => store.data.tasks[0];
  store.updateTask('t-call', { scheduledFor: '2026-03-07' });
  expect(call()).toMatchObject({ remindAt: '2026-03-07T09:00', moves: 1 });
  store.updateTask('t-call', { scheduledFor: '2026-03-06' });
  expect(call()).toMatchObject({ remindAt: '2026-03-06T09:00', moves: 1 });
  store.updateTask('t-call', { remindAt: '2026-03-06T20:00' });
  store.updateTask('t-call', { scheduledFor: '2026-03-08', priority: 'high' });
  expect(call()).toMatchObject({ remindAt: '2026-03-06T20:00', remindRule: null, impact: 'high' });
});

test('a done task keeps its column, and one that an earlier version put into the done column gets it back', () => {
  const store = makeStore({
    lists: [{ ...inbox, lanes: [lane('now'), lane('done', true)] }],
    tasks: [
      makeTask('Wash', { laneId: 'now' }),
      makeTask('Iron', { laneId: 'done', doneFromLaneId: 'now', status: 'done' }),
    ],
  });
  const task = (id: string) => recordById(store.data.tasks, id);
  store.toggleTaskDone('t-wash');
  expect(task('t-wash')).toMatchObject({ status: 'done', laneId: 'now' });
  store.toggleTaskDone('t-wash');
  store.toggleTaskDone('t-iron');
  for (const id of ['t-wash', 't-iron']) {
    expect(task(id)).toMatchObject({ status: 'open', doneAt: null, laneId: 'now' });
  }
});

test('an open repeating task is deleted with its series, a done one alone, and both can be taken back', () => {
  const daily = { unit: 'day', n: 1, from: 'scheduled' } as const;
  const store = makeStore({
    tasks: [
      makeTask('First', { status: 'done', repeat: daily, seriesId: 't-first' }),
      makeTask('Second', { status: 'done', repeat: daily, seriesId: 't-first' }),
      makeTask('Third', { repeat: daily, seriesId: 't-first' }),
      makeTask('Other'),
    ],
  });
  const titles = () => store.data.tasks.map((task) => task.title);
  store.deleteTask('t-second');
  expect(titles()).toEqual(['First', 'Third', 'Other']);
  store.deleteTask('t-third');
  expect(titles()).toEqual(['Other']);
  expect(store.undo()).toBe('Deleted the task');
  expect(store.undo()).toBe('Deleted the task');
  expect(titles()).toEqual(['First', 'Second', 'Third', 'Other']);
});

test('snoozing a reminder moves a task only when it was planned for earlier', () => {
  const until = '2026-03-06T15:00';
  const snoozed = (fields: Partial<Task>) => {
    const store = makeStore({
      tasks: [makeTask('Call', { remindOffset: 0, ...fields })],
    });
    store.snoozeReminder('t-call', until);
    expect(store.data.tasks[0]).toMatchObject({ remindAt: until, remindOffset: null });
    return [store.data.tasks[0]?.scheduledFor, store.data.tasks[0]?.scheduledStart];
  };
  expect(snoozed({ scheduledFor: '2026-03-05' })).toEqual(['2026-03-06', null]);
  expect(snoozed({ scheduledFor: '2026-03-06', scheduledStart: '09:00' })).toEqual(['2026-03-06', '15:00']);
  expect(snoozed({ scheduledFor: '2026-03-07', scheduledStart: '09:00' })).toEqual(['2026-03-07', '09:00']);
  expect(snoozed({})).toEqual([null, null]);
});

test('the next occurrence of a repeating task that was put off is at its usual time, with its reminder', () => {
  const repeat: RepeatRule = { unit: 'day', n: 1, from: 'scheduled' };
  for (const [until, next] of [
    ['2026-03-05T09:25', '2026-03-06'],
    ['2026-03-06T09:00', '2026-03-07'],
  ] as const) {
    setClock(`${until}:00Z`);
    const store = makeStore({
      tasks: [makeTask('Pill', { scheduledFor: '2026-03-05', scheduledStart: '08:15', repeat })],
    });
    store.updateTask('t-pill', { remindAt: '2026-03-05T08:15', remindRule: { daysBefore: 0, at: 'start' } });
    store.snoozeReminder('t-pill', until);
    expect(store.data.tasks[0]?.remindAt).toBe(until);
    store.toggleTaskDone('t-pill');
    const comesBack = { scheduledFor: next, scheduledStart: '08:15', remindAt: `${next}T08:15` };
    expect(store.data.tasks[1]).toMatchObject(comesBack);
  }
});

test('a task of an event keeps its own time once it is moved away, however that is done', () => {
  const store = makeStore({
    events: [makeEvent('Standup', '2026-03-05')],
    tasks: [
      makeTask('Notes', { eventId: 'ev-standup', scheduledFor: '2026-03-05', scheduledStart: '09:00' }),
    ],
  });
  const notes = () => store.data.tasks[0];
  const ways: Record<string, (day: string) => void> = {
    update: (day) => store.updateTask('t-notes', { scheduledFor: day }),
    move: (day) => store.moveToDay(['t-notes'], day),
    drop: (day) => store.dropTaskOnDay('t-notes', day),
  };
  for (const [way, moveTo] of Object.entries(ways)) {
    moveTo('2026-03-09');
    store.followLinkedEvents();
    expect([notes()?.scheduledFor, notes()?.eventOwnTime], way).toEqual(['2026-03-09', true]);
    moveTo('2026-03-05');
    expect(notes()?.eventOwnTime, way).toBeUndefined();
  }
  store.bringToToday(['t-notes']);
  expect(notes()).toMatchObject({ scheduledFor: '2026-03-04', shortlisted: true, eventOwnTime: true });
});
