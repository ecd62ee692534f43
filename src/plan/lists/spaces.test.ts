/*
 * Checks how records are matched to the space being looked at, and how that space is set and
 * restored. The current space is state outside the plan that all these tests share, so each must
 * leave it as the next expects to find it. The plan is shared as well, and no test changes it.
 */
import { afterEach, expect, test } from 'vitest';
import { makeGoal, makeHabit, makeList, makeNote, makePlan, makeTask } from '#kit/plans.ts';
import { currentSpace, inCurrentSpace, setCurrentSpace, withSpace } from './current-space.ts';
import { containerInSpace, sharedInSpace, taskInSpace, thingInSpace } from './spaces.ts';

const work = { id: 'sp-work', name: 'Work', hue: 210, order: 0, createdAt: '2024-01-01T00:00:00Z' };
/**
 * Home has no space, Stray names one that is not in the plan, and the hidden list "Grow it" gets
 * its space only through its goal.
 */
const plan = makePlan({
  spaces: [work],
  goals: [makeGoal('Grow', { spaceId: work.id })],
  lists: [
    makeList('Home'),
    makeList('Inbox', { isInbox: true, isDefault: true }),
    makeList('Office', { spaceId: work.id }),
    makeList('Stray', { spaceId: 'gone' }),
    makeList('Grow it', { isDefault: true, goalId: 'g-grow' }),
  ],
  settings: { shareSpaces: { s1: work.id } },
});

// Without this, a test that ends in the personal space would change what the next one sees.
afterEach(() => setCurrentSpace(plan, 'all'));

test('only a space that exists can be looked at, and only while spaces are on', () => {
  expect(setCurrentSpace(plan, work.id)).toBe(work.id);
  // An unknown id is not kept: the call answers with the space that is then in effect.
  expect(setCurrentSpace(plan, 'gone')).toBe('all');
  expect(setCurrentSpace(plan, 'personal')).toBe('personal');
  expect(setCurrentSpace(plan, undefined)).toBe('all');
  expect(setCurrentSpace(makePlan({ spaces: [work], settings: { experimental: false } }), work.id)).toBe(
    'all',
  );
});

test('the current space is restored after an action in another space, even if the action fails', () => {
  // Had the space not been switched inside the callback, this would give false instead of the id.
  expect(withSpace(work.id, () => inCurrentSpace(plan, work.id) && currentSpace())).toBe(work.id);
  const failing = () =>
    withSpace(work.id, () => {
      throw new Error('no');
    });
  expect(failing).toThrow('no');
  // The error passes through, and the space from before the call is back.
  expect(currentSpace()).toBe('all');
});

test('whatever belongs to nothing that has a space is personal', () => {
  const things = {
    home: { task: makeTask('a', { listId: 'l-home' }) },
    office: { task: makeTask('b', { listId: 'l-office' }) },
    ofGoal: { task: makeTask('c', { listId: 'l-home', goalId: 'g-grow' }) },
    inInbox: { task: makeTask('h', { listId: 'l-inbox', goalId: 'g-grow' }) },
    ofGoalList: { habit: makeHabit('d', { listId: 'l-grow-it' }) },
    ownHabit: { habit: makeHabit('e', { listId: 'l-home', spaceId: work.id }) },
    onList: { note: makeNote('f', { attachedToType: 'list', attachedToId: 'l-office' }) },
    loose: { note: makeNote('g') },
  };
  const seen = () =>
    Object.entries(things).flatMap(([name, thing]) => (thingInSpace(plan, thing) ? name : []));
  expect(seen()).toHaveLength(8);
  setCurrentSpace(plan, work.id);
  // A task takes the space of its list first and then that of its goal, so `ofGoal` and `inInbox`
  // get here through the goal. The habit's own space outranks its list, which has none.
  expect(seen()).toEqual(['office', 'ofGoal', 'inInbox', 'ofGoalList', 'ownHabit', 'onList']);
  expect(taskInSpace(plan, things.home.task)).toBe(false);
  // `s2` has no entry in `shareSpaces`, so it counts as personal.
  expect(sharedInSpace(plan, [{ id: 's1' }, { id: 's2' }])).toEqual([{ id: 's1' }]);
  expect(containerInSpace(plan, 'l-stray')).toBe(false);
  setCurrentSpace(plan, 'personal');
  // `ofGoal` shows up in both spaces because Home is an ordinary personal list. `inInbox` does
  // not, since a default list says nothing about the space of its tasks.
  expect(seen()).toEqual(['home', 'ofGoal', 'loose']);
  expect(containerInSpace(plan, 'l-stray')).toBe(true);
});
