import { afterEach, expect, test, vi } from 'vitest';
import { removeWindows } from '#foundation/ui/windows.ts';
import { makeGoal, makeList } from '#kit/plans.ts';
import { buttonsNamed, choose, press, write } from '#kit/screen.ts';
import { makeStore } from '#kit/stores.ts';
import { renderGoalListsStrip } from './lists-strip.ts';

afterEach(() => {
  removeWindows();
  document.body.replaceChildren();
});

function openStrip(status: 'active' | 'dormant') {
  const store = makeStore({
    lists: [makeList('Inbox', { isInbox: true, isDefault: true }), makeList('Sail'), makeList('Boat')],
    goals: [makeGoal('Sail', { status, outcome: 'Round the island', targetDate: '2030-05-01' })],
  });
  const go = vi.fn();
  const draw = () => document.body.replaceChildren(renderGoalListsStrip(store, 'g-sail', go) ?? '');
  draw();
  return { store, go, draw, goal: () => store.data.goals[0] };
}

test('committing turns a someday goal into an active one and creates a list with a free name, in one step', () => {
  const { store, go, draw, goal } = openStrip('dormant');
  expect(document.body.textContent).toContain('None yet');
  press('Commit');
  write('Target date', '');
  write('Finish line', ' ');
  press('Commit');
  expect(goal()).toMatchObject({ status: 'active', outcome: 'Round the island', targetDate: null });
  expect(go).toHaveBeenCalledWith('goal', 'g-sail');
  draw();
  press('Sail 2');
  expect(go.mock.lastCall?.[0]).toBe('list');
  expect(buttonsNamed('Commit')).toEqual([]);
  store.undo();
  expect([goal()?.status, store.data.lists.length]).toEqual(['dormant', 3]);
});

test('committing can also link an existing list to the goal', () => {
  const { store } = openStrip('dormant');
  press('Commit');
  const offered = [...document.querySelectorAll('.commit-field option')].map(
    ({ textContent }) => textContent,
  );
  expect(offered, 'the Inbox serves no goal').toEqual(['New list: Sail', 'No list for now', 'Boat', 'Sail']);
  choose('Work from', 'Boat');
  press('Commit');
  expect(store.data.lists.find(({ name }) => name === 'Boat')?.servesGoalId).toBe('g-sail');
});
