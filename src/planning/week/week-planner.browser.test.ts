import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { drawNow } from '#foundation/ui/redraw.ts';
import { setClock } from '#kit/clock.ts';
import { drag } from '#kit/drag.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeEvent, makeGoal, makeTask } from '#kit/plans.ts';
import { holdPointer } from '#kit/pointer.ts';
import { button, buttonsNamed, press, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import { renderMonthPlanner } from '#planning/month/month-planner.ts';
import { monthWindowStart, setWeekPlanState } from '#planning/planner-state.ts';
import type { ShellHooks } from '#shell/hooks.ts';
import { registerOpeners } from '#shell/openers.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { openNew } from '#tasks/capture/create-sheet.ts';
import { renderWeekPlanner } from './week-planner.ts';

registerOpeners({ openNew });

// A Wednesday.
const today = '2026-03-04';

beforeEach(() => {
  setClock(`${today}T08:00:00Z`);
  localStorage.clear();
  setWeekPlanState({ day: today });
  monthWindowStart.value = undefined;
});

function show(store: PlanStore, draw: (store: PlanStore, hooks: ShellHooks) => HTMLElement): void {
  const page = document.createElement('main');
  document.body.append(page);
  onTestFinished(() => document.body.replaceChildren());
  showInParts(page, () => draw(store, { go() {}, goRaw() {}, toast() {} }));
}

const taskOf = ({ data }: PlanStore, id = 't-call') => data.tasks.find((task) => task.id === id);
const textOf = (selector: string) => document.querySelector(selector)?.textContent;
const boxOf = (selector: string, number: string) =>
  [...document.querySelectorAll(selector)].find((box) =>
    box.querySelector('[class$="-number"]')?.textContent?.endsWith(number),
  ) as HTMLElement;

test('a suggestion that was just ticked is not put in the week', () => {
  const store = makeStore({ tasks: [makeTask('Call')] });
  show(store, renderWeekPlanner);
  press('Suggested 1');
  press('Mark Call done');
  press('Move to this week');
  expect([taskOf(store)?.scheduledFor, toastText()]).toEqual([null, 'Marked done']);
});

test('the planned tasks of the week are from the same lists as those of a day', () => {
  const choices = { boards: 'pick', boardIds: ['l-work'], todayShows: 'sources' };
  const store = makeStore({
    tasks: ['Work', 'Home'].map((at) =>
      makeTask(at, { listId: `l-${at.toLowerCase()}`, scheduledFor: today, starred: true }),
    ),
    settings: { planViews: { week: choices } } as never,
  });
  show(store, renderWeekPlanner);
  expect(textOf('.planned-list')).toContain('Work');
  expect(textOf('.planned-list')).not.toContain('Home');
});

test('a task is moved into the shown week, and onto one of its days', () => {
  const store = makeStore({
    tasks: [makeTask('Call'), makeTask('Lunch', { scheduledFor: today, scheduledStart: '12:00' })],
  });
  show(store, renderWeekPlanner);
  expect([textOf('.plan-range-text'), textOf('.planned-none'), textOf('.planned-more')]).toEqual([
    'Mar 2 – 8',
    'No Priority Pin tasks',
    '1 more in All',
  ]);
  press('Suggested 1');
  press('Move to this week');
  expect([taskOf(store)?.scheduledFor, toastText()]).toEqual([today, 'Put in the week of Mar 2']);
  press('Undo');
  expect(taskOf(store)?.scheduledFor).toBeNull();

  // In a week that is over, the task is moved to the first day.
  press('Previous week');
  press('Move to this week');
  expect(taskOf(store)?.scheduledFor).toBe('2026-02-23');
  press('Next week');

  // Dropped on a box, a task keeps its time. Dropped on the head of a column, it loses it.
  drag(button('Lunch', document.querySelector('.plan-days') as Element), boxOf('.plan-day', '6'));
  expect(taskOf(store, 't-lunch')).toMatchObject({ scheduledFor: '2026-03-06', scheduledStart: '12:00' });
  const pressAlt = (on: Element, key: string) =>
    on.dispatchEvent(new KeyboardEvent('keydown', { key, altKey: true, bubbles: true }));
  pressAlt(button('Lunch', document.querySelector('.plan-days') as Element), 'ArrowLeft');
  expect(taskOf(store, 't-lunch')?.scheduledFor).toBe('2026-03-05');
  press('Column');
  press('All');
  drag(document.querySelector('.planned-row') as Element, boxOf('.plan-day-cell', '7'));
  expect(taskOf(store, 't-lunch')).toMatchObject({ scheduledFor: '2026-03-07', scheduledStart: null });
  const inHead = () => button('Lunch', document.querySelector('.plan-day-cells') as Element);
  pressAlt(inHead(), 'ArrowLeft');
  expect(boxOf('.plan-day-cell', '6').contains(inHead())).toBe(true);

  // The same for a task that is taken from the hours.
  store.scheduleTask('t-lunch', today, '12:00');
  drawNow();
  const hours = document.querySelector('.tg-task') as Element;
  const [from, to] = [hours, boxOf('.plan-day-cell', '7')].map((each) => each.getBoundingClientRect());
  holdPointer(hours, 'mouse', [
    [20, 5],
    [(to?.left ?? 0) - (from?.left ?? 0) + 5, (to?.top ?? 0) - (from?.top ?? 0) + 5],
  ]).lift();
  expect(taskOf(store, 't-lunch')).toMatchObject({ scheduledFor: '2026-03-07', scheduledStart: null });
});

test('a task that is offered for a goal is moved into the week that is shown then', () => {
  const store = makeStore({ goals: [makeGoal('Sail')], tasks: [makeTask('Call', { goalId: 'g-sail' })] });
  show(store, renderWeekPlanner);
  press('Goals 1');
  press('Next week');
  press('Move to this week');
  expect(taskOf(store)?.scheduledFor).toBe('2026-03-09');
});

test('a day of the week shows what is pinned above all of its tasks and events', () => {
  const at = (title: string, scheduledStart: string, starred = false) =>
    makeTask(title, { scheduledFor: today, scheduledStart, starred });
  const store = makeStore({
    tasks: [at('Lunch', '12:00'), at('Dentist', '15:00', true), makeTask('Read', { scheduledFor: today })],
    events: [makeEvent('Stand-up', today, { start: '09:15', sourceId: localCalendarId })],
  });
  show(store, renderWeekPlanner);
  expect([...boxOf('.plan-day', '4').querySelectorAll('.day-chip')].map((chip) => chip.textContent)).toEqual([
    '3 PM Dentist',
    'Dentist',
    'Read',
    'Lunch',
    '9:15 AM Stand-up',
  ]);
});

test('a task planned for the week is suggested only in other planners', () => {
  const friday = { scheduledFor: '2026-03-06', impact: 'high' } as const;
  show(makeStore({ tasks: [makeTask('Talk', friday)] }), renderWeekPlanner);
  press('Suggested');
  expect(textOf('.suggestions-panel')).toBe('None');
  press('Next week');
  expect(buttonsNamed('Suggested 1')).toHaveLength(1);
});

test('a chip that is let go in the cell from which it was taken keeps its day and time', () => {
  const friday = { scheduledFor: '2026-03-06', scheduledStart: '15:00' };
  const store = makeStore({ tasks: [makeTask('Dentist', { ...friday, starred: true })] });
  const cellOf = (selector: string) => document.querySelector(`${selector}:has(.day-chip)`) as HTMLElement;
  const letGoIn = (selector: string) => {
    const cell = cellOf(selector);
    drag(cell.querySelector('.day-chip') as Element, cell);
  };
  show(store, renderMonthPlanner);
  letGoIn('.month-day');
  letGoIn('.month-week');
  expect(taskOf(store, 't-dentist')).toMatchObject(friday);

  document.body.replaceChildren();
  show(store, renderWeekPlanner);
  press('Column');
  letGoIn('.plan-day-cell');
  expect(taskOf(store, 't-dentist')).toMatchObject(friday);
  // Taken from the list beside it, the task loses its time on the head of its own day.
  drag(document.querySelector('.planned-row') as Element, cellOf('.plan-day-cell'));
  expect(taskOf(store, 't-dentist')).toMatchObject({ ...friday, scheduledStart: null });
});

test('finishing a week marks the shown week as planned', () => {
  const store = makeStore({});
  show(store, renderWeekPlanner);
  press('Next week');
  press('Finish');
  expect(store.data.settings.plannedWeeks).toEqual(['2026-03-09']);
  press('Stay here');
  press('Planned ✓');
  expect(store.data.settings.plannedWeeks).toEqual([]);
});

test('tasks can be dropped on the days and weeks of a month from today on, and the arrows move by five weeks', () => {
  const store = makeStore({
    tasks: [
      makeTask('Call', { scheduledFor: today, scheduledStart: '15:00', starred: true }),
      makeTask('Read'),
    ],
  });
  show(store, renderMonthPlanner);
  press('Suggested 1');
  press('Pick a day');
  write('Pick a date', '2026-03-20').blur();
  expect([taskOf(store, 't-read')?.scheduledFor, toastText()]).toEqual(['2026-03-20', 'Planned for Mar 20']);
  const call = () => document.querySelector('.month-day .day-chip') as Element;
  drag(call(), boxOf('.month-day', '2'));
  expect(taskOf(store)).toMatchObject({ scheduledFor: today, scheduledStart: '15:00' });
  drag(call(), boxOf('.month-day', '12'));
  expect([taskOf(store)?.scheduledFor, toastText()]).toEqual(['2026-03-12', 'Planned for Mar 12']);
  press('Undo');
  expect(taskOf(store)?.scheduledFor).toBe(today);
  drag(call(), document.querySelectorAll('.month-week')[1] as Element);
  expect([taskOf(store)?.scheduledFor, toastText()]).toEqual(['2026-03-09', 'Put in the week of Mar 9']);

  expect([textOf('.plan-range-text'), button('Previous five weeks').matches(':disabled')]).toEqual([
    'Next 5 weeks',
    true,
  ]);
  press('Next five weeks');
  expect(textOf('.plan-range-text')).toBe('Apr 6 – May 10');
  press('Previous five weeks');
  expect(textOf('.plan-range-text')).toBe('Next 5 weeks');
});

test('on a phone, the choices of what a month shows stay where they are scrolled to when one is pressed', async () => {
  document.documentElement.classList.add('is-phone');
  onTestFinished(() => document.documentElement.classList.remove('is-phone'));
  show(makeStore({}), renderMonthPlanner);
  const page = document.querySelector('main') as HTMLElement;
  page.style.width = '390px';
  const habits = () => button('All habits');
  const isScrolled = new Promise((done) => addEventListener('scroll', done, { capture: true, once: true }));
  habits().scrollIntoView({ inline: 'end' });
  await isScrolled;
  const { left } = habits().getBoundingClientRect();
  press('All habits');
  await expect
    .poll(() => [habits().ariaPressed, habits().getBoundingClientRect().left])
    .toEqual(['true', left]);
});
