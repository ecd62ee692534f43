import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import '#foundation/theme.css';
import { setClock } from '#kit/clock.ts';
import { drag } from '#kit/drag.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeEvent, makeHabit, makeTask } from '#kit/plans.ts';
import { button, buttonsNamed, press, pressKey, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderDayPlan } from './day-plan.ts';

// A Wednesday.
const [yesterday, today, tomorrow] = ['2026-03-03', '2026-03-04', '2026-03-05'];

beforeEach(() => {
  setClock(`${today}T08:00:00Z`);
  localStorage.clear();
});

function show(store: PlanStore, day = today): void {
  const page = document.createElement('main');
  document.body.append(page);
  onTestFinished(() => document.body.replaceChildren());
  showInParts(page, () => renderDayPlan(store, day, { go() {}, goRaw() {}, toast() {} }));
}

const taskOf = ({ data }: PlanStore, id: string) => data.tasks.find((task) => task.id === id);
const habitOf = ({ data }: PlanStore) => data.habits[0];
const textsOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);
const sections = () => textsOf('.planned-section h3');
const planned = () => textsOf('.planned-task-title');
// A dragged row also has a copy elsewhere on the screen.
const rowOf = (title: string) =>
  button(title, document.querySelector('.planned-day') as Element).closest(
    '.planned-task-row',
  ) as HTMLElement;
const chip = (name: string) =>
  [...document.querySelectorAll('.move-chip')].find(({ textContent }) => textContent === name) as Element;

test('the tasks of a day are grouped by whether they have a time, pinned ones first, and the count ignores the filter', async () => {
  const on = (title: string, fields = {}) => makeTask(title, { scheduledFor: today, ...fields });
  show(
    makeStore({
      tasks: [
        on('Tidy', { order: 1 }),
        on('Call', { order: 2, starred: true }),
        on('Lunch', { scheduledStart: '12:00', estimateMin: 10 }),
        on('Run', { scheduledStart: '07:00', estimateMin: 0 }),
        on('Was done', { status: 'done' }),
      ],
    }),
  );
  expect(sections()).toEqual(['Still to schedule · 2', 'On the calendar · 2', 'Habits', 'Done today']);
  expect(planned()).toEqual(['Call', 'Tidy', 'Run', 'Lunch']);
  expect(textsOf('.planned-task-time')).toEqual(['No time', 'No time', '7 AM–7:30 AM', '12 PM–12:15 PM']);

  press('Priority Pinned');
  expect(planned()).toEqual(['Call']);
  expect(textsOf('.planned-progress')).toEqual(['2 of 4 on the calendar']);
  press('Move Call');
  button('Next week').focus();
  pressKey('Escape');
  expect(buttonsNamed('Next week')).toEqual([]);
  await expect.poll(() => document.activeElement?.ariaLabel).toBe('Move Call');
});

test('a task can be moved off the day by its button or by dragging, and onto the day by dragging', () => {
  const store = makeStore({
    tasks: [
      makeTask('Call', { scheduledFor: tomorrow, scheduledStart: '09:00' }),
      makeTask('Left', { scheduledFor: yesterday, scheduledStart: '10:00' }),
    ],
  });
  show(store, tomorrow);
  press('Move Call');
  press('Fri');
  expect([taskOf(store, 't-call')?.scheduledFor, toastText()]).toEqual(['2026-03-06', 'Moved to Fri Mar 6']);
  press('Undo');

  expect(['Fri', 'Next week', 'Someday'].map((name) => (chip(name) as HTMLElement).title)).toEqual([
    'Fri Mar 6',
    'Mon Mar 9',
    '',
  ]);
  drag(rowOf('Call'), chip('Fri'));
  expect(taskOf(store, 't-call')).toMatchObject({ scheduledFor: '2026-03-06', scheduledStart: '09:00' });
  press('Undo');
  drag(rowOf('Call'), chip('Someday'));
  expect(taskOf(store, 't-call')).toMatchObject({ scheduledFor: null, reviewOff: true });
  expect(textsOf('.planned-tasks')).toEqual(['None']);

  const offered = button('Left').closest('.suggestion') as HTMLElement;
  drag(offered, document.querySelector('.planned-tasks') as Element);
  expect(taskOf(store, 't-left')).toMatchObject({ scheduledFor: tomorrow, scheduledStart: '10:00' });
});

