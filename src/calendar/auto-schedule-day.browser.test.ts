import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { setClock } from '#kit/clock.ts';
import { makeTask } from '#kit/plans.ts';
import { press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { shellToast } from '#shell/toast.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { autoScheduleDay } from './auto-schedule-day.ts';

const [monday, tuesday] = ['2026-03-02', '2026-03-03'];

afterEach(() => document.body.replaceChildren());

function openDay(...tasks: Parameters<typeof makeTask>[]): { store: PlanStore; schedule: () => void } {
  setClock(`${monday}T22:05:00Z`);
  const store = makeStore({
    tasks: tasks.map(([title, more]) => makeTask(title, { scheduledFor: monday, ...more })),
  });
  const schedule = () => autoScheduleDay(store, monday, store.data.tasks, shellToast(store));
  return { store, schedule };
}

const timesOf = (store: PlanStore) =>
  store.data.tasks.map(({ scheduledFor, scheduledStart }) => `${scheduledFor} ${scheduledStart}`);
const sheet = () => document.querySelector('[role="dialog"]');

test('tasks that fit get a time and the others move to another day, and each of the two can be undone separately', async () => {
  const { store, schedule } = openDay(['Short', { order: 1 }], ['Long', { order: 2, estimateMin: 90 }]);
  schedule();
  expect(timesOf(store)).toEqual([`${monday} 22:30`, `${monday} null`]);
  expect(sheet()?.textContent).toContain('1 task didn’t fit');
  expect(sheet()?.textContent).toContain('1 task placed. Long');
  await userEvent.keyboard('{Enter}');
  expect([timesOf(store)[1], toastText()]).toEqual([`${tuesday} null`, 'Moved 1 task to Tue']);
  press('Undo');
  expect(timesOf(store)).toEqual([`${monday} 22:30`, `${monday} null`]);

  // Nothing is scheduled this time, so there is no message and nothing to undo.
  schedule();
  press('Leave them without a time');
  expect(toastText()).toBeUndefined();
});

test('a day without unscheduled tasks says so', () => {
  const { store, schedule } = openDay(['Timed', { scheduledStart: '09:00' }]);
  schedule();
  expect([toastText(), store.canUndo]).toEqual(['Every task already has a time', false]);
});
