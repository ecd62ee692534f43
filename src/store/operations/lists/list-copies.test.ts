import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeList, makePillar, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import { planForAi } from '#plan/assistant/plan-for-ai.ts';
import { setCurrentSpace } from '#plan/lists/current-space.ts';

beforeEach(() => setClock('2026-03-04T10:00:00.000Z'));

const kitchen = () =>
  makeList('Kitchen', {
    glyph: '🍳',
    hue: 30,
    lanes: [
      { id: 'ln-buy', name: 'Buy', order: 0 },
      { id: 'ln-top', name: 'Top', order: 1, slot: 'band' },
    ],
  });

test('a copy has the columns and open tasks of its list, without their days, past and Google tasks', () => {
  const store = makeStore({
    settings: { placeLists: { today: { mode: 'out', ids: ['l-kitchen'] } } },
    lists: [kitchen()],
    tasks: [
      makeTask('Pan', {
        listId: 'l-kitchen',
        laneId: 'ln-buy',
        bandId: 'ln-top',
        note: 'A heavy one',
        deadline: '2026-05-01',
        scheduledFor: '2026-03-05',
        scheduledStart: '09:00',
        remindAt: '2026-03-05T08:00',
        eventId: 'ev-1',
        seriesId: 't-pan',
        spawnedFrom: 't-before',
        repeat: { unit: 'week', n: 1, from: 'scheduled' },
        gtaskId: 'google',
        moves: 3,
        waiting: { person: 'Ann', since: '2026-01-05', nudgeOn: '2026-03-05', ghostAfterDays: 7 },
        steps: [{ id: 'st-1', text: 'Measure', done: true, order: 0 }],
      }),
      makeTask('Cup', { listId: 'l-kitchen', status: 'done' }),
    ],
  });
  store.setListShape('l-kitchen', 'list');
  const id = store.duplicateList('l-kitchen', { tasks: true });
  const copy = store.data.lists[1];
  const [column, band] = copy?.lanes ?? [];
  expect(copy).toMatchObject({ id, name: 'Kitchen copy', glyph: '🍳', hue: 30 });
  expect([column, band]).toMatchObject([{ name: 'Buy' }, { name: 'Top', slot: 'band' }]);
  expect(column?.id).not.toBe('ln-buy');
  expect(store.data.settings.placeLists?.today?.ids).toEqual(['l-kitchen', id]);
  expect(store.mainBlockView('list', id ?? '')).toMatchObject({ shape: 'list' });

  const copies = store.data.tasks.filter((task) => task.listId === id);
  expect(copies).toHaveLength(1);
  expect(copies[0]).toMatchObject({
    title: 'Pan',
    laneId: column?.id,
    bandId: band?.id,
    note: 'A heavy one',
    scheduledFor: null,
    scheduledStart: null,
    steps: [{ text: 'Measure', done: false }],
    waiting: { person: 'Ann', since: '2026-03-04', nudgeOn: null },
  });
  const ofTheOriginal = [
    'moves',
    'deadline',
    'remindAt',
    'eventId',
    'seriesId',
    'spawnedFrom',
    'repeat',
    'gtaskId',
  ];
  expect(Object.keys(copies[0] ?? {}).filter((key) => ofTheOriginal.includes(key))).toEqual([]);

  expect(store.undo()).toBe('Duplicated the list');
  expect([store.data.lists.length, store.data.tasks.length]).toEqual([1, 2]);
});

test('the copy of a list is in its space, whichever the person looks at', () => {
  const spaces = ['sp-uni', 'sp-cafe'].map((id, order) => ({ id, name: id, hue: 0, order, createdAt: '' }));
  const store = makeStore({ spaces, lists: [{ ...kitchen(), spaceId: 'sp-uni' }, makeList('Inbox')] });
  onTestFinished(() => void setCurrentSpace(store.data, 'all'));
  for (const space of ['all', 'sp-cafe']) {
    setCurrentSpace(store.data, space);
    store.duplicateList('l-kitchen');
    store.duplicateList('l-inbox');
  }
  expect(store.data.lists.slice(2).map(({ spaceId }) => spaceId)).toEqual([
    'sp-uni',
    undefined,
    'sp-uni',
    undefined,
  ]);
});

test('whoever doesn’t get a list doesn’t get its copy, either', () => {
  const store = makeStore({
    settings: {
      coach: {
        privateRefs: [
          { kind: 'pillar', id: 'p-self' },
          { kind: 'list', id: 'l-named' },
        ],
      },
    },
    pillars: [makePillar('Self')],
    goals: [makeGoal('Sleep', { pillarId: 'p-self' })],
    lists: [
      makeList('Open'),
      makeList('Secluded', { secluded: true }),
      makeList('Named'),
      makeList('Of its second pillar', { pillarId: 'p-home', pillarIds: ['p-home', 'p-self'] }),
      makeList('Serving', { servesGoalId: 'g-sleep' }),
    ],
  });
  for (const { id } of [...store.data.lists]) store.duplicateList(id);
  expect(planForAi(store.data, () => true).lists.map(({ name }) => name)).toEqual(['Open', 'Open copy']);
  expect(store.data.lists.filter(({ secluded }) => secluded).map(({ name }) => name)).toEqual([
    'Secluded',
    'Secluded copy',
  ]);
});

test('each copy of a list gets a name of its own, and no tasks unless asked', () => {
  const store = makeStore({ lists: [kitchen()], tasks: [makeTask('Pan', { listId: 'l-kitchen' })] });
  store.duplicateList('l-kitchen');
  store.duplicateList('l-kitchen');
  expect(store.data.lists.map(({ name }) => name)).toEqual(['Kitchen', 'Kitchen copy', 'Kitchen copy 2']);
  expect(store.data.tasks).toHaveLength(1);
});
