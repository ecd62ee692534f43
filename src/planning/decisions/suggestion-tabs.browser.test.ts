import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { drawNow } from '#foundation/ui/redraw.ts';
import { setClock } from '#kit/clock.ts';
import { showInParts } from '#kit/drawn-screen.ts';
import { makeGoal, makeList, makeTask } from '#kit/plans.ts';
import { button, buttonsNamed, press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { chosenSuggestionTab } from './decision-state.ts';
import { renderSuggestionTabs, type SuggestionOptions } from './suggestion-tabs.ts';

// A Thursday.
const [today, tomorrow] = ['2026-04-16', '2026-04-17'];
beforeEach(() => setClock(`${today}T12:00:00Z`));

function show(store: PlanStore, options: SuggestionOptions): void {
  const page = document.createElement('main');
  document.body.append(page);
  const nothing = () => document.createElement('i');
  showInParts(page, () => renderSuggestionTabs(store, { go() {} }, options) ?? nothing());
  onTestFinished(() => {
    document.body.replaceChildren();
    chosenSuggestionTab.value = undefined;
  });
}

const textsOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent);
const tabs = () => textsOf('[role="tab"]');
const openTab = () => textsOf('[role="tab"][aria-selected="true"]')[0];
const offered = () => textsOf('.suggestion-title');
const openTabOf = (name: string) => {
  const tab = buttonsNamed(tabs().find((text) => text?.startsWith(name)) ?? name)[0];
  tab?.click();
};

const left = (title: string, scheduledFor: string, fields: Partial<Task> = {}) =>
  makeTask(title, { scheduledFor, ...fields });

test("today's open tasks are offered for tomorrow first, and move there and back in one step", async () => {
  const store = makeStore({
    tasks: [
      left('Call', today),
      left('Write', today),
      left('Mow', '2026-04-14'),
      left('Done', today, { status: 'done' }),
    ],
  });
  show(store, { day: tomorrow, view: 'tomorrow' });
  expect(tabs()).toEqual(['Left over 2', 'Overdue 1', 'Goals', 'Suggested', 'Clean up 1']);
  expect([openTab(), offered()]).toEqual(['Left over 2', ['Call', 'Write']]);

  press('Move all to Fri');
  expect(toastText()).toBe('Moved 2 tasks to Friday');
  // The next press at the same place must not reach a task of another tab.
  expect([openTab(), textsOf('.suggestions-none')]).toEqual(['Left over', ['Nothing left over']]);
  press('Undo');
  expect(offered()).toEqual(['Call', 'Write']);

  button('Move to Tomorrow').focus();
  press('Move to Tomorrow');
  expect(offered()).toEqual(['Call']);
  // The focus is on the next suggestion, so that the next press can follow at once.
  await expect.poll(() => document.activeElement).toBe(button('Move to Tomorrow'));
});

test('a suggestion that was just ticked is not moved, and nothing says so', () => {
  const store = makeStore({ tasks: ['Call', 'Write', 'Mow'].map((title) => left(title, today)) });
  show(store, { day: tomorrow, view: 'tomorrow' });
  press('Mark Call done');
  const moveAll = button('Move all to Fri');
  buttonsNamed('Move to Tomorrow')[0]?.click();
  expect(toastText()).toBe('Marked done');
  expect(buttonsNamed('Move to Tomorrow')).toHaveLength(2);
  moveAll.click();
  expect(toastText()).toBe('Moved 2 tasks to Friday');
  expect(store.data.tasks.map(({ scheduledFor }) => scheduledFor)).toEqual([today, tomorrow, tomorrow]);
});

test('more rows are shown on request, with one count for overdue tasks and the clean-up', () => {
  const tasks = Array.from({ length: 12 }, (_, at) => left(`Task ${at}`, '2026-04-10'));
  show(makeStore({ tasks }), { day: today, view: 'today' });
  expect(offered()).toHaveLength(5);
  press('See 7 more');
  expect(offered()).toHaveLength(10);
  openTabOf('Clean up');
  expect(offered()).toHaveLength(10);
  expect(buttonsNamed('See 2 more')).toHaveLength(1);
});

