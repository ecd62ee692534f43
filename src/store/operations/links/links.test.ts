import { beforeEach, describe, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeHabit, makeList, makeNote, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';

const now = '2026-03-04T10:00:00.000Z';
const goal = (id: string) => ({ kind: 'goal', id }) as const;

beforeEach(() => setClock(now));

test('the first goal of a record has its own field, and the next one moves up when that is untied', () => {
  const store = makeStore({
    tasks: [makeTask('Train')],
    habits: [makeHabit('Stretch')],
    lists: [makeList('Gear')],
  });
  const records = [
    ['task', 't-train', () => store.data.tasks[0], 'goalId', null],
    ['habit', 'hb-stretch', () => store.data.habits[0], 'goalId', null],
    ['list', 'l-gear', () => store.data.lists[0], 'servesGoalId', undefined],
  ] as const;
  for (const [kind, id, record, field, none] of records) {
    const state = () => [(record() as Record<string, unknown> | undefined)?.[field], record()?.links];
    store.setLink(kind, id, goal('g-run'), true);
    store.setLink(kind, id, goal('g-swim'), true);
    store.setLink(kind, id, goal('g-swim'), true);
    expect(state()).toEqual(['g-run', [goal('g-swim')]]);
    store.setLink(kind, id, goal('g-run'), false);
    expect(state()).toEqual(['g-swim', undefined]);
    store.setLink(kind, id, goal('g-swim'), false);
    expect(state()).toEqual([none, undefined]);
  }
  expect(store.undo()).toBe('Unlinked');
});

test('linking a note leaves it where it is attached, and detaching it takes it out of its column', () => {
  const store = makeStore({
    notes: [makeNote('Route', { attachedToType: 'list', attachedToId: 'l-trip', laneId: 'ln-1' })],
  });
  const note = () => store.data.notes[0];
  store.setLink('note', 'n-route', goal('g-run'), true);
  expect(note()).toMatchObject({ attachedToType: 'list', links: [goal('g-run')], updatedAt: now });
  store.setLink('note', 'n-route', { kind: 'list', id: 'l-trip' }, false);
  expect(note()).toMatchObject({ attachedToType: null, attachedToId: null, links: [goal('g-run')] });
  expect(note()).not.toHaveProperty('laneId');
});

describe('two records can be linked in either order, in one step', () => {
  const plan = () =>
    makeStore({
      lists: [makeList('Work', { pillarId: 'p-1', pillarIds: ['p-1'] })],
      notepads: [{ id: 'np-log', name: 'Log', sections: [], order: 0, createdAt: now }],
      calendar: {
        connectedAs: null,
        lastSyncedAt: null,
        lastError: null,
        sources: [{ id: 'cal', name: 'Team', hue: 0, enabled: true }],
      },
    });
  const ref = (kind: 'list' | 'pillar' | 'goal' | 'notebook' | 'calendar', id: string) => ({ kind, id });

  test.each([
    [ref('pillar', 'p-2'), ref('list', 'l-work'), { pillarId: 'p-1', pillarIds: ['p-1', 'p-2'] }],
    [ref('notebook', 'np-log'), ref('list', 'l-work'), { links: [{ kind: 'notebook', id: 'np-log' }] }],
    [ref('goal', 'g-run'), ref('notebook', 'np-log'), { links: [goal('g-run')] }],
    [ref('pillar', 'p-2'), ref('notebook', 'np-log'), { pillarId: 'p-2', pillarIds: ['p-2'] }],
    [ref('calendar', 'cal'), ref('list', 'l-work'), { taskListId: 'l-work' }],
    [ref('goal', 'g-run'), ref('calendar', 'cal'), { links: [goal('g-run')] }],
  ])('%o with %o', (one, two, expected) => {
    const store = plan();
    const owners = () => [...store.data.lists, ...store.data.notepads, ...store.data.calendar.sources];
    store.setObjectLink(one, two, true);
    expect(owners()).toContainEqual(expect.objectContaining(expected));
    store.setObjectLink(two, one, false);
    expect(owners()).not.toContainEqual(expect.objectContaining(expected));
    expect([store.undo(), store.undo(), store.canUndo]).toEqual(['Unlinked', 'Linked', false]);
  });

  test('but not a goal and a pillar', () => {
    const store = plan();
    store.setObjectLink(ref('goal', 'g-run'), ref('pillar', 'p-1'), true);
    expect(store.canUndo).toBe(false);
  });
});
