import { beforeEach, describe, expect, test } from 'vitest';
import { recordById } from '#foundation/records.ts';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeHabit, makeList, makeNote, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { rootOfTask } from '#plan/lists/board-reads.ts';
import { mergeFromBase } from '#plan/sync/merge-from-base.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';

const now = '2026-03-04T10:00:00.000Z';

beforeEach(() => setClock(now));

const lanes = [{ id: 'ln-1', name: 'Next', order: 0 }];

/** A goal as it is usually stored: it has no list of its own, and its new tasks go to the Inbox. */
function storeWithGoal() {
  return makeStore({
    goals: [
      makeGoal('Run', { pillarId: 'p-body', glyph: '🏃', lanes, why: 'For my heart', spaceId: 'sp-1' }),
      makeGoal('Swim'),
    ],
    lists: [
      makeList('Inbox', { isInbox: true, isDefault: true, order: -1 }),
      makeList('Errands'),
      makeList('Gear', { servesGoalId: 'g-run' }),
    ],
    tasks: [
      makeTask('Train', { goalId: 'g-run', laneId: 'ln-1' }),
      makeTask('Buy shoes', { goalId: 'g-run', listId: 'l-errands' }),
      makeTask('Call'),
    ],
    habits: [makeHabit('Stretch', { goalId: 'g-run' })],
    notes: [
      makeNote('Route', { attachedToType: 'goal', attachedToId: 'g-run', laneId: 'lane-notes-g-run' }),
      makeNote('Map', { links: [{ kind: 'goal', id: 'g-run' }] }),
    ],
    settings: {
      boardOrder: ['g-run', 'l-errands'],
      boardSide: { 'g-run': 'both' },
      boardFolded: { 'g-run:band': true },
      placeLists: { today: { mode: 'out', ids: ['g-run'] } },
      smartKeywords: [{ word: 'jog', kind: 'goal', id: 'g-run' }],
    },
    shortcuts: [
      { id: 's-1', targetType: 'goal', targetId: 'g-run', label: null, icon: null, folderId: null, order: 0 },
    ],
  });
}

describe('a goal whose goal feature is switched off', () => {
  test('becomes a list with its tasks, columns, notes and name, and everything that refers to it follows', () => {
    const store = storeWithGoal();
    const { id: viewId } = store.addDashboard('Sport');
    store.edit('dashboards', viewId)?.rows[1]?.columns[0]?.blocks.push({
      id: 'bl-1',
      kind: 'items',
      config: { board: 'goal:g-run', feed: { rules: [{ field: 'board', value: ['g-run'] }] } },
    });
    const board = store.setBoardFeature('goal', 'g-run', 'goal', false);
    const { id } = board;
    const { settings, tasks, habits, notes, shortcuts } = store.data;

    expect(board.kind).toBe('list');
    expect(store.data.lists.find((list) => list.id === id)).toMatchObject({
      name: 'Run',
      description: 'For my heart',
      isDefault: false,
      goalId: null,
      pillarId: 'p-body',
      glyph: '🏃',
      spaceId: 'sp-1',
      lanes,
    });
    expect(store.data.goals.map(({ title }) => title)).toEqual(['Swim']);
    expect(tasks).toMatchObject([
      { listId: id, laneId: 'ln-1', goalId: null },
      { listId: 'l-errands', goalId: null },
      { listId: 'l-inbox' },
    ]);
    expect(habits[0]).toMatchObject({ listId: id, goalId: null });
    expect(notes[0]).toMatchObject({ attachedToType: 'list', attachedToId: id, updatedAt: now });
    expect(store.lanesIn('list', id, 'notes')[0]?.id).toBe(notes[0]?.laneId);
    expect(notes[1]).toMatchObject({ links: [{ kind: 'list', id }], updatedAt: now });
    expect(store.data.lists.find((list) => list.id === 'l-gear')).not.toHaveProperty('servesGoalId');
    expect(shortcuts).toMatchObject([{ targetType: 'list', targetId: id }]);
    expect(settings).toMatchObject({
      boardOrder: [id, 'l-errands'],
      boardSide: { [id]: 'both' },
      boardFolded: { [`${id}:band`]: true },
      placeLists: { today: { ids: [id] } },
      smartKeywords: [{ word: 'jog', kind: 'list', id }],
    });
    const view = recordById(store.data.dashboards, viewId);
    expect(view?.rows[1]?.columns[0]?.blocks[0]?.config).toEqual({
      board: `list:${id}`,
      feed: { rules: [{ field: 'board', value: [id] }] },
    });
  });

  test('keeps its words in the description of the list, also if that has one', () => {
    const store = storeWithGoal();
    store.updateGoal('g-run', { outcome: 'A marathon', plan: 'Twice a week' });
    store.data.lists.push(
      makeList('Run', { isDefault: true, goalId: 'g-run', description: 'Shoes are in the hall' }),
    );
    const { id } = store.setBoardFeature('goal', 'g-run', 'goal', false);
    expect(recordById(store.data.lists, id)?.description).toBe(
      'Shoes are in the hall\n\nA marathon\n\nFor my heart\n\nTwice a week',
    );
  });

  test('is a goal again after one undo', () => {
    const store = storeWithGoal();
    const before = structuredClone(store.data);
    store.setBoardFeature('goal', 'g-run', 'goal', false);
    expect(store.undo()).toBe('Changed what Run is');
    expect(store.canUndo).toBe(false);
    expect(store.data.goals).toMatchObject(before.goals);
    expect(store.data.lists).toMatchObject(before.lists);
    expect(store.data.tasks).toMatchObject(before.tasks);
    expect(store.data.settings).toEqual(before.settings);
  });

  test('becomes a project when it has a deadline, and its tasks move to the project', () => {
    const store = storeWithGoal();
    store.setBoardFeature('goal', 'g-run', 'deadline', true);
    expect(store.boardFeatures('goal', 'g-run')).toEqual(new Set(['goal', 'deadline']));
    store.addCheckIn('goal', 'g-run', 'weekly');
    const board = store.setBoardFeature('goal', 'g-run', 'goal', false);
    expect(board.kind).toBe('project');
    expect(store.checkInsFor('project', board.id)).toHaveLength(1);
    expect(store.data.projects[0]).toMatchObject({
      title: 'Run',
      why: 'For my heart',
      pillarId: 'p-body',
      lanes,
    });
    expect(store.boardFeatures('project', board.id)).toEqual(new Set(['deadline']));
    const roots = store.data.tasks.map((task) => rootOfTask(store.data, task)?.id);
    expect(roots).toEqual([board.id, 'l-errands', 'l-inbox']);
  });
});

