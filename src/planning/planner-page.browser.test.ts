import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page as screen, userEvent } from 'vitest/browser';
import { setClock } from '#kit/clock.ts';
import { dragOver } from '#kit/drag.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeHabit, makeTask } from '#kit/plans.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { button, buttonsNamed, choose, field, press, pressKey, toastText } from '#kit/screen.ts';
import { startShell } from '#kit/started-shell.ts';
import { makeStore } from '#kit/stores.ts';
import { isPlanReminderOn } from '#plan/reminders/plan-reminders.ts';
import { registerPages } from '#shell/page-builders.ts';
import { setPlannerTab } from '#shell/planner-tab.ts';
import type { PlanStore } from '#store/plan-store.ts';
import './coach/coach-host.ts';
import { renderPlannerPage } from './planner-page.ts';
import { planningStepsFor, resetPlanningSteps, setWeekPlanState } from './planner-state.ts';

registerPages({ planner: renderPlannerPage });

// A Wednesday.
const [today, tomorrow] = ['2026-03-04', '2026-03-05'];

beforeEach(() => {
  setClock(`${today}T14:40:00Z`);
  localStorage.clear();
  setPlannerTab('today');
  setWeekPlanState({ day: today });
  planningStepsFor.value = undefined;
  resetPlanningSteps(false);
});

const taskOf = ({ data }: PlanStore, id: string) => data.tasks.find((task) => task.id === id);
const textsOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);
const step = () => textsOf('[aria-current="step"]')[0];

test('on a wide screen, a day is marked as planned and unmarked again, and today also stores how much was overdue', async () => {
  await screen.viewport(1400, 900);
  const store = makeStore({
    settings: { plannedDays: ['2026-02-17', '2026-02-18'] },
    tasks: [makeTask('Late', { scheduledFor: '2026-03-01' })],
  });
  const go = vi.fn();
  const main = document.createElement('main');
  document.body.append(main);
  onTestFinished(() => document.body.replaceChildren());
  showInParts(main, () => renderPlannerPage({ store, go, goRaw() {}, toast() {} }));
  press('Tomorrow');
  expect(textsOf('.planning-ribbon-what')).toEqual(['You’re planning Thursday Mar 5th']);
  press('Finish');
  const { settings } = store.data;
  expect([settings.plannedDays, settings.dailyPlanDay]).toEqual([['2026-02-18', tomorrow], undefined]);
  press('Stay here');

  press('Today');
  press('Finish');
  expect(settings).toMatchObject({
    plannedDays: ['2026-02-18', today, tomorrow],
    dailyPlanDay: today,
    planOverdueSeen: 1,
  });
  press('Stay here');
  press('Planned ✓');
  expect([settings.plannedDays, settings.dailyPlanDay]).toEqual([['2026-02-18', tomorrow], undefined]);
  press('Go to Today');
  expect(go).toHaveBeenCalledWith('today');
});

test('the key on the button for a new task adds it to the day that is being planned, as the button does', async () => {
  await screen.viewport(1400, 900);
  const { store } = startShell('planner');
  onTestFinished(() => document.body.replaceChildren());
  press('Tomorrow');
  await userEvent.keyboard('t');
  await expect.poll(() => document.activeElement?.localName).toMatch(/input|textarea/);
  await userEvent.keyboard('Post letter{Enter}');
  await expect.poll(() => store.data.tasks).toMatchObject([{ title: 'Post letter', scheduledFor: tomorrow }]);
});

test('while a task is dragged, no button in the corner covers the days to which it could move', async () => {
  await screen.viewport(1280, 800);
  startShell('planner', makeStore({ tasks: [makeTask('Call', { scheduledFor: today })] }));
  onTestFinished(() => document.body.replaceChildren());
  const covering = () =>
    [...document.querySelectorAll('.capture-fab, .coach-button')].filter((each) => each.checkVisibility());
  const first = (selector: string) => document.querySelector(selector) as Element;
  expect(covering()).toHaveLength(2);
  const letGo = dragOver(first('.planned-task'), first('.move-chip'));
  expect(covering()).toEqual([]);
  letGo();
  expect(covering()).toHaveLength(2);
});

test('whoever has opened the month is not reminded to plan it any more', async () => {
  await screen.viewport(1400, 900);
  setClock('2026-03-31T10:00:00Z');
  const store = makeStore({
    settings: {
      plannedMonths: ['2025-02', '2026-02'],
      reminders: { plan: { month: { on: true } } },
    } as object,
  });
  const isReminded = () => isPlanReminderOn(store.data, 'month', '2026-03-31');
  openRoomPage(store, 'planner');
  expect(isReminded()).toBe(true);
  press('Month');
  await Promise.resolve();
  // On the last days of a month, the next one is to be planned, too.
  const { plannedMonths } = store.data.settings;
  expect([plannedMonths, isReminded()]).toEqual([['2026-02', '2026-03', '2026-04'], false]);
});

