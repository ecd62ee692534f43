import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeHabit, makeList, makeNote, makePillar, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { Task } from '#plan/document/task-types.ts';
import { applyFeedDrop, dropInPlace } from './feed-drops.ts';

const records = () => ({
  lists: [makeList('Inbox', { isInbox: true }), makeList('Garden', { pillarId: 'p-home' })],
  pillars: [makePillar('Home'), makePillar('Work')],
  goals: [makeGoal('Sail', { status: 'dormant' }), makeGoal('Paint', { achievedAt: '2024-01-01' })],
  tasks: [makeTask('Dig')],
  notes: [makeNote('Seeds', { pillarId: 'p-home', pillarIds: ['p-home', 'p-work'] })],
  habits: [makeHabit('Water')],
});

const task = (fields: Partial<Task>) => ({ tasks: [makeTask('Dig', fields)] });

test.each([
  ['day', 'today', {}, { scheduledFor: '2025-06-04' }],
  ['day', 'week', { scheduledFor: '2025-06-08' }, { scheduledFor: '2025-06-08' }],
  ['day', 'overdue', { scheduledFor: null }, { scheduledFor: null }],
  ['day', '~', { scheduledFor: '2025-06-08' }, { scheduledFor: '2025-06-08' }],
  ['deadline', 'none', { deadline: '2025-06-08' }, { deadline: null }],
  ['timeOfDay', 'any', { scheduledFor: '2025-06-04', scheduledStart: '09:00' }, { scheduledStart: null }],
  [
    'columns',
    'c4',
    { scheduledFor: '2025-06-04', scheduledStart: '09:00' },
    { scheduledFor: null, scheduledStart: null },
  ],
  [
    'columns',
    'c2',
    { scheduledStart: '09:00', status: 'done' },
    { scheduledFor: '2025-06-04', scheduledStart: '09:00', status: 'open' },
  ],
  ['boardOnly', 'l-garden', {}, { listId: 'l-garden', pillarId: 'p-home' }],
  ['board', 'g-sail', {}, { goalId: 'g-sail' }],
  ['pillar', 'p-work', { pillarId: 'p-home', pillarIds: ['p-home'] }, { pillarIds: ['p-work'] }],
  ['starred', 'yes', {}, { starred: true }],
  ['impact', 'high', {}, { impact: 'high' }],
  ['tag', 'red', { tags: ['blue'] }, { tags: ['blue'] }],
] as [string, string, Partial<Task>, Partial<Task>][])(
  'a task dropped in the %s column %s fits there',
  (group, key, from, to) => {
    setClock('2025-06-04T10:00:00Z');
    const store = makeStore({ ...records(), ...task(from) });
    applyFeedDrop(store, group, key, { kind: 'task', id: 't-dig' });
    expect(store.data.tasks[0]).toMatchObject(to);
  },
);

test.each([
  [
    'the pillar of the section',
    'boardOnly l-garden',
    'pillar p-work',
    { listId: 'l-garden', pillarIds: ['p-work'] },
  ],
  [
    'the pillar of the column',
    'pillar p-work',
    'boardOnly l-garden',
    { listId: 'l-garden', pillarIds: ['p-work'] },
  ],
  [
    'its own time',
    'boardOnly l-garden',
    'timeOfDay morning',
    { listId: 'l-garden', scheduledStart: '10:30' },
  ],
  [
    'its other pillar',
    'day today',
    'pillar p-home',
    { scheduledFor: '2025-06-04', pillarIds: ['p-play', 'p-home'] },
  ],
  [
    'its other pillar, on its list',
    'boardOnly l-inbox',
    'pillar p-work',
    { pillarIds: ['p-work', 'p-home'] },
  ],
])('a task dropped in a section of a column has %s', (_, column, section, to) => {
  setClock('2025-06-04T10:00:00Z');
  const dig = makeTask('Dig', {
    scheduledStart: '10:30',
    scheduledFor: '2025-06-05',
    pillarIds: ['p-play', 'p-home'],
  });
  const pillars = [makePillar('Home'), makePillar('Work'), makePillar('Play')];
  const store = makeStore({ ...records(), pillars, tasks: [dig] });
  const place = [section, column].map((each) => {
    const [group = '', key = ''] = each.split(' ');
    return { group, key };
  });
  dropInPlace(store, place, { kind: 'task', id: 't-dig' });
  expect(store.data.tasks[0]).toMatchObject(to);
});

test('notes, habits and goals are changed to fit where they are dropped, each in one step to undo', () => {
  setClock('2025-06-04T10:00:00Z');
  const store = makeStore(records());
  const note = () => store.data.notes[0];
  const habit = () => store.data.habits[0];
  const [sail, paint] = [0, 1].map((place) => () => store.data.goals[place]);
  applyFeedDrop(store, 'pillar', 'p-work', { kind: 'note', id: 'n-seeds' });
  expect(note()?.pillarIds).toEqual(['p-work']);
  applyFeedDrop(store, 'boardOnly', 'l-garden', { kind: 'note', id: 'n-seeds' });
  expect(note()).toMatchObject({ attachedToType: 'list', attachedToId: 'l-garden' });
  applyFeedDrop(store, 'timeOfDay', 'morning', { kind: 'habit', id: 'hb-water' });
  expect(habit()?.at).toMatch(/^\d\d:\d\d$/);
  applyFeedDrop(store, 'visionStage', 'achieved', { kind: 'vision', id: 'g-sail' });
  applyFeedDrop(store, 'visionStage', 'achieved', { kind: 'vision', id: 'g-paint' });
  expect([sail?.()?.status, sail?.()?.achievedAt, paint?.()?.achievedAt]).toEqual([
    'achieved',
    '2025-06-04',
    '2024-01-01',
  ]);

  store.undo();
  store.undo();
  expect(store.data.goals.map(({ status }) => status)).toEqual(['dormant', 'active']);
  store.undo();
  store.undo();
  expect(store.data.notes[0]?.attachedToId).toBeFalsy();
  expect(store.data.notes[0]?.pillarIds).toEqual(['p-work']);
});
