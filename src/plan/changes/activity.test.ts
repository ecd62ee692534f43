import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makePlan, makeTask } from '#kit/plans.ts';
import type { ActivityEntry } from '#plan/document/history-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import {
  activityCap,
  eventActivity,
  listActivity,
  logTimeEntry,
  pruneActivity,
  sweepMissedTasks,
  taskActivity,
} from './activity.ts';

beforeEach(() => setClock('2026-03-04T10:00:00.000Z'));

/** What the log says about a task that goes through some states. */
function logOf(...states: Partial<Task>[]) {
  const plan = makePlan();
  const tasks = states.map((fields) => makeTask('A', fields));
  tasks.slice(1).forEach((after, index) => {
    taskActivity(plan, [{ before: tasks[index] as Task, after }], new Set());
  });
  return {
    plan,
    log: (plan.activity ?? []).map(({ id, kind, day, from, to }) => ({ id, kind, day, from, to })),
  };
}

test('a done task is logged on the day it was done, and its entry is removed with a tomb when it is reopened', () => {
  const done = { status: 'done', doneAt: '2026-03-03T09:00:00.000Z' } as const;
  expect(logOf({}, done).log).toMatchObject([{ id: 'hd-t-a-2026-03-03', kind: 'done', day: '2026-03-03' }]);
  const reopened = logOf({}, done, {});
  expect(reopened.log).toEqual([]);
  expect(Object.keys(reopened.plan.tombs ?? {})).toEqual(['hd-t-a-2026-03-03']);
  expect(logOf({}, done, {}, done).log).toHaveLength(1);
});

test.each([
  ['from a day that passed', '2026-03-03', '2026-03-09', ['missed', 'moved']],
  ['from a day to come', '2026-03-05', '2026-03-09', ['moved']],
  ['off its day', '2026-03-05', null, ['moved']],
  ['onto a day', null, '2026-03-05', []],
])('moving an open task %s', (_, from, to, kinds) => {
  const { log } = logOf({ scheduledFor: from }, { scheduledFor: to });
  expect(log.map(({ kind }) => kind)).toEqual(kinds);
  if (log.length > 0) expect(log.at(-1)).toMatchObject({ day: '2026-03-04', from, to });
});

test('only a task that the person deleted is logged as deleted', () => {
  const plan = makePlan();
  const removed = ['A', 'B'].map((title) => ({ before: makeTask(title) }));
  taskActivity(plan, removed, new Set(['t-a']));
  expect(plan.activity).toMatchObject([{ kind: 'deleted', ref: 't-a' }]);
});

test('a task that was left open on a day of the last week is logged as missed once', () => {
  const on = (scheduledFor: string, fields: Partial<Task> = {}) =>
    makeTask(scheduledFor, { scheduledFor, ...fields });
  const plan = makePlan({
    tasks: [on('2026-02-25'), on('2026-02-24'), on('2026-03-04'), on('2026-03-01', { reviewOff: true })],
  });
  expect([sweepMissedTasks(plan), sweepMissedTasks(plan)]).toEqual([true, false]);
  expect(plan.activity?.map(({ day }) => day)).toEqual(['2026-02-25']);
});

test('events and time are logged with what is known about them', () => {
  const plan = makePlan();
  const { id, date: from } = makeEvent('', '2026-03-04');
  eventActivity(plan, 'moved', { id, title: '', from, to: '2026-03-05' });
  logTimeEntry(plan, { title: ' ', day: '2026-03-03', minutes: 0.4, pillarId: null });
  expect(listActivity(plan)).toMatchObject([
    { title: '(No title)', from, to: '2026-03-05' },
    { title: 'Logged time', minutes: 1 },
  ]);
  expect(listActivity(plan, 'logged', 1)).toHaveLength(1);
});

test('the log keeps 120 days and the newest entries up to its cap', () => {
  const entry = (id: number, day: string): ActivityEntry => {
    const createdAt = new Date(id).toISOString();
    return { id: `${id}`, day, kind: 'logged', what: 'log', title: '', createdAt };
  };
  const plan = makePlan({ activity: [entry(activityCap + 1, '2025-11-04'), entry(1, '2025-11-03')] });
  expect(pruneActivity(plan)).toBe(true);
  plan.activity?.push(...Array.from({ length: activityCap }, (_, n) => entry(n + 1, '2026-03-04')));
  expect([pruneActivity(plan), pruneActivity(plan)]).toEqual([true, false]);
  expect([plan.activity?.length, plan.activity?.some(({ id }) => id === '1')]).toEqual([activityCap, false]);
});