test('in the month, the keys move a task from day to day, although it is also in the cell of its week', async () => {
  await screen.viewport(1400, 900);
  const store = makeStore({ tasks: [makeTask('Run', { scheduledFor: today, starred: true })] });
  openRoomPage(store, 'planner');
  press('Month');
  document.querySelector<HTMLElement>(`[data-date="${today}"] .day-chip`)?.focus();
  for (const [key, day] of [
    ['ArrowDown', '2026-03-11'],
    ['ArrowRight', '2026-03-12'],
  ] as const) {
    pressKey(key, { altKey: true });
    expect(taskOf(store, 't-run')?.scheduledFor).toBe(day);
    await expect
      .poll(() => document.activeElement?.closest('[data-date]'))
      .toHaveProperty('dataset.date', day);
  }
});

test('a coming task can be moved to today, and Undo takes back only that', async () => {
  await screen.viewport(1400, 900);
  const pinned = (title: string, fields: object) => makeTask(title, { starred: true, ...fields });
  const store = makeStore({
    tasks: [
      pinned('Talk', { scheduledFor: '2026-03-07', scheduledStart: '09:00' }),
      pinned('Taxes', { deadline: '2026-03-09' }),
    ],
  });
  openRoomPage(store, 'planner');
  expect(textsOf('.coming-main')).toEqual(['Sat Mar 7Talk', 'Mon Mar 9 · dueTaxes']);
  press('Do today');
  expect(taskOf(store, 't-taxes')).toMatchObject({ scheduledFor: today });
  expect(toastText()).toBe('Moved to today');
  press('Undo');
  expect(taskOf(store, 't-taxes')).toMatchObject({ scheduledFor: null });
  press('Hide Coming up');
  expect(textsOf('.coming-main')).toEqual([]);
  expect(localStorage.getItem('orvane.planner.coming.v1')).toBe('hide');
  for (const title of ['talk', 'taxes']) store.deleteTask(`t-${title}`);
  press('Tomorrow');
  // Without items, the heading and its button stay.
  expect(textsOf('.coming-up')).toEqual(['Coming upShow']);
});

test('on a phone, a long title leaves the buttons of what is coming up on the screen', async () => {
  await screen.viewport(390, 844);
  document.documentElement.classList.add('is-phone');
  onTestFinished(() => document.documentElement.classList.remove('is-phone'));
  const title = 'Call the insurance company about the letter that came last Tuesday';
  const task = makeTask(title, { scheduledFor: '2026-03-07', starred: true });
  openRoomPage(makeStore({ tasks: [task] }), 'planner');
  press('Show Coming up');
  for (const name of ['Do today', 'Hide Coming up']) {
    expect(button(name).getBoundingClientRect().right).toBeLessThanOrEqual(390);
  }
});

test('a task that is planned for a day being planned is not coming up, although it has a deadline', async () => {
  await screen.viewport(1400, 900);
  const due = (title: string, scheduledFor: string) =>
    makeTask(title, { scheduledFor, deadline: '2026-03-10', starred: true });
  const days = ['2026-03-03', today, tomorrow, '2026-03-06'];
  openRoomPage(makeStore({ tasks: days.map((day) => due(day, day)) }), 'planner');
  const listed = (tab: string) => {
    press(tab);
    return textsOf('.coming-title');
  };
  expect(listed('Today')).toEqual([tomorrow, '2026-03-06', '2026-03-03']);
  expect(listed('Tomorrow')).toEqual(['2026-03-06', '2026-03-03', today]);
  // Of a week that has begun, only the rest is being planned.
  expect(listed('Week')).toEqual(['2026-03-03']);
});

