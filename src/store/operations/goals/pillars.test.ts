import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import {
  makeEvent,
  makeGoal,
  makeHabit,
  makeList,
  makeNote,
  makePillar,
  makeProject,
  makeTask,
} from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

const now = '2026-03-04T10:00:00.000Z';
const of = (...pillarIds: string[]) => ({ pillarId: pillarIds[0] ?? null, pillarIds });

beforeEach(() => setClock(now));

test('the sign of a new pillar is the first whole character of its name', () => {
  const store = makeStore({ pillars: ['One', 'Two', 'Three'].map((name) => makePillar(name)) });
  expect(store.addPillar(' health')).toMatchObject({ name: 'health', glyph: 'H', hue: 301, order: 3 });
  expect(store.addPillar('🌳 Garden').glyph).toBe('🌳');
  expect(store.addPillar('HEALTH').name).toBe('HEALTH 2');
});

test.each<[string, change: (store: ReturnType<typeof makeStore>) => void]>([
  ['its name', (store) => store.renamePillar('p-home', 'House')],
  ['its rating', (store) => store.setSatisfaction('p-home', 4)],
  ['its place', (store) => store.reorderPillar(['p-home', 'p-work'], 'p-home', 2)],
  ['its group', (store) => store.setPillarGroup('p-home', 'pg-1')],
  ['a group', (store) => store.renamePillarGroup('pg-1', 'Mine')],
])('what is changed of a pillar is taken back, and nothing older: %s', (_, change) => {
  const store = makeStore({
    pillars: ['Home', 'Work'].map((name, order) => makePillar(name, { order })),
    tasks: [makeTask('Post')],
    settings: { pillarGroups: [{ id: 'pg-1', name: 'Daily' }] },
  });
  const looks = () => structuredClone([store.data.pillars, store.data.settings.pillarGroups]);
  const before = looks();
  store.toggleTaskDone('t-post');
  change(store);
  expect(looks()).not.toEqual(before);
  store.undo();
  expect([looks(), store.data.tasks[0]?.status]).toMatchObject([before, 'done']);
});

test('what is new comes last, also after others were deleted', () => {
  const store = makeStore({ pillars: [] });
  const [first, second, last] = ['One', 'Two', 'Three'].map((name) => store.addPillar(name));
  for (const pillar of [first, second]) store.deletePillar(pillar?.id ?? '');
  expect(store.addPillar('Four').order).toBeGreaterThan(last?.order ?? 9);
});

test('a pillar that holds goals stays', () => {
  const pillarId = 'p-home';
  const store = makeStore({
    pillars: [makePillar('Home')],
    goals: [makeGoal('Move', { pillarId }), makeGoal('Old', { pillarId, status: 'released' })],
  });
  expect(store.deletePillar(pillarId)).toBe(
    'It still holds 1 vision. Move or delete it on the Vision board first.',
  );
  expect(store.data.pillars).toHaveLength(1);
  expect(store.canUndo).toBe(false);
  expect(store.deletePillar('p-gone')).toBe('That pillar no longer exists.');

  store.deleteGoal('g-move');
  expect(store.deletePillar(pillarId)).toBeNull();
  expect(store.data.goals[0]?.pillarId).toBe(pillarId);
});

test('deleting a pillar leaves the Inbox and everything that was not its own', () => {
  const store = makeStore({
    pillars: [makePillar('Home'), makePillar('Work')],
    lists: [
      makeList('Inbox', { isInbox: true, isDefault: true, ...of('p-home') }),
      makeList('Home', { isDefault: true, ...of('p-home') }),
      makeList('Garden', of('p-home', 'p-work')),
    ],
    tasks: [makeTask('Sweep', { listId: 'l-home' }), makeTask('Post', of('p-home'))],
    projects: [makeProject('Paint')],
    habits: [makeHabit('Tidy', { pillarId: 'p-home', pillarIds: ['p-work'] })],
    notes: [makeNote('Colours', of('p-home')), makeNote('Other')],
    events: [
      makeEvent('Party', '2026-03-05', { sourceId: 'orvane-local', ...of('p-home') }),
      makeEvent('Visit', '2026-03-05', of('p-home')),
    ],
  });
  store.addLocalSeries({ date: '2026-03-05', recurrence: ['RRULE:FREQ=DAILY'], ...of('p-home') });
  store.addPillarVision('p-home', { title: 'A quiet house' });
  store.addPillarVision('p-work');
  const before = structuredClone(store.data);

  expect(store.deletePillar('p-home')).toBeNull();
  const { data } = store;
  expect(data.pillars.map((pillar) => pillar.id)).toEqual(['p-work']);
  expect(data.lists).toMatchObject([
    { id: 'l-inbox', ...of() },
    { id: 'l-garden', ...of('p-work') },
  ]);
  expect(data.tasks).toMatchObject([{ listId: 'l-inbox' }, { listId: 'l-inbox', ...of() }]);
  expect(data.projects).toMatchObject([{ id: 'pr-paint', pillarId: '' }]);
  expect(data.habits).toMatchObject([of('p-work')]);
  expect(data.pillarVisions).toMatchObject([{ pillarId: 'p-work' }]);
  // No commit stamps notes, and without a new stamp a merge would bring back the older copies.
  expect(data.notes).toMatchObject([{ ...of(), updatedAt: now }, { title: 'Other' }]);
  expect(data.notes[1]).not.toHaveProperty('updatedAt');
  expect(data.events.slice(0, 2)).toMatchObject([{ ...of(), syncedAt: now }, of('p-home')]);
  setClock('2026-03-05T10:00:00.000Z');
  store.fillLocalSeries();
  expect(data.events.at(-1)).toMatchObject(of());

  expect(store.undo()).toBe('Deleted the pillar');
  expect(data.lists).toMatchObject(before.lists.map(({ id, pillarIds }) => ({ id, pillarIds })) ?? []);
  expect(data.tasks.map((task) => task.listId)).toEqual(['l-home', 'l-inbox']);
  expect(data.pillarVisions).toHaveLength(2);
});

test('deleting a project keeps its tasks and habits', () => {
  const store = makeStore({
    lists: [
      makeList('Inbox', { isInbox: true, isDefault: true }),
      makeList('Paint', { isDefault: true, projectId: 'pr-paint' }),
    ],
    projects: [makeProject('Paint')],
    tasks: [makeTask('Buy paint', { listId: 'l-paint', goalId: 'g-home' })],
    habits: [makeHabit('Tidy', { projectId: 'pr-paint' })],
  });
  expect(store.addProject('inbox', 'p-home').title).toBe('inbox');
  expect(store.addProject('PAINT', 'p-home').title).toBe('PAINT 2');
  store.updateProject('pr-paint', { title: 'paint 2', status: 'dormant' });
  expect(store.data.projects[0]).toMatchObject({ title: 'Paint', status: 'dormant' });

  store.deleteProject('pr-paint');
  expect(store.data.tasks).toMatchObject([{ listId: 'l-inbox', goalId: 'g-home' }]);
  expect(store.data.habits[0]?.projectId).toBeNull();
  expect(store.data.lists).toHaveLength(1);
  expect(store.undo()).toBe('Deleted the project');
  expect(store.data.tasks[0]?.listId).toBe('l-paint');
});
