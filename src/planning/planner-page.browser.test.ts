import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page as screen } from 'vitest/browser';
import { setClock } from '#kit/clock.ts';
import { drag } from '#kit/drag.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeHabit, makeTask } from '#kit/plans.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { button, buttonsNamed, choose, field, press, pressKey, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { isPlanReminderOn } from '#plan/reminders/plan-reminders.ts';
import { registerPages } from '#shell/page-builders.ts';
import { setPlannerTab } from '#shell/planner-tab.ts';
import type { PlanStore } from '#store/plan-store.ts';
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

test("looking at a month doesn't mark it as planned, but planning a task there does", async () => {
  await screen.viewport(1400, 900);
  setClock('2026-03-28T10:00:00Z');
  const store = makeStore({
    settings: { reminders: { plan: { month: { on: true } } } } as object,
    tasks: [makeTask('Run', { scheduledFor: '2026-03-28', starred: true })],
  });
  const isReminded = () => isPlanReminderOn(store.data, 'month', '2026-03-31');
  openRoomPage(store, 'planner');
  press('Month');
  press('Next five weeks');
  press('Previous five weeks');
  await Promise.resolve();
  expect([store.data.settings.plannedMonths, isReminded()]).toEqual([undefined, true]);

  const day = () => taskOf(store, 't-run')?.scheduledFor;
  const boxOf = (date: string) => document.querySelector(`.month-day[data-date="${date}"]`) as Element;
  drag(boxOf('2026-03-28').querySelector('.day-chip') as Element, boxOf('2026-04-09'));
  expect([day(), isReminded()]).toEqual(['2026-04-09', false]);
  expect(store.data.settings.plannedMonths).toEqual(['2026-03', '2026-04']);
  press('Undo');
  expect([day(), isReminded()]).toEqual(['2026-03-28', true]);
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
  // The task is still due, but it can't be moved to today any more.
  expect([textsOf('.coming-main').length, buttonsNamed('Do today').length]).toEqual([2, 1]);
  press('Undo');
  expect(taskOf(store, 't-taxes')).toMatchObject({ scheduledFor: null });
  press('Hide Coming up');
  expect(textsOf('.coming-main')).toEqual([]);
  expect(localStorage.getItem('orvane.planner.coming.v1')).toBe('hide');
  for (const title of ['talk', 'taxes']) store.deleteTask(`t-${title}`);
  press('Tomorrow');
  expect(textsOf('.coming-up')).toEqual([]);
});

test('on a phone, Back leads one step back, and from where planning began out of the planner', async () => {
  await screen.viewport(390, 844);
  location.hash = '#before';
  location.hash = '#planner';
  openRoomPage(makeStore(), 'planner');
  for (const _ of ['Tasks', 'Schedule']) press('Next ›');
  press('‹ Back');
  await expect.poll(() => history.state?.__orvaneSpent).toBeUndefined();
  expect(step()).toBe('2Tasks');
  history.back();
  await expect.poll(step).toBe('1Calendar');
  history.back();
  await expect.poll(() => location.hash).toBe('#before');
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
  // A time on another day than the planned one is shown with its day.
  expect(textsOf('.step-task-facts')).toEqual(['Inbox · Wed Mar 4, 5 PM', 'Inbox']);
  press('+ Tomorrow');
  press('Not now');
  press('Undo');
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
    habitEntries: [{ habitId: 'hb-run', date: today, state: 'done', markedAt: today }],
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

test('a phone plans a week day by day, and marks it as planned after the last day', async () => {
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
  press('Fri 6');
  expect(step()).toBe('2Tasks');
  // Tasks that have a day in this week are neither in the clean-up nor offered for another day.
  expect(textsOf('[role="tab"]')).toEqual(['Overdue 1', 'Clean up 1']);

  const finish = () => {
    press('3Schedule');
    press('Finish ›');
    return textsOf('[aria-label="Which day"] [aria-pressed="true"]')[0];
  };
  const { settings } = store.data;
  expect([finish(), step()]).toEqual(['Sat 7', '1Calendar']);
  // After the last day, the skipped ones follow.
  expect([finish(), settings.plannedWeeks ?? []]).toEqual(['Tomorrow', []]);
  // The last day of a week doesn't lead on to the next week.
  expect([finish(), store.data.settings.plannedWeeks]).toEqual([undefined, ['2026-03-02']]);
  expect(store.data.settings.plannedDays).toEqual(row.map((_, at) => `2026-03-0${4 + at}`));
  expect(buttonsNamed('Go to Today')).toHaveLength(1);
  expect(field<HTMLSelectElement>('Plan for').value).toBe('week');
});
