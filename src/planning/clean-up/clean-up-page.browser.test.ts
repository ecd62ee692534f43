import '#foundation/theme.css';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '#foundation/ui/double-click.ts';
import { drawNow } from '#foundation/ui/redraw.ts';
import { setClock } from '#kit/clock.ts';
import { makeList, makeTask } from '#kit/plans.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { button, buttonsNamed, choose, press, toastText } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import type { Task } from '#plan/document/task-types.ts';
import { registerPages } from '#shell/page-builders.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { renderCleanUpPage } from './clean-up-page.ts';
import { cleanupFilter, dropWalk } from './clean-up-progress.ts';

registerPages({ reviewnow: renderCleanUpPage });

beforeEach(() => {
  setClock('2026-06-15T10:00:00Z');
  cleanupFilter.value = 'all';
  dropWalk();
});

const left = (title: string, scheduledFor: string, fields: Partial<Task> = {}) =>
  makeTask(title, { scheduledFor, ...fields });
const recent = [left('Third', '2026-06-10'), left('First', '2026-06-14'), left('Second', '2026-06-12')];
const old = [left('Old', '2026-05-01'), left('Older', '2026-04-16')];

const wordsOf = (selector: string) => document.querySelector(selector)?.textContent;
/** The title of the current card, and the progress. */
const shown = () => [wordsOf('.clean-up-card h2'), wordsOf('.clean-up-progress')];
const dayOf = ({ data }: PlanStore, id: string) => data.tasks.find((task) => task.id === id)?.scheduledFor;

test('the clean-up goes from card to card, and back to the last one, which undoes its answer', () => {
  const store = makeStore({ tasks: [...recent, ...old] });
  const room = openRoomPage(store, 'reviewnow');
  expect(shown()).toEqual(['First', '1 of 4']);
  expect(buttonsNamed('Back')).toEqual([]);
  press('Tomorrow');
  expect([...shown(), toastText()]).toEqual(['Second', '2 of 4', 'Moved to tomorrow']);

  // Going back undoes the answer, but nothing that was done after it.
  store.batch('Renamed', () => store.updateTask('t-second', { title: 'Renamed' }));
  press('Back');
  expect(shown()).toEqual(['First', '1 of 4']);
  expect([dayOf(store, 't-first'), store.undoLabel]).toEqual(['2026-06-14', 'Renamed']);

  press('Skip');
  expect(buttonsNamed('Back')).toEqual([]);
  press('Mark done');
  press('Undo');
  expect(shown()).toEqual(['Renamed', '2 of 4']);
  // Ctrl+Z also leads back to the card.
  press('Tomorrow');
  store.undo();
  room.drawAnew();
  expect([...shown(), buttonsNamed('Back')]).toEqual(['Renamed', '2 of 4', []]);
  // So does each further one, also past a card that was skipped.
  for (const answer of ['Tomorrow', 'Skip', 'Delete all']) press(answer);
  const undone = [1, 2].map(() => {
    store.undo();
    drawNow();
    return shown();
  });
  expect(undone).toEqual([
    ['2 tasks older than a month', '4 of 4'],
    ['Renamed', '2 of 4'],
  ]);

  // After a visit to another page, the clean-up continues where it was, without tasks that were settled meanwhile.
  room.go('start');
  store.toggleTaskDone('t-second');
  room.go('reviewnow');
  expect(shown()).toEqual(['Third', '3 of 4']);
  setClock('2026-06-16T10:00:00Z');
  room.drawAnew();
  expect(shown()).toEqual(['First', '1 of 3']);
});

test('“Back” also leads to a task that already had the day of the answer', () => {
  const expired = left('Planned', '2026-06-16', { deadline: '2026-06-13' });
  openRoomPage(makeStore({ tasks: [...recent, expired] }), 'reviewnow');
  while (shown()[0] !== 'Planned') press('Skip');
  const before = shown();
  press('Tomorrow');
  expect(shown()).not.toEqual(before);
  press('Back');
  expect(shown()).toEqual(before);
});

