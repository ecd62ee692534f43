import { expect, test } from 'vitest';
import { recordById } from '#foundation/records.ts';
import { makeGoal, makeList, makePillar, makeProject, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

test('a task that moves takes the pillars of its new list and leaves its column', () => {
  const store = makeStore({
    lists: [
      makeList('Inbox', { isInbox: true, isDefault: true }),
      makeList('Garden', { pillarId: 'p-home', pillarIds: ['p-home'], taskDefaults: { estimateMin: 90 } }),
    ],
    tasks: [makeTask('Dig', { laneId: 'ln-1', pillarId: 'p-work', pillarIds: ['p-work'] })],
  });
  store.moveTaskToList('t-dig', 'l-gone');
  expect(store.data.tasks[0]?.laneId).toBe('ln-1');
  store.moveTaskToList('t-dig', 'l-garden');
  expect(store.data.tasks[0]).toMatchObject({
    listId: 'l-garden',
    laneId: null,
    pillarId: 'p-home',
    estimateMin: 30,
  });

  const made = store.addTask('Plant');
  store.moveTaskToList(made.id, 'l-garden');
  expect(recordById(store.data.tasks, made.id)?.estimateMin).toBe(90);
});

test('a task is filed under a pillar, a goal or the goal of a project, unless it is there already', () => {
  const store = makeStore({
    pillars: [makePillar('Body'), makePillar('Mind')],
    goals: [makeGoal('Run')],
    projects: [makeProject('Race', { goalId: 'g-run' }), makeProject('Shed')],
    tasks: [makeTask('Train', { pillarId: 'p-mind', pillarIds: ['p-mind'] })],
  });
  const task = () => store.data.tasks[0];
  store.fileTaskUnder('t-train', 'pillar', 'p-body');
  expect(task()?.pillarIds).toEqual(['p-body', 'p-mind']);
  store.fileTaskUnder('t-train', 'project', 'pr-race');
  expect(task()?.goalId).toBe('g-run');

  store.fileTaskUnder('t-train', 'project', 'pr-shed');
  store.fileTaskUnder('t-train', 'goal', 'g-run');
  store.fileTaskUnder('t-train', 'pillar', 'p-mind');
  expect([store.undo(), store.undo(), store.canUndo]).toEqual(['Linked to Race', 'Linked to Body', false]);
});

test('boards move between goals and pillars', () => {
  const store = makeStore({
    goals: [makeGoal('Run', { pillarId: 'p-body' })],
    projects: [makeProject('Race')],
    lists: [makeList('Gear', { pillarId: 'p-1', pillarIds: ['p-1', 'p-2'] })],
  });
  const list = () => store.data.lists[0];
  store.setBoardHome('list', 'l-gear', { kind: 'pillar', id: 'p-3' });
  expect(list()?.pillarIds).toEqual(['p-3', 'p-2']);
  store.setBoardHome('list', 'l-gear', { kind: 'goal', id: 'g-run' });
  expect(list()).toMatchObject({ servesGoalId: 'g-run', pillarId: null, pillarIds: [] });
  store.setBoardHome('list', 'l-gear', { kind: 'pillar', id: 'p-2' });
  expect(list()).toMatchObject({ pillarId: 'p-2' });
  expect(list()).not.toHaveProperty('servesGoalId');

  store.setBoardHome('project', 'pr-race', { kind: 'goal', id: 'g-run' });
  expect(store.data.projects[0]).toMatchObject({ goalId: 'g-run', pillarId: 'p-body' });
  store.setBoardHome('project', 'pr-race', { kind: 'none' });
  expect(store.data.projects[0]).toMatchObject({ goalId: null, pillarId: 'p-body' });
});
