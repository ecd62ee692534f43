import '#foundation/theme.css';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { setClockPrefs } from '#foundation/dates.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { showLayers } from '#kit/layers.ts';
import { makeTask } from '#kit/plans.ts';
import { button, press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import { newFocusSession } from '#plan/planning/focus-session.ts';
import './focus-overlay.ts';
import { followStoredSession } from './focus-ticker.ts';
import { openFocusForTask as beginFocus, openFocusMode } from './open-focus.ts';

const today = '2026-03-04';

beforeEach(() => {
  const toFake = ['Date', 'setInterval', 'clearInterval'] as const;
  vi.useFakeTimers({ now: new Date(`${today}T10:00:00Z`), toFake: [...toFake] });
  setClockPrefs('UTC', '24h');
  onTestFinished(() => {
    vi.useRealTimers();
    setClockPrefs();
  });
});

const openFocusForTask: typeof beginFocus = (...given) => {
  beginFocus(...given);
  drawNow();
};
const onDay = (title: string, fields: Partial<Task> = {}) =>
  makeTask(title, { scheduledFor: today, ...fields });
const open = (...tasks: Task[]) => showLayers(makeStore({ tasks }));
const drawn = () => {
  drawNow();
  return document;
};
const said = () => drawn().querySelector('[role="dialog"]')?.textContent ?? '';
const timer = () => drawn().querySelector('.fm-timer')?.textContent;
const minutes = (count: number) => vi.advanceTimersByTime(count * 60_000);

test('a session runs and pauses, and its length can be changed within limits', () => {
  openFocusForTask(open(onDay('Write', { estimateMin: 10 })), 't-write');
  minutes(7);
  expect(timer()).toBe('3:00');
  press('− 5');
  expect(timer()).toBe('1:00');
  press('Pause');
  minutes(10);
  expect(timer()).toBe('1:00');
  press('Resume');
  minutes(4);
  expect([timer(), said().includes('Over your time')]).toEqual(['+3:00', true]);
  press('+ 5');
  expect([timer(), said().includes('Focusing on')]).toEqual(['5:00', true]);
});

test('the Undo of an ended session restores it with its clock still running, unless another has begun', () => {
  const shell = open(onDay('Write'), onDay('Read'));
  openFocusForTask(shell, 't-write');
  press('End');
  expect([said(), toastText()]).toEqual(['', 'Focus session ended']);
  minutes(2);
  press('Undo');
  openFocusMode(shell);
  expect([said().includes('Write'), timer()]).toEqual([true, '28:00']);
  press('End');
  openFocusForTask(shell, 't-read');
  press('Undo');
  expect(shell.store.data.settings.focusSession?.taskId).toBe('t-read');
});

test("a task that is marked done gets the session's time as its duration, and the next task is offered", () => {
  const shell = open(onDay('Write'), onDay('Read'));
  openFocusForTask(shell, 't-write');
  minutes(44);
  press('Mark done');
  expect(said()).toContain('Write · 44 min');
  expect(shell.store.data.tasks[0]).toMatchObject({ status: 'done', estimateMin: 44 });
  press('Start Focus: Read');
  press('Mark done');
  expect(said()).toContain('All caught up');
  press('Plan tomorrow');
  expect([said(), shell.at]).toEqual(['', 'planner?tomorrow']);
});

test('the time of a session belongs to the task that was done, and not to the next one or to what Undo brings back', () => {
  const repeat: RepeatRule = { unit: 'week', n: 1, days: [3], from: 'scheduled' };
  const shell = open(onDay('Review', { estimateMin: 60, repeat }), onDay('Write', { estimateMin: 45 }));
  const lengths = () => shell.store.data.tasks.map(({ status, estimateMin }) => [status, estimateMin]);
  for (const id of ['t-review', 't-write']) {
    openFocusForTask(shell, id);
    minutes(3);
    press('Mark done');
  }
  expect(lengths()).toEqual([
    ['done', 3],
    ['done', 3],
    ['open', 60],
  ]);
  shell.store.undo();
  shell.store.undo();
  expect(lengths()).toEqual([
    ['open', 60],
    ['open', 45],
  ]);
});

test('a session whose task was done when the page was closed does not go on when the task is opened again', () => {
  const task = onDay('Write', { status: 'done' });
  const focusSession = newFocusSession(task, Date.now(), 600);
  const shell = showLayers(makeStore({ tasks: [task], settings: { focusSession } }));
  minutes(180);
  followStoredSession(shell.store);
  minutes(1);
  shell.store.toggleTaskDone('t-write');
  openFocusMode(shell);
  expect(said()).toContain('What’s the one thing?');
});

test('a session that was ended elsewhere ends here too, and stays ended', () => {
  const shell = open(onDay('Write'), onDay('Read'));
  openFocusForTask(shell, 't-write');
  const markDone = [...document.querySelectorAll('button')].find((each) => each.textContent === 'Mark done');
  // Another tab marks the task done, and this one hasn't been redrawn yet when its button is pressed.
  shell.store.toggleTaskDone('t-write');
  markDone?.click();
  expect(shell.store.data.tasks[0]?.status).toBe('done');

  openFocusForTask(shell, 't-read');
  shell.store.toggleTaskDone('t-read');
  drawNow();
  expect(said()).toContain('All caught up');
  // The session doesn't start again when the task is reopened.
  minutes(1);
  shell.store.toggleTaskDone('t-read');
  openFocusMode(shell);
  expect(said()).toContain('What’s the one thing?');
});

test('the next step keeps its place for a hand that ticks one after another', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const steps = ['Open', 'Read', 'Sign', 'Send'].map((text, order) => ({
    id: text,
    text,
    done: false,
    order,
  }));
  const shell = open(onDay('Letter', { steps }));
  openFocusForTask(shell, 't-letter');
  const tickStep = (at: number) => document.querySelectorAll<HTMLElement>('.fm-step')[at]?.click();
  tickStep(0);
  await vi.advanceTimersByTimeAsync(1_500);
  tickStep(1);
  expect(shell.store.data.tasks[0]?.steps?.map(({ done }) => done)).toEqual([true, true, false, false]);
});