test('a phone goes through the open tasks, and gives each one its time', async () => {
  await screen.viewport(390, 844);
  const store = makeStore({
    tasks: [
      makeTask('Call', { scheduledFor: today, scheduledStart: '17:00' }),
      makeTask('Write', { scheduledFor: today }),
    ],
    habits: [makeHabit('Stretch')],
  });
  const page = openRoomPage(store, 'planner');
  choose('Plan for', 'Tomorrow · Thu Mar 5');
  expect(step()).toBe('1Calendar');
  press('Next ›');
  expect(textsOf('[role="tab"]')[0]).toBe('Left over 2');
  expect(textsOf('.step-task-facts')).toEqual(['Inbox · 5 PM', 'Inbox']);
  press('+ Tomorrow');
  press('Not now');
  expect(taskOf(store, 't-write')).toMatchObject({ scheduledFor: tomorrow });
  // Neither the task that was put aside nor the planned one is offered again.
  expect(textsOf('.steps-sources .step-task-title')).toEqual([]);

  press('Next ›');
  expect(textsOf('.schedule-tray h3')).toEqual(['Not scheduled yet · 2']);
  press('↻ Stretch');
  press('At 7:30 AM');
  expect([store.data.habits[0]?.planTimes, toastText()]).toEqual([{ [tomorrow]: '07:30' }, 'At 7:30 AM']);
  press('Undo');
  expect([store.data.habits[0]?.planTimes, taskOf(store, 't-write')?.scheduledFor]).toEqual([
    undefined,
    tomorrow,
  ]);

  press('Finish ›');
  expect(store.data.settings.plannedDays).toEqual([tomorrow]);
  // A finished plan isn't locked, in whatever way it was left.
  choose('Plan for', 'Month · March');
  await Promise.resolve();
  choose('Plan for', 'Tomorrow · Thu Mar 5');
  expect(step()).toBe('2Tasks');
  press('3Schedule');
  press('Finish ›');
  press('Go to Today');
  page.go('planner');
  expect(step()).toBe('2Tasks');
});

test('only the rest of today can be planned', async () => {
  await screen.viewport(390, 844);
  const store = makeStore({
    tasks: [
      makeTask('Call', { scheduledFor: today }),
      makeTask('Missed', { scheduledFor: today, scheduledStart: '09:00' }),
    ],
    habits: [makeHabit('Stretch', { at: '07:00' }), makeHabit('Run', { at: '08:00' })],
    habitEntries: [{ habitId: 'hb-run', date: today, state: 'skipped', markedAt: today }],
  });
  openRoomPage(store, 'planner');
  press('3Schedule');
  press('Call');
  expect(button('At 2:30 PM')).toBe(document.querySelector('.slot-time'));
  // A task whose time has passed gets a new one.
  press('Call');
  press('9 AMMissed');
  press('At 4 PM');
  expect(taskOf(store, 't-missed')?.scheduledStart).toBe('16:00');
  press('7 AM↻ Stretch');
  press('At 5 PM');
  expect(textsOf('.placeable')).toEqual(['Call', '4 PMMissed', '5 PM↻ Stretch']);
  expect(document.activeElement?.textContent).toBe('5 PM↻ Stretch');
});

test('a phone plans the days of a week one by one, and marks the week as planned', async () => {
  await screen.viewport(390, 844);
  const store = makeStore({
    settings: { plannedDays: [today, '2026-03-08'] },
    tasks: [
      makeTask('Call', { scheduledFor: tomorrow }),
      makeTask('Write', { scheduledFor: '2026-03-07', impact: 'high' }),
      makeTask('Left', { scheduledFor: '2026-03-03' }),
    ],
  });
  openRoomPage(store, 'planner');
  choose('Plan for', 'Week · Mar 2 – Mar 8');
  const days = () => textsOf('[aria-label="Which day"] button');
  const row = ['Today', 'Tomorrow', 'Fri 6', 'Sat 7', 'Sun 8'];
  // Today is already planned.
  expect([days(), button('Tomorrow').ariaPressed]).toEqual([row, 'true']);
  press('Next ›');
  // Another day begins at its first step, and a planned one at its tasks.
  press('Today');
  expect(step()).toBe('2Tasks');
  press('Fri 6');
  expect(step()).toBe('1Calendar');
  press('Next ›');
  // Tasks that have a day in this week are neither in the clean-up nor offered for another day.
  expect(textsOf('[role="tab"]')).toEqual(['Overdue 1', 'Clean up 1']);

  press('3Schedule');
  press('Finish ›');
  const { plannedWeeks, plannedDays } = store.data.settings;
  expect([plannedWeeks, plannedDays]).toEqual([['2026-03-02'], [today, '2026-03-08']]);
  expect(buttonsNamed('Go to Today')).toHaveLength(1);
  expect(field<HTMLSelectElement>('Plan for').value).toBe('week');
});

test('on a phone, the days of a week stay where they are scrolled to when one is chosen', async () => {
  await screen.viewport(200, 844);
  setPlannerTab('week');
  openRoomPage(makeStore({}), 'planner');
  const row = () => document.querySelector('.steps-days') as HTMLElement;
  await new Promise((resolve) => setTimeout(resolve));
  const isScrolled = new Promise((resolve) => row().addEventListener('scroll', resolve));
  row().scrollLeft = 20;
  await isScrolled;
  press('Sun 8');
  await expect.poll(() => [button('Sun 8').ariaPressed, row().scrollLeft]).toEqual(['true', 20]);
});