test('a double click or a held key answers for only one task', async () => {
  const tasks = ['First', 'Second', 'Third'].map((title, at) => left(title, `2026-06-${14 - at}`));
  openRoomPage(makeStore({ tasks }), 'reviewnow');
  await userEvent.dblClick(button('Delete'));
  expect(shown()).toEqual(['Second', '2 of 3']);
  button('Delete').focus();
  await userEvent.keyboard('{Enter>5/}');
  expect([shown(), document.activeElement]).toEqual([['Third', '3 of 3'], button('Delete')]);
});

test('tasks older than a month can be settled with one answer or one by one', () => {
  const store = makeStore({ tasks: [...old] });
  openRoomPage(store, 'reviewnow');
  expect(shown()).toEqual(['2 tasks older than a month', '1 of 1']);
  press('Move all to Someday');
  expect([toastText(), shown()[0]]).toEqual(['Moved 2 to Someday', 'Nothing to clean up']);
  press('Undo');
  expect(dayOf(store, 't-older')).toBe('2026-04-16');
  press('Delete all');
  expect([toastText(), store.data.tasks.length]).toEqual(['Deleted 2', 0]);
  press('Undo');
  press('Go through them');
  expect(shown()).toEqual(['Old', '1 of 2']);
  press('Today');
  expect(shown()).toEqual(['Older', '2 of 2']);
});

test('the answer for all old tasks leaves out those that repeat, which are asked about one by one', () => {
  const weekly = { unit: 'week', n: 1, from: 'scheduled' } as const;
  const bins = left('Bins', '2026-04-02', { repeat: weekly, seriesId: 't-first' });
  const ticked = left('First', '2026-03-26', { repeat: weekly, seriesId: 't-first', status: 'done' });
  const store = makeStore({ tasks: [...old, bins, ticked] });
  openRoomPage(store, 'reviewnow');
  expect(shown()).toEqual(['Bins', '1 of 2']);
  press('Skip');
  expect(shown()).toEqual(['2 tasks older than a month', '2 of 2']);
  press('Delete all');
  expect([toastText(), store.data.tasks.map(({ title }) => title)]).toEqual(['Deleted 2', ['Bins', 'First']]);
});

test('a task that was postponed for months is asked about until it is kept', () => {
  const made = { createdAt: '2025-12-24T09:00:00.000Z' };
  const store = makeStore({
    tasks: [left('Paint', '2026-09-01', { ...made, moves: 3 }), makeTask('Sail', made), makeTask('New')],
    lists: [makeList('Inbox', { isInbox: true })],
  });
  openRoomPage(store, 'reviewnow');
  choose('Show', 'Been here a while');
  expect(shown()).toEqual(['Paint', '1 of 1']);
  expect(wordsOf('.clean-up-place')).toBe('Inbox · now set for Tue Sep 1');
  expect(wordsOf('.clean-up-question')).toBe(
    'You made this in December 2025 and it keeps moving. Still going to do it?',
  );
  press('Yes, keep it');
  expect(shown()[0]).toBe('Nothing to clean up');

  // Another day is no such answer.
  choose('Show', 'No date');
  press('Go through them');
  press('Tomorrow');
  choose('Show', 'Been here a while');
  expect(shown()).toEqual(['Sail', '1 of 1']);
});

