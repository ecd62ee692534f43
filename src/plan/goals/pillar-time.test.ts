/*
 * Checks how the minutes of events, finished tasks and hand-logged activity add up per pillar. The
 * first two tests pass in the present moment themselves; the later ones set the clock, because
 * `doneMinutesByPillar` reads it to tell which events are over. The pillars and the `home`
 * calendar are shared, and plans are built around them inside the tests.
 */
import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeGoal, makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import { doneMinutesByPillar, eventMinutesByPillar, multiPillarItems } from './pillar-time.ts';

const day = '2024-05-06';
const home: CalendarSource = { id: 'home', name: 'Home', hue: 0, enabled: true, consumesCapacity: true };
const calendarOf = (...sources: CalendarSource[]) => ({
  connectedAs: null,
  sources,
  lastSyncedAt: null,
  lastError: null,
});
const pillars = [makePillar('A'), makePillar('B')];

test('an event counts as past from the minute it ends, and its time can be divided between its pillars', () => {
  const events = [makeEvent('Walk', day, { start: '10:00', end: '11:30', pillarIds: ['p-a', 'p-b'] })];
  const plan = makePlan({ pillars, events, calendar: calendarOf(home) });
  const at = (minute: number, split: boolean) =>
    Object.fromEntries(eventMinutesByPillar(plan, day, day, { day, minute }, { split }));
  const ahead = { pastMin: 0, aheadMin: 45 };
  expect(at(11 * 60, true)).toEqual({ 'p-a': ahead, 'p-b': ahead });
  // The event ends at minute 690, and an end equal to the present minute already counts as past.
  // Its 90 minutes are halved to 45, or given whole to each pillar without a split.
  expect(at(11 * 60 + 30, true)['p-a']).toEqual({ pastMin: 45, aheadMin: 0 });
  expect(at(11 * 60 + 30, false)['p-a']).toEqual({ pastMin: 90, aheadMin: 0 });
});

test('an event follows its calendar’s pillar unless the person chose none, and off-balance ones count nothing', () => {
  // An absent `pillarId` falls back to the calendar's pillar, whereas null means no pillar. The
  // third event is dropped because of its calendar, although it names `p-a` itself, and the last
  // because its length is not above zero.
  const events = [
    makeEvent('follows', day),
    makeEvent('none', day, { pillarId: null }),
    makeEvent('off', day, { sourceId: 'off', pillarId: 'p-a' }),
    makeEvent('backwards', day, { end: '08:00' }),
  ];
  const off = { ...home, id: 'off', offBalance: true };
  const calendar = calendarOf({ ...home, pillarId: 'p-a' }, off);
  const minutes = eventMinutesByPillar(makePlan({ pillars, events, calendar }), day, day, { day, minute: 0 });
  expect([...minutes]).toEqual([['p-a', { pastMin: 0, aheadMin: 60 }]]);
});

test('an event whose task was done counts with the task only', () => {
  setClock(`${day}T20:00:00Z`);
  const events = [makeEvent('Visit', day, { start: '10:00', end: '12:00', pillarIds: ['p-a'] })];
  const minutesWith = (status: 'open' | 'done') => {
    const doneAt = status === 'done' ? `${day}T13:00:00.000Z` : null;
    const times = { status, doneAt, estimateMin: 120, pillarId: 'p-a', eventId: events[0]?.id ?? null };
    const plan = makePlan({ pillars, events, tasks: [makeTask('Visit', times)], calendar: calendarOf(home) });
    return doneMinutesByPillar(plan, day, day).get('p-a')?.maintainMin;
  };
  // While the task is open, the finished event supplies the 120 minutes. Once the task is done, it
  // supplies them and its event is left out; counting both would give 240.
  expect([minutesWith('open'), minutesWith('done')]).toEqual([120, 120]);
});

test('done work builds an active goal or keeps things up, on the day it was done where the person lives', () => {
  setClock('2024-05-07T12:00:00Z', 'Pacific/Auckland');
  // Auckland is 12 hours ahead of UTC in May, so this is 01:00 on the 6th there, inside the day
  // asked for. The task done at 11:00 UTC falls at 23:00 on the 5th, outside it.
  const done = { status: 'done' as const, doneAt: '2024-05-05T13:00:00.000Z' };
  const plan = makePlan({
    pillars,
    goals: [
      makeGoal('Grow', { pillarId: 'p-a' }),
      makeGoal('Keep', { pillarId: 'p-a', status: 'maintaining' }),
    ],
    lists: [makeList('Plain'), makeList('Off', { offBalance: true })],
    tasks: [
      makeTask('build', { ...done, listId: 'l-plain', goalId: 'g-grow', estimateMin: 0 }),
      makeTask('keep', { ...done, listId: 'l-plain', goalId: 'g-keep', estimateMin: 10 }),
      makeTask('both', { ...done, listId: 'l-plain', pillarIds: ['p-a', 'p-b'], estimateMin: 40 }),
      makeTask('lost', { ...done, listId: 'l-plain', pillarId: 'gone', estimateMin: 5 }),
      makeTask('off', { ...done, listId: 'l-off', pillarId: 'p-a' }),
      makeTask('day before', { ...done, doneAt: '2024-05-05T11:00:00.000Z', pillarId: 'p-a' }),
      makeTask('open', { pillarId: 'p-a' }),
    ],
    events: [
      makeEvent('Walk', day, { pillarIds: ['p-a', 'p-b'] }),
      makeEvent('Dentist', day, { start: '09:00', end: '09:45' }),
    ],
    calendar: calendarOf(home),
    activity: [
      {
        id: 'h',
        day,
        kind: 'logged',
        what: 'log',
        title: 'Cook',
        pillarId: 'p-b',
        minutes: 7,
        createdAt: '',
      },
      {
        id: 'd',
        day,
        kind: 'done',
        what: 'task',
        title: 'keep',
        pillarId: 'p-b',
        minutes: 99,
        createdAt: '',
      },
    ],
  });
  // The 60 minutes of Walk and the 40 of `both` are halved. The estimate of 0 still counts as 30
  // minutes for `build`. The empty key gathers 5 minutes of a pillar that does not exist and 45 of
  // Dentist, which has none. Of the activity, only the `logged` entry counts.
  expect(Object.fromEntries(doneMinutesByPillar(plan, day, day, { split: true }))).toEqual({
    'p-a': { maintainMin: 10 + 20 + 30, buildMin: 30 },
    'p-b': { maintainMin: 20 + 30 + 7, buildMin: 0 },
    '': { maintainMin: 5 + 45, buildMin: 0 },
  });
  // Lengths are whole here, not divided. Tasks are joined ahead of events, so Walk comes first
  // only through the sort.
  expect(multiPillarItems(plan, day, day).map(({ title, min }) => [title, min])).toEqual([
    ['Walk', 60],
    ['both', 40],
  ]);
});