test('a session that overlaps something can be shortened or kept', () => {
  const meeting = { scheduledStart: '10:20', estimateMin: 15 };
  openFocusForTask(open(onDay('Write', { estimateMin: 30 }), onDay('Meet', meeting)), 't-write');
  const warning = 'Ends 10:30 · runs into Meet at 10:20';
  expect(said()).toContain(warning);
  minutes(5);
  press('Shorten to 20 min');
  expect([timer(), said().includes('runs into')]).toEqual(['15:00', false]);
  press('20 min ▾');
  press('45 minutes, overlaps something');
  press('Keep');
  expect(said()).not.toContain('runs into');
});

test('there is no warning about something that has already begun', () => {
  const meeting = { scheduledStart: '09:50', estimateMin: 60 };
  openFocusForTask(open(onDay('Write', { estimateMin: 30 }), onDay('Meet', meeting)), 't-write');
  expect(said()).not.toContain('runs into');
});

test('skipped tasks come back after all others were offered, by presses at the same place', () => {
  const shell = open(...['One', 'Two', 'Three', 'Four'].map((title, order) => onDay(title, { order })));
  openFocusMode(shell);
  const offered = () =>
    [...drawn().querySelectorAll('.fm-pick-title')].map(({ textContent }) => textContent).join(' ');
  const seen = [offered()];
  const { x, y } = button('Not these? Show 3 more').getBoundingClientRect();
  for (let turn = 0; turn < 2; turn += 1) {
    (document.elementFromPoint(x + 9, y + 9) as HTMLElement).click();
    seen.push(offered());
  }
  expect(seen).toEqual(['One Two Three', 'Four', 'One Two Three']);
});