test('hidden tabs are not offered, and without any tab there is no panel', () => {
  const planner = { tabsOff: ['overdue', 'goals'] };
  const planViews = { today: { suggested: false, noDate: false } };
  show(makeStore({ settings: { planner: planner, planViews } }), { day: today, view: 'today' });
  expect(tabs()).toEqual(['Clean up']);
  document.body.replaceChildren();
  const hidden = { tabsOff: ['overdue', 'goals', 'suggested', 'cleanup'] };
  show(makeStore({ settings: { planner: hidden } }), { day: today, view: 'today' });
  expect(document.querySelector('.suggestions')).toBeNull();
});

test('an overdue repeating task shows its rule, and can be skipped', () => {
  const repeat: RepeatRule = { unit: 'week', n: 1, days: [2], from: 'scheduled' };
  const store = makeStore({ tasks: [left('Bins', '2026-04-14', { repeat })] });
  show(store, { day: today, view: 'today' });
  expect(textsOf('.suggestion-repeat span')).toEqual([
    'Every Tuesday. Moving it keeps the original repeat schedule.',
  ]);
  press('Skip to Tue Apr 21');
  expect(store.data.tasks.map(({ status, scheduledFor }) => [status, scheduledFor])).toEqual([
    ['released', '2026-04-14'],
    ['open', '2026-04-21'],
  ]);
});

test('a goal shows its next dates, and offers its tasks without a date', () => {
  const store = makeStore({
    goals: [makeGoal('Run'), makeGoal('Travel'), makeGoal('Read'), makeGoal('Sail', { status: 'dormant' })],
    lists: [makeList('Inbox', { isInbox: true }), makeList('Training', { goalId: 'g-run' })],
    tasks: [
      makeTask('Buy shoes', { listId: 'l-training' }),
      left('First lap', '2026-04-18', { goalId: 'g-run' }),
      left('Missed lap', '2026-04-10', { goalId: 'g-run' }),
      left('Book flights', '2026-04-23', { goalId: 'g-travel' }),
    ],
  });
  show(store, { day: today, view: 'today' });
  openTabOf('Goals');
  expect(textsOf('.active-goal-fact')).toEqual([
    'Next scheduled: First lap · Sat',
    // A week from now, the weekday could also be today's.
    'Next scheduled: Book flights · Apr 23',
    'No tasks yet',
  ]);
  expect(offered()).toEqual(['Buy shoes']);
  press('Move to Today');
  expect(textsOf('.active-goal-fact')[0]).toBe('Next scheduled: Buy shoes · Today');
  expect(offered()).toEqual([]);
});

test('tasks that the planner shows nowhere are not offered for a goal either', () => {
  const serving = { servesGoalId: 'g-run' };
  const lists = [
    makeList('Training', serving),
    makeList('Secret', { ...serving, secluded: true }),
    makeList('Old', { ...serving, archivedAt: '2026-02-01T00:00:00.000Z' }),
    makeList('Later', { ...serving, someday: true }),
  ];
  const store = makeStore({
    goals: [makeGoal('Run')],
    lists,
    tasks: lists.flatMap(({ id, name }, at) => [
      makeTask(`${name} lap`, { listId: id, scheduledFor: `2026-04-${20 - at}` }),
      makeTask(`${name} shoes`, { listId: id }),
    ]),
  });
  show(store, { day: today, view: 'today' });
  openTabOf('Goals');
  expect([textsOf('.active-goal-fact'), offered()]).toEqual([
    ['Next scheduled: Training lap · Mon'],
    ['Training shoes'],
  ]);
  // The goal does have tasks, so nothing says that it has none.
  store.setListSecluded('l-training', true);
  drawNow();
  expect([textsOf('.active-goal-fact'), offered()]).toEqual([[], []]);
});
