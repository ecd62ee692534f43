import { expect, test } from 'vitest';
import { makeGoal, makeList, makePillar, makeTask } from '#kit/plans.ts';
import { openRoomPage } from '#kit/room-page.ts';
import { buttonsNamed, choose, press, pressKey, toastText, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { registerPages } from '#shell/page-builders.ts';
import { renderBalancePage } from './balance-page.ts';

registerPages({ balance: renderBalancePage });

const page = () => document.querySelector('main')?.textContent;
const row = (record: string) => document.querySelector(`[data-record="${record}"]`) ?? document;

test('an item without a pillar gets one, or is left out of the balance and counted again', () => {
  const store = makeStore({
    pillars: [makePillar('Health'), makePillar('Home')],
    lists: [makeList('Gym'), makeList('Packing')],
    goals: [makeGoal('Loose')],
    tasks: Array.from({ length: 27 }, (_, n) =>
      makeTask(`Task ${n}`, { goalId: n === 0 ? 'g-loose' : null }),
    ),
  });
  openRoomPage(store, 'balance');
  expect(page()).toContain('2 more tasks');
  press('Link to a pillar', row('task:t-task-0'));
  press('Home');
  expect(store.data.tasks[0]?.pillarIds).toEqual(['p-home']);
  expect(page()).toContain('1 more task');

  press('Leave out', row('list:l-packing'));
  expect(store.data.lists.find(({ name }) => name === 'Packing')?.offBalance).toBe(true);
  press('Link to a pillar', row('list:l-packing'));
  press('Health');
  expect(store.data.lists.find(({ name }) => name === 'Packing')).toMatchObject({ pillarId: 'p-health' });
  expect([buttonsNamed('Count it'), page()?.includes('Packing')]).toEqual([[], false]);
  store.undo();
  expect(store.data.lists.find(({ name }) => name === 'Packing')?.offBalance).toBe(true);
});

test('time that was neither a task nor an event is logged for a pillar, and removed again', () => {
  const store = makeStore({ pillars: [makePillar('Health'), makePillar('Home')] });
  openRoomPage(store, 'balance');
  expect(page()).toContain('Nothing yet.');
  press('Log it');
  write('What', '  ');
  press('Log it');
  expect(document.querySelector('[role="alert"]')?.textContent).toBe('Say what it was');
  write('What', 'Reading');
  choose('Day', 'Yesterday');
  choose('Time', '1h 30m');
  press('Link to a pillar');
  press('Home');
  write('What', 'Reading');
  pressKey('Enter');
  expect(store.data.activity).toMatchObject([
    { title: 'Reading', minutes: 90, pillarId: 'p-home', kind: 'logged' },
  ]);
  choose('Show', 'Done');
  expect(page()).toContain('Nothing yet.');
  choose('Show', 'Logged');
  press('Remove Reading');
  expect([store.data.activity, toastText()]).toEqual([[], 'Removed Reading']);
  press('Undo');
  expect(page()).toContain('Reading');
});

test('without pillars, the page links to the page where they are created', () => {
  const shown = openRoomPage(makeStore({ pillars: [] }), 'balance');
  press('Add a pillar');
  expect(shown.at).toBe('pillars?');
});