test('a list that gets the progress of a goal becomes a goal, and becomes a list again without it', () => {
  const store = makeStore({
    lists: [
      makeList('Inbox', { isInbox: true, isDefault: true }),
      makeList('Run', { description: 'Every week', lanes, hue: 30, servesGoalId: 'g-other' }),
    ],
    tasks: [makeTask('Train', { listId: 'l-run', laneId: 'ln-1' })],
  });
  const goal = store.setBoardFeature('list', 'l-run', 'goalbar', true);
  expect(store.data.goals).toMatchObject([{ id: goal.id, title: 'Run', why: 'Every week', hue: 30, lanes }]);
  expect(store.data.lists[1]).toMatchObject({ isDefault: true, goalId: goal.id });
  expect(store.data.lists[1]).not.toHaveProperty('lanes');
  expect(store.data.tasks[0]).toMatchObject({ listId: 'l-run', goalId: goal.id });
  expect(store.hasBoardPart('goal', goal.id, 'measure')).toBe(true);

  const list = store.setBoardFeature('goal', goal.id, 'goal', false);
  expect(list).toEqual({ kind: 'list', id: 'l-run' });
  expect(store.data.lists[1]).toMatchObject({ isDefault: false, goalId: null, hue: 30, lanes });
  expect(store.data.tasks[0]).toMatchObject({ listId: 'l-run', laneId: 'ln-1', goalId: null });
  expect(store.boardFeatures('list', 'l-run')).toEqual(new Set());
});

test('tasks of a list that became a goal keep their columns when the plan is loaded again', () => {
  const store = makeStore({
    lists: [makeList('Inbox', { isInbox: true, isDefault: true }), makeList('Run', { lanes })],
    tasks: [makeTask('Train', { listId: 'l-run', laneId: 'ln-1' })],
  });
  const goal = store.convertBoard('list', 'l-run', 'goal');
  const loaded = upgradePlan(structuredClone(store.data));
  expect(loaded.tasks[0]).toMatchObject({ listId: 'l-inbox', goalId: goal.id, laneId: 'ln-1' });
});

test('what another device adds to a goal while it becomes a list goes along', () => {
  const store = storeWithGoal();
  const before = structuredClone(store.data);
  const phone = makeStore(structuredClone(before));
  phone.addTask('Stretch', { goalId: 'g-run' });
  phone.addTask('Buy socks', { goalId: 'g-run', listId: 'l-errands' });
  const { id } = store.setBoardFeature('goal', 'g-run', 'goal', false);
  const { tasks } = upgradePlan(mergeFromBase(before, store.data, phone.data));
  const placeOf = (asked: string) => tasks.find(({ title }) => title === asked);
  expect(placeOf('Stretch')).toMatchObject({ listId: id, goalId: null });
  expect(placeOf('Buy socks')).toMatchObject({ listId: 'l-errands', goalId: null });
});

test('what another device adds to a list that was a goal stays with the goal when that is undone', () => {
  const store = storeWithGoal();
  const { id } = store.setBoardFeature('goal', 'g-run', 'goal', false);
  const before = structuredClone(store.data);
  const phone = makeStore(structuredClone(before));
  phone.addTask('Stretch', { listId: id });
  store.undo();
  const { tasks } = upgradePlan(mergeFromBase(before, store.data, phone.data));
  const added = tasks.find(({ title }) => title === 'Stretch');
  expect(added).toMatchObject({ listId: 'l-inbox', goalId: 'g-run' });
});

test('taking back that a linked list became a goal links it again', () => {
  const store = makeStore({ lists: [makeList('Inbox', { isInbox: true }), makeList('Run')] });
  store.setGtaskList('list', 'l-run', 'google-run');
  store.convertBoard('list', 'l-run', 'goal');
  store.undo();
  expect(store.linkedGtaskBoards()).toMatchObject([{ kind: 'list', id: 'l-run' }]);
});

test('the Inbox stays a list, and an unknown feature changes nothing', () => {
  const store = storeWithGoal();
  expect(store.convertBoard('list', 'l-inbox', 'goal')).toEqual({ kind: 'list', id: 'l-inbox' });
  expect(store.setBoardFeature('goal', 'g-run', 'rockets', true)).toEqual({ kind: 'goal', id: 'g-run' });
  expect(store.canUndo).toBe(false);
});