test('tasks and lists in Someday can be brought back, each as its own undo step', () => {
  const store = makeStore({
    lists: [makeList('Home'), makeList('Dreams', { someday: true })],
    tasks: [makeTask('Sail', { listId: 'l-home', reviewOff: true }), makeTask('Fly', { listId: 'l-dreams' })],
  });
  openRoomPage(store, 'reviewnow');
  press('Someday');
  expect(buttonsNamed('Fly')).toEqual([]);
  press('Make active');
  expect(toastText()).toBe('Dreams is active');
  press('Today');
  expect([toastText(), dayOf(store, 't-sail')]).toEqual(['On today', '2026-06-15']);
  expect(wordsOf('.someday-review')).toBe('Nothing in Someday');
  press('Undo');
  press('Bring back');
  expect(toastText()).toBe('Back in Clean up tasks');
  choose('Show', 'All');
  expect(buttonsNamed('Someday')).toEqual([]);
  press('Show lists');
  choose('Dreams', 'Someday');
  expect(buttonsNamed('Someday')).toHaveLength(1);
  // The list keeps its place until the lists are opened again, so that the next press there is not for another one.
  const rows = () => [...document.querySelectorAll('.clean-up-lists .decision-row-words')];
  const texts = ['DreamsNot in Clean up tasks', 'Home1 loose end'];
  expect(rows().map(({ textContent }) => textContent)).toEqual(texts);
  press('Hide lists');
  press('Show lists');
  expect(rows().map(({ textContent }) => textContent)).toEqual(texts.reverse());
});

test.each([
  [1200, false],
  [390, true],
])(
  'with a width of %i px, answers stay at their place below a long title, and give it to the question about a postponed task',
  async (width, isPhone) => {
    await page.viewport(width, 844);
    document.documentElement.classList.toggle('is-phone', isPhone);
    onTestFinished(async () => {
      document.documentElement.classList.remove('is-phone');
      await page.viewport(1200, 800);
    });
    const paint = left('Paint', '2026-09-01', { createdAt: '2025-12-24T09:00:00.000Z' });
    const long = left('Ask Dana which mock exam she liked best. '.repeat(9), '2026-06-14');
    openRoomPage(makeStore({ tasks: [long, ...recent.slice(0, 1), paint] }), 'reviewnow');
    const bottom = () => document.querySelector('.decision-answers')?.getBoundingClientRect().bottom ?? 844;
    const before = bottom();
    press('Skip');
    expect([shown()[0], bottom()]).toEqual(['Third', before]);
    press('Skip');
    expect(button('Someday').getBoundingClientRect().top).toBeGreaterThan(before);
  },
);

test('after a later day was chosen, the next press at the same place answers nothing', () => {
  openRoomPage(makeStore({ tasks: recent }), 'reviewnow');
  press('Tomorrow');
  press('Later ▾');
  const { x, y, width, height } = button('Next week').getBoundingClientRect();
  press('Next week');
  for (const part of [0.2, 0.5, 0.8]) {
    const there = document.elementFromPoint(x + width * part, y + height / 2);
    expect(there?.closest('button')).toBeNull();
  }
});

test('on a phone, the answers stay at the same place, where the card for all old tasks has a harmless one', async () => {
  await page.viewport(360, 740);
  document.documentElement.classList.add('is-phone');
  onTestFinished(async () => {
    document.documentElement.classList.remove('is-phone');
    await page.viewport(1200, 800);
  });
  const home = { listId: 'l-home' };
  const long = left('Ask Dana which mock exam she liked best. '.repeat(4), '2026-06-14', home);
  const tasks = [long, left('Second', '2026-06-12', home), ...old];
  openRoomPage(makeStore({ lists: [makeList('Home')], tasks }), 'reviewnow');
  const places = ['Today', 'Tomorrow'].map((answer) => button(answer).getBoundingClientRect());
  const pressed = () =>
    places.map(({ x, y, width, height }) => {
      const there = document.elementFromPoint(x + width / 2, y + height / 2);
      return there?.textContent;
    });
  const height = () => document.querySelector('.decision-row-title')?.clientHeight ?? 0;
  const two = height();
  press('Skip');
  expect(height()).toBeLessThan(two);
  expect(pressed()).toEqual(['Today', 'Tomorrow']);
  press('Skip');
  expect(pressed()).toEqual(['Go through them', 'Go through them']);
});
