import { beforeEach, expect, test, vi } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeHabit, makeList, makeNote, makeProject, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

const now = '2026-03-04T10:00:00.000Z';

beforeEach(() => setClock(now));

test('a goal gets a free title, and a rename to a taken one is refused', () => {
  const store = makeStore({
    goals: [makeGoal('Run far'), makeGoal('Rest', { archivedAt: now })],
    lists: [makeList('Run far', { isDefault: true, goalId: 'g-run-far' })],
  });
  const said = vi.fn();
  store.onNameClash = said;
  expect(store.addGoal({ title: ' run  far ' }).title).toBe('run  far 2');
  expect(store.addGoal({ title: 'Rest', status: 'dormant' })).toMatchObject({ title: 'Rest', order: 3 });
  expect(said).toHaveBeenCalledTimes(1);

  store.renameGoal('g-run-far', 'rest');
  store.updateGoal('g-run-far', { title: 'Rest', why: 'For my health' });
  expect(said).toHaveBeenCalledTimes(3);
  expect(store.data.goals[0]).toMatchObject({ title: 'Run far', why: 'For my health' });

  store.renameGoal('g-run-far', ' Run further ');
  expect(store.data.goals[0]?.title).toBe('Run further');
  expect(store.data.lists[0]?.name).toBe('Run further');
});

test('deleting a goal keeps everything that served it, and undo ties it to the goal again', () => {
  const link = { kind: 'goal', id: 'g-move' } as const;
  const store = makeStore({
    goals: [makeGoal('Move', { pillarId: 'p-home' }), makeGoal('Save')],
    projects: [makeProject('Pack', { goalId: 'g-move' })],
    lists: [
      makeList('Inbox', { isInbox: true, isDefault: true }),
      makeList('Move', { isDefault: true, goalId: 'g-move', isCapture: true }),
      makeList('Boxes', { servesGoalId: 'g-move', pillarIds: [] }),
      makeList('Money', { servesGoalId: 'g-move', links: [link, { kind: 'goal', id: 'g-save' }] }),
    ],
    tasks: [
      makeTask('Own', { listId: 'l-move', goalId: 'g-move' }),
      makeTask('Elsewhere', { listId: 'l-boxes', goalId: 'g-move' }),
      makeTask('Linked', { goalId: 'g-save', links: [link] }),
    ],
    habits: [makeHabit('Tidy', { goalId: 'g-move' })],
    notes: [
      makeNote('Linked', { links: [link] }),
      makeNote('Attached', { attachedToType: 'goal', attachedToId: 'g-move' }),
    ],
  });
  const { goals, lists, notes, tasks, habits, projects } = structuredClone(store.data);

  store.deleteGoal('g-move');
  const { data } = store;
  expect(data.goals.map((goal) => goal.id)).toEqual(['g-save']);
  expect(data.projects[0]?.goalId).toBeNull();
  expect(data.habits[0]?.goalId).toBeNull();
  expect(data.tasks.map(({ listId, goalId, links }) => [listId, goalId, links])).toEqual([
    ['l-inbox', null, undefined],
    ['l-boxes', null, undefined],
    ['l-inbox', 'g-save', undefined],
  ]);
  const [, boxes, money] = data.lists;
  expect(boxes).toMatchObject({ id: 'l-boxes', pillarId: 'p-home', pillarIds: ['p-home'] });
  expect(boxes).not.toHaveProperty('servesGoalId');
  expect(money).toMatchObject({ id: 'l-money', servesGoalId: 'g-save', pillarId: null });
  expect(money).not.toHaveProperty('links');
  // A merge keeps the copy of a note with the latest stamp.
  expect(data.notes).toMatchObject([{ updatedAt: now }, { attachedToId: 'g-move' }]);
  expect(data.notes[0]).not.toHaveProperty('links');

  expect(store.undo()).toBe('Deleted the goal');
  const tied = { goals, lists, tasks, habits, projects };
  for (const [key, records] of Object.entries(tied)) {
    const unstamped = records?.map(({ updatedAt, ...record }) => record);
    expect(data[key as keyof typeof tied]).toMatchObject(unstamped ?? []);
  }
  expect(data.notes[0]?.links).toEqual(notes[0]?.links);
});