test('the tasks of events keep the time of these, whatever is scheduled or taken off', () => {
  const event = (title: string, fields = {}) =>
    makeEvent(title, today, { sourceId: localCalendarId, ...fields });
  const events = [
    event('Visit', { start: '15:00', end: '17:00' }),
    event('Fair', { allDay: true, start: null, end: null }),
  ];
  const store = makeStore({ events, tasks: [makeTask('Call', { scheduledFor: today })] });
  for (const { id } of events) store.taskFromEvent(id);
  show(store);
  const starts = () =>
    store.data.tasks.map(({ title, scheduledStart }) => `${title} ${scheduledStart}`).sort();
  press('More');
  expect(button('Remove from calendar')).toHaveProperty('disabled', true);
  press('Auto-schedule');
  expect(starts()).toEqual(['Call 08:00', 'Fair null', 'Visit 15:00']);
  expect(button('Auto-schedule')).toHaveProperty('disabled', true);
  press('Remove from calendar');
  expect(starts()).toEqual(['Call null', 'Fair null', 'Visit 15:00']);
  press('More');
});

test('the times of a task that was just ticked stay as they are', () => {
  const on = (title: string, fields = {}) =>
    makeTask(title, { scheduledFor: today, estimateMin: 60, ...fields });
  const store = makeStore({
    tasks: [
      on('Call'),
      on('Write'),
      on('Run', { scheduledStart: '11:00' }),
      on('Mow', { scheduledStart: '12:00' }),
    ],
  });
  show(store);
  const starts = () => store.data.tasks.map(({ scheduledStart }) => scheduledStart);
  press('Mark Call done');
  press('Auto-schedule');
  expect(starts()).toEqual([null, '08:00', '11:00', '12:00']);
  press('More');
  press('Mark Run done');
  press('Remove from calendar');
  expect([starts(), toastText()]).toEqual([[null, null, '11:00', null], 'Took 2 tasks off the calendar']);
  press('More');
});

test('the buttons for the times of a day leave later occurrences at their usual time', () => {
  const repeating = (title: string, scheduledStart: string | null) =>
    makeTask(title, {
      scheduledFor: today,
      scheduledStart,
      repeat: { unit: 'day', n: 1, from: 'scheduled' },
    });
  const store = makeStore({ tasks: [repeating('Medicine', '19:30'), repeating('Water', null)] });
  show(store);
  press('More');
  press('Remove from calendar');
  press('Auto-schedule');
  const timeOf = ({ title, scheduledStart }: Task) => [title, scheduledStart];
  expect(store.data.tasks.map(timeOf)).not.toContainEqual(['Medicine', '19:30']);
  expect(store.data.tasks.every(({ scheduledStart }) => scheduledStart)).toBe(true);
  press('Mark Medicine done');
  press('Mark Water done');
  expect(store.data.tasks.filter(({ status }) => status === 'open').map(timeOf)).toEqual([
    ['Medicine', '19:30'],
    ['Water', null],
  ]);
  press('More');
});

test('all times of a day are removed in one step, and done tasks can be reopened', () => {
  const timed = (title: string, scheduledStart: string) =>
    makeTask(title, { scheduledFor: today, scheduledStart });
  const store = makeStore({
    tasks: [
      timed('Call', '09:00'),
      timed('Write', '10:00'),
      makeTask('Done', { scheduledFor: today, status: 'done' }),
    ],
  });
  show(store);
  expect(button('Auto-schedule').title).toBe('Every task already has a time');
  press('More');
  press('Remove from calendar');
  expect(toastText()).toBe('Took 2 tasks off the calendar');
  expect(sections()).toContain('Still to schedule · 2');
  press('Undo');
  expect(sections()).toContain('On the calendar · 2');
  press('More');

  press('Reopen Done');
  expect(taskOf(store, 't-done')?.status).toBe('open');
  press('Undo');
  expect(buttonsNamed('Reopen Done')).toHaveLength(1);
});

