import { beforeEach, expect, test, vi } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeList, makeProject, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { listBoards } from '#plan/lists/board-reads.ts';
import { withSpace } from '#plan/lists/current-space.ts';
import { isHiddenInPlace } from '#plan/lists/lists-on-pages.ts';
import { navChildrenOf } from '#plan/navigation/nav-children.ts';
import { archivedBoards } from '#plan/navigation/sidebar-boards.ts';

beforeEach(() => setClock('2026-03-04T10:00:00.000Z'));

const inbox = () => makeList('Inbox', { isInbox: true, isDefault: true, order: -1 });

test('a list gets a name of its own, and a rename to the name of another board is refused', () => {
  const store = makeStore({
    lists: [inbox(), makeList('Errands'), makeList('Old', { archivedAt: '2026-01-01' })],
    projects: [makeProject('Move house')],
  });
  const said = vi.fn();
  store.onNameClash = said;
  expect(store.addList(' errands ').name).toBe('errands 2');
  expect(said).toHaveBeenLastCalledWith(
    'You already have a list called “errands”, so this one is “errands 2”.',
  );
  expect(store.addList('Old').name).toBe('Old');

  store.renameList('l-errands', 'move  HOUSE');
  store.renameList('l-errands', '  ');
  expect(said).toHaveBeenCalledTimes(2);
  expect(store.data.lists[1]?.name).toBe('Errands');
  store.renameList('l-inbox', 'Errands');
  expect(store.data.lists[0]?.name).toBe('Errands');
});

test('a new list takes the options that it is given, and ignores empty ones', () => {
  const store = makeStore({ spaces: [{ id: 'sp-work', name: 'Work', hue: 0, order: 0, createdAt: '' }] });
  const list = withSpace('sp-work', () =>
    store.addList('Trip', {
      pillarId: 'p-fun',
      servesGoalId: 'g-rest',
      hue: 0,
      glyph: '',
      taskDefaults: {},
      laneNames: ['Pack', ' '],
      excludeFromViews: true,
    }),
  );
  expect(list).toMatchObject({ pillarId: null, servesGoalId: 'g-rest', hue: 0, spaceId: 'sp-work' });
  expect(list.lanes?.map(({ name, order }) => [name, order])).toEqual([
    ['Pack', 0],
    ['Untitled', 1],
  ]);
  expect(list).not.toHaveProperty('glyph');
  expect(list).not.toHaveProperty('taskDefaults');
  expect(isHiddenInPlace(store.data, list.id, 'today')).toBe(true);
  expect(isHiddenInPlace(store.data, list.id, 'calendar')).toBe(false);
});

test('new tasks go to the first open list of the space, else to the capture list', () => {
  const inWork = { spaceId: 'sp-work' };
  const store = makeStore({
    lists: [
      inbox(),
      makeList('Later', { ...inWork, someday: true, order: 0 }),
      makeList('Office', { ...inWork, order: 2 }),
      makeList('Calls', { ...inWork, order: 1 }),
    ],
  });
  expect(withSpace('sp-work', () => store.taskHome().name)).toBe('Calls');
  expect(withSpace('sp-home', () => store.taskHome().name)).toBe('Inbox');
  store.setCaptureBoard('l-office');
  expect(store.taskHome().name).toBe('Office');

  const empty = makeStore({ lists: [] });
  expect(empty.inbox()).toMatchObject({ name: 'Inbox', isInbox: true });
  expect(empty.data.lists).toHaveLength(1);
});

test('the Inbox is neither archived nor put into Someday, where new tasks would vanish with it', () => {
  const store = makeStore({ lists: [inbox(), makeList('Garden')] });
  for (const id of ['l-inbox', 'l-garden']) {
    store.archiveBoard('list', id);
    store.setListSomeday(id, true);
  }
  const [first, second] = store.data.lists;
  expect(first).not.toHaveProperty('archivedAt');
  expect(first).not.toHaveProperty('someday');
  expect(second).toMatchObject({ someday: true, archivedAt: '2026-03-04T10:00:00.000Z' });
  expect(store.undo()).toBe('List moved to Someday');
  expect(store.undo()).toBe('Archived the list');
  expect(store.canUndo).toBe(false);
});

test('archived goals of every stage are among the archived boards only, and come back as they were', () => {
  const stages = ['active', 'maintaining', 'dormant', 'achieved'] as const;
  const goals = stages.map((status, order) => makeGoal(status, { status, order }));
  const store = makeStore({ goals });
  const before = structuredClone(store.data.goals);
  for (const { id } of goals) store.archiveBoard('goal', id);
  expect(archivedBoards(store.data).map(({ name }) => name)).toEqual(stages);
  expect(navChildrenOf(store.data, 'goals')).toEqual([]);
  expect(listBoards(store.data).filter(({ kind }) => kind === 'goal')).toEqual([]);
  for (const { id } of goals) store.archiveBoard('goal', id, false);
  expect(store.data.goals).toMatchObject(before.map(({ updatedAt: _, ...goal }) => goal));
  expect(archivedBoards(store.data)).toEqual([]);
});

test('changing one default of new tasks keeps the others, and removing the last one leaves nothing', () => {
  const store = makeStore({ lists: [makeList('Work', { taskDefaults: { impact: 'high', day: 'today' } })] });
  store.setTaskDefaults('l-work', { estimateMin: 15, impact: undefined });
  expect(store.data.lists[0]?.taskDefaults).toEqual({ estimateMin: 15, day: 'today' });
  store.setTaskDefaults('l-work', { estimateMin: undefined, day: undefined });
  expect(store.data.lists[0]?.taskDefaults).toBeNull();
});

test('a task belongs to its goal, to the goal its list serves, to its project, or to its list', () => {
  const store = makeStore({
    goals: [makeGoal('Run')],
    projects: [makeProject('Shed')],
    lists: [
      inbox(),
      makeList('Shoes', { servesGoalId: 'g-run' }),
      makeList('Planks', { projectId: 'pr-shed', isDefault: true }),
    ],
    tasks: [
      makeTask('Race', { goalId: 'g-run' }),
      makeTask('Buy shoes', { listId: 'l-shoes' }),
      makeTask('Saw', { listId: 'l-planks' }),
      makeTask('Call'),
    ],
  });
  const boards = store.data.tasks.map(({ id }) => store.boardOf(id)?.id);
  expect(boards).toEqual(['g-run', 'g-run', 'pr-shed', 'l-inbox']);
});
