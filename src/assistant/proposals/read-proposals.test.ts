import { beforeEach, describe, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeGoal, makeList, makeNote, makePillar, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { AccessLevel, AssistantArea } from '#plan/assistant/assistant-access.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { CoachPrefs } from '#plan/document/settings-types.ts';
import { readProposals } from './read-proposals.ts';

// A Wednesday.
beforeEach(() => setClock('2026-03-04T10:00:00Z'));

const sources = [
  { id: 'work', name: 'Work', hue: 1, enabled: true, consumesCapacity: true, writable: true },
  { id: 'holidays', name: 'Holidays', hue: 1, enabled: true, consumesCapacity: false },
];
const storeWith = (coach: CoachPrefs = {}) =>
  makeStore({
    pillars: [makePillar('Home'), makePillar('Health'), makePillar('None', { system: 'unassigned' })],
    goals: [makeGoal('Move', { pillarId: 'p-home' })],
    lists: [makeList('Errands'), makeList('Old', { archivedAt: '2026-01-01' })],
    tasks: [makeTask('Pack'), makeTask('', { id: 't-blank' })],
    notes: [makeNote('Plans')],
    notepads: [{ id: 'np', name: 'Diary', sections: [], order: 0, createdAt: '' }],
    events: [makeEvent('Dentist', '2026-03-05')],
    calendar: { connectedAs: null, sources, lastSyncedAt: null, lastError: null },
    settings: { coach },
  });
const read = (...raw: unknown[]) => readProposals(storeWith({ general: 'delete' }), raw);
const task = { type: 'task', title: 'Run' };
const long = 'x'.repeat(201);

describe('a task', () => {
  test.each<[string, object, object]>([
    ['without more', {}, { estimateMin: 30 }],
    ['with too long a title', { title: long, label: ' Walk ' }, { title: 'Walk', estimateMin: 30 }],
    [
      'under a goal',
      { goalId: 'g-move', estimateMin: '45.2' },
      { goalId: 'g-move', pillarId: 'p-home', estimateMin: 45 },
    ],
    [
      'under several pillars',
      { pillarId: 'p-health', pillarIds: ['p-home', 'p-gone', 'p-health'] },
      { pillarId: 'p-health', pillarIds: ['p-health', 'p-home'], estimateMin: 30 },
    ],
    ['on a list that was put away', { listId: 'l-old', estimateMin: 4 }, { estimateMin: 30 }],
    ['with a time but no day', { time: '09:00', notify: true }, { estimateMin: 30 }],
    [
      'with a day that there is not',
      { scheduledFor: '2026-02-30', tags: ['#a', 7, 'a'] },
      { tags: ['a'], estimateMin: 30 },
    ],
    [
      'at a time',
      { scheduledFor: '2026-03-09', time: '09:00', notify: true, starred: 'yes', eventId: 'ev-dentist' },
      { scheduledFor: '2026-03-09', time: '09:00', notify: true, eventId: 'ev-dentist', estimateMin: 30 },
    ],
  ])('%s', (_, raw, more) => {
    expect(read({ ...task, ...raw })).toEqual([{ ...task, ...more }]);
  });

  test.each<[string, object, string]>([
    ['on other days', { repeat: { every: 'week', days: [1, 5] } }, '2026-03-06'],
    ['later today', { repeat: { every: 'week', days: [3, 5] }, time: '10:01' }, '2026-03-04'],
    ['earlier today', { repeat: { every: 'week', days: [3, 5] }, time: '10:00' }, '2026-03-06'],
    ['on the day given', { repeat: { unit: 'week', days: [1] }, scheduledFor: '2026-03-16' }, '2026-03-16'],
    ['on no such day', { repeat: { unit: 'week', days: [1] }, scheduledFor: '2026-03-17' }, '2026-03-09'],
    ['each day, past its time', { repeat: { every: 'day' }, time: '07:00' }, '2026-03-05'],
  ])('that repeats %s', (_, raw, day) => {
    expect(read({ ...task, ...raw })).toMatchObject([{ scheduledFor: day }]);
  });
});

test('other proposals are read without their invalid parts', () => {
  const cases: [object, object | undefined][] = [
    [
      { type: 'habit', label: 'Stretch', days: [3, '1', 1, 9, {}], notify: true, time: '07:00' },
      { type: 'habit', title: 'Stretch', days: [1, 3], time: '07:00', remind: true },
    ],
    [
      { type: 'habit', title: 'Read', days: [0, 1, 2, 3, 4, 5, 6], timesPerWeek: 3, remind: true },
      { type: 'habit', title: 'Read', timesPerWeek: 3 },
    ],
    [
      { type: 'note', title: 'Ideas', body: 'x'.repeat(4001), notebookId: 'np' },
      { type: 'note', title: 'Ideas', body: '', notebookId: 'np' },
    ],
    [
      {
        type: 'event',
        title: 'Tea',
        date: '2026-03-05',
        start: '23:30',
        end: '23:00',
        calendarId: 'holidays',
      },
      {
        type: 'event',
        title: 'Tea',
        scheduledFor: '2026-03-05',
        time: '23:30',
        end: '23:59',
        calendarId: localCalendarId,
      },
    ],
    [
      { type: 'event', title: 'Fair', date: '2026-03-05', end: '12:00', calendarId: 'work' },
      { type: 'event', title: 'Fair', scheduledFor: '2026-03-05', calendarId: 'work' },
    ],
    [{ type: 'event', title: 'Tea', start: '09:00' }, undefined],
    [
      { type: 'block', name: 'Deep work', start: '09:00', days: [1, 2], date: '2026-03-05' },
      {
        type: 'block',
        title: 'Deep work',
        scheduledFor: '2026-03-09',
        time: '09:00',
        end: '10:00',
        days: [1, 2],
      },
    ],
    [{ type: 'vision', title: 'Sea view', pillarId: 'p-none' }, undefined],
    [
      { type: 'goal', name: 'Swim', stage: 'later', impact: 'huge', targetDate: 'soon', why: ' Fun ' },
      { type: 'goal', title: 'Swim', stage: 'someday', why: 'Fun' },
    ],
    [
      { type: 'delete', kind: 'task', id: 't-blank' },
      { type: 'delete', kind: 'task', title: '(untitled)', targetId: 't-blank' },
    ],
    [{ type: 'delete', kind: 'task', id: 't-gone' }, undefined],
    [{ type: 'project', title: 'Attic' }, undefined],
    [{ type: 'constructor', title: 'Attic' }, undefined],
  ];
  for (const [raw, proposal] of cases) expect(read(raw)).toEqual(proposal ? [proposal] : []);
});

test('a proposal can refer to others of the same answer, before or after it, if they have the right kind', () => {
  const [under, astray, pillar] = read(
    { type: 'goal', title: 'Swim', pillarId: '@sport' },
    { type: 'task', title: 'Buy goggles', goalId: '@sport', listId: '@nowhere' },
    { type: 'pillar', title: 'Sport', ref: 'sport' },
  );
  expect(under).toEqual({ type: 'goal', title: 'Swim', stage: 'someday', pillarRef: 'sport' });
  expect(astray).toEqual({ type: 'task', title: 'Buy goggles', estimateMin: 30 });
  expect(pillar).toEqual({ type: 'pillar', title: 'Sport', ref: 'sport' });
});

describe('what the person allows', () => {
  const ofArea: Record<AssistantArea, { adds: object[]; deletes?: object }> = {
    tasks: {
      adds: [task, { type: 'list', title: 'Trip' }],
      deletes: { type: 'delete', kind: 'task', id: 't-pack' },
    },
    notes: {
      adds: [
        { type: 'note', title: 'Ideas' },
        { type: 'notebook', title: 'Travels' },
      ],
      deletes: { type: 'delete', kind: 'note', id: 'n-plans' },
    },
    habits: { adds: [{ type: 'habit', title: 'Read' }] },
    events: {
      adds: [
        { type: 'event', title: 'Tea', date: '2026-03-05' },
        { type: 'block', name: 'Deep work', start: '09:00' },
      ],
    },
    goals: { adds: [{ type: 'goal', title: 'Swim' }] },
    pillars: {
      adds: [
        { type: 'pillar', title: 'Sport' },
        { type: 'vision', title: 'Sea', pillarId: 'p-home' },
      ],
    },
  };
  const all = Object.values(ofArea).flatMap(({ adds, deletes = [] }) => [adds, deletes].flat());

  test.each(Object.keys(ofArea) as AssistantArea[])('in the area of %s', (area) => {
    const { adds, deletes } = ofArea[area];
    const offered = (level: AccessLevel) => {
      const others = Object.fromEntries(Object.keys(ofArea).map((each) => [each, 'read']));
      const store = storeWith({ general: 'custom', kinds: { ...others, [area]: level } });
      return readProposals(store, all).length;
    };
    const levels = (['none', 'read', 'create', 'delete'] as const).map(offered);
    expect(levels).toEqual([0, 0, adds.length, adds.length + (deletes ? 1 : 0)]);
  });

  test('nothing is offered for private items, however the proposal is written', () => {
    const privateRefs = [
      { kind: 'pillar' as const, id: 'p-health' },
      { kind: 'calendar' as const, id: 'work' },
      { kind: 'notebook' as const, id: 'np' },
    ];
    const offered = readProposals(storeWith({ privateRefs }), [
      { ...task, pillarIds: ['p-home', 'p-health'] },
      { ...task, pillarId: ' p-health ' },
      { type: 'event', title: 'Tea', date: '2026-03-05', calendarId: 'work' },
      { type: 'note', title: 'Ideas', notebookId: 'np' },
      { ...task, pillarId: 'p-home' },
    ]);
    expect(offered).toMatchObject([{ pillarId: 'p-home' }]);
  });
});

test('an answer is read again only if something has changed on which its proposals depend', () => {
  const store = storeWith();
  const raw = [{ ...task, repeat: { every: 'day' }, time: '10:01', goalId: 'g-move' }];
  const first = readProposals(store, raw);
  store.addNote({ title: 'Elsewhere' });
  expect(readProposals(store, raw)).toBe(first);
  store.deleteGoal('g-move');
  expect(readProposals(store, raw)).toMatchObject([{ title: 'Run', scheduledFor: '2026-03-04' }]);
  expect(readProposals(store, raw)[0]).not.toHaveProperty('goalId');
  setClock('2026-03-04T10:01:00Z');
  expect(readProposals(store, raw)).toMatchObject([{ scheduledFor: '2026-03-05' }]);
});