test('ticking a planned task by keyboard leads to the next one', async () => {
  show(makeStore({ tasks: ['Call', 'Write'].map((title) => makeTask(title, { scheduledFor: today })) }));
  button('Mark Call done').focus();
  press('Mark Call done');
  await expect.poll(planned).toEqual(['Write']);
  await expect.poll(() => document.activeElement?.ariaLabel).toBe('Mark Write done');
});

test('a habit gets another time for one day, loses it again, and can be skipped together with its progress', async () => {
  const store = makeStore({
    habits: [makeHabit('Stretch', { at: '07:30', recurrence: { kind: 'fixed', days: [3], timesPerDay: 3 } })],
  });
  store.setHabitCount('hb-stretch', 2, today);
  show(store);
  expect(textsOf('.day-habit-status')).toEqual(['Usually 7:30 AM']);
  press('7:30 AM');
  write('Time of Stretch', '08:15').blur();
  expect(habitOf(store)?.planTimes).toEqual({ [today]: '08:15' });
  await expect.poll(() => buttonsNamed('8:15 AM')).toHaveLength(1);
  press('8:15 AM');
  press('Clear');
  expect(habitOf(store)?.planTimes).toEqual({ [today]: '' });
  await userEvent.click(button('Add a time'));
  await expect.poll(() => document.activeElement?.ariaLabel).toBe('Time of Stretch');
  await userEvent.keyboard('0500p{Enter}');
  expect(habitOf(store)?.planTimes).toEqual({ [today]: '17:00' });

  press('Skip');
  expect(toastText()).toBe('Skipped Stretch today');
  expect(textsOf('.day-habits-skipped')).toEqual(['Skipped today: Stretch']);
  press('Undo');
  expect(store.data.habitEntries).toMatchObject([{ habitId: 'hb-stretch', count: 2 }]);
  press('Skip');
  press('Stretch', document.querySelector('.day-habits-skipped') as Element);
  expect(store.data.habitEntries).toEqual([]);
});

test('Cancel drops the time that was typed for a habit, and any other press stores it and does its own thing', async () => {
  const store = makeStore({ habits: [makeHabit('Stretch'), makeHabit('Swim')] });
  show(store);
  const typeThenPress = async (next: () => Element | undefined) => {
    await userEvent.click(buttonsNamed('Add a time')[0] as Element);
    await expect.poll(() => document.activeElement?.ariaLabel).toBe('Time of Stretch');
    await userEvent.keyboard('0500p');
    await userEvent.click(next() as Element, { delay: 60 });
  };
  await typeThenPress(() => button('Cancel'));
  expect([habitOf(store)?.planTimes, buttonsNamed('Add a time').length]).toEqual([undefined, 2]);
  await typeThenPress(() => buttonsNamed('Skip')[1]);
  expect(habitOf(store)?.planTimes).toEqual({ [today]: '17:00' });
  expect(store.data.habitEntries).toMatchObject([{ habitId: 'hb-swim', state: 'skipped' }]);
});

test('the mark that another device gives a habit while one plans its day is not replaced', () => {
  const store = makeStore({ habits: [makeHabit('Stretch'), makeHabit('Swim'), makeHabit('Write')] });
  store.setHabitState('hb-swim', 'skipped', today);
  show(store);
  const [skip, bringBack] = [buttonsNamed('Skip')[0], buttonsNamed('Swim')[0]];
  button('Add a time').click();
  // The page isn't redrawn while somebody writes there.
  for (const { id } of store.data.habits) store.setHabitState(id, 'done', today);
  skip?.click();
  bringBack?.click();
  expect(store.data.habitEntries.map(({ state }) => state)).toEqual(['done', 'done', 'done']);
});

test('a neglected habit is added to the day and removed again', () => {
  const store = makeStore({
    habits: [makeHabit('Swim', { recurrence: { kind: 'after', everyDays: 30 } })],
    habitEntries: [{ habitId: 'hb-swim', date: '2026-02-12', state: 'done', markedAt: '2026-02-12' }],
  });
  show(store);
  expect(textsOf('.suggested-habit-why')).toEqual(['Not done in 20 daysHabit']);
  press('Add to Today');
  expect(textsOf('.suggested-habit')).toEqual([]);
  press('Remove');
  expect(habitOf(store)).toMatchObject({ planExtra: [], planTimes: {} });
  expect(textsOf('.suggested-habit')).toHaveLength(1);
});
