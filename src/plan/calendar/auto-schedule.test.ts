import { expect, test } from 'vitest';
import type { Weekday } from '#foundation/basic-types.ts';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import type { TimeBlock } from '#plan/document/calendar-types.ts';
import { autoScheduleOrder, fillZone, placeTasksOnDay, tasksWaitingForZone } from './auto-schedule.ts';
import { zonesForDay } from './zones.ts';

const monday = '2026-03-02';
const home = makeList('Home', { order: 1 });
const work = makeList('Work', { order: 0 });
const sources = [{ id: 'home', name: 'Home', hue: 0, enabled: true }];
const calendar = { connectedAs: null, sources, lastSyncedAt: null, lastError: null };

const zone: TimeBlock = {
  id: 'z',
  name: 'Work',
  hue: 0,
  date: monday,
  start: '09:10',
  end: '11:00',
  boardIds: [work.id],
};

test('pins come first, then what matters most and is due soonest, then the order of the boards', () => {
  const tasks = [
    makeTask('At home', { listId: home.id }),
    makeTask('Second at work', { listId: work.id, order: 2 }),
    makeTask('First at work', { listId: work.id, order: 1 }),
    makeTask('Nowhere', { listId: 'gone' }),
    makeTask('Of a pillar', { listId: 'gone', pillarId: 'p-health' }),
    makeTask('Due', { deadline: '2026-03-09' }),
    makeTask('Due sooner', { deadline: '2026-03-04' }),
    makeTask('Low', { impact: 'low' }),
    makeTask('High', { impact: 'high' }),
    makeTask('Pinned', { starred: true }),
    makeTask('Has a time', { starred: true, scheduledStart: '09:00' }),
    makeTask('Done', { starred: true, status: 'done' }),
  ];
  const plan = makePlan({ tasks, lists: [home, work], pillars: [makePillar('Health')] });
  expect(autoScheduleOrder(plan, tasks).map(({ title }) => title)).toEqual([
    'Pinned',
    'High',
    'Low',
    'Due sooner',
    'Due',
    'First at work',
    'Second at work',
    'At home',
    'Of a pillar',
    'Nowhere',
  ]);
});

test('a day takes tasks one after the other, and tells which found no room', () => {
  const tasks = [
    makeTask('Long', { estimateMin: 23 * 60 }),
    makeTask('Short', { starred: true }),
    makeTask('Shorter', { estimateMin: 20 }),
  ];
  const { placed, left } = placeTasksOnDay(makePlan({ tasks }), monday, tasks, { now: '10:07' });
  expect(placed).toEqual([
    { id: 't-short', start: '10:30' },
    { id: 't-shorter', start: '11:00' },
  ]);
  expect(left.map(({ title }) => title)).toEqual(['Long']);
});

test('a zone is filled with the tasks that wait for it, at quarter hours', () => {
  const at = (title: string, fields: object) => makeTask(title, { listId: work.id, ...fields });
  const plan = makePlan({
    calendar,
    lists: [home, work],
    timeBlocks: [zone],
    events: [makeEvent('Call', monday, { start: '09:30', end: '10:00', type: 'appointment' })],
    tasks: [
      makeTask('Elsewhere', { listId: home.id }),
      at('Later', { scheduledFor: '2026-03-03' }),
      at('Done at ten', { scheduledFor: monday, scheduledStart: '10:00', status: 'done' }),
      at('Overdue', { scheduledFor: '2026-02-27', estimateMin: 15, order: 2 }),
      at('Undated', { order: 1, estimateMin: 25 }),
      at('Too long', { order: 3, estimateMin: 45 }),
    ],
  });
  const [occurrence] = zonesForDay(plan, monday);
  if (!occurrence) throw new Error('The zone does not take place on that day.');
  const waiting = tasksWaitingForZone(plan, occurrence);
  expect(waiting.map(({ title }) => title)).toEqual(['Undated', 'Overdue', 'Too long']);
  const { placed, left } = fillZone(plan, occurrence, waiting);
  expect(placed.map(({ start }) => start)).toEqual(['10:30', '09:15']);
  expect(left.map(({ title }) => title)).toEqual(['Too long']);
  expect(fillZone(plan, occurrence, waiting, { now: '10:31' }).placed).toEqual([
    { id: 't-overdue', start: '10:45' },
  ]);
});

test('a zone on a later day takes nothing past its deadline, and no repeating task from a day of its own', () => {
  const [friday, sunday] = ['2026-03-06', '2026-03-08'];
  setClock(`${friday}T10:00:00Z`);
  const at = (title: string, fields: object) => makeTask(title, { listId: work.id, ...fields });
  const repeat = (n: number, ...days: Weekday[]) =>
    ({ unit: days.length ? 'week' : 'day', n, days, from: 'scheduled' }) as const;
  const tasks = [
    at('Due on Saturday', { scheduledFor: friday, deadline: '2026-03-07' }),
    at('Overdue anyway', { deadline: '2026-03-05', order: 1 }),
    at('Daily', { scheduledFor: friday, repeat: repeat(1) }),
    at('Daily and late', { scheduledFor: '2026-03-05', repeat: repeat(1) }),
    at('On Wednesdays', { scheduledFor: '2026-03-04', repeat: repeat(1, 3), order: 2 }),
    at('On weekends', { scheduledFor: '2026-03-01', repeat: repeat(1, 0, 6), order: 3 }),
    at('Today', { scheduledFor: friday, order: 4 }),
    at('Moved there', {
      scheduledFor: sunday,
      repeat: repeat(1, 6),
      movedDay: { day: sunday, usual: '2026-03-07', deadline: null },
      order: 5,
    }),
  ];
  const plan = makePlan({ lists: [work], tasks });
  expect(tasksWaitingForZone(plan, { block: zone, date: sunday }).map(({ title }) => title)).toEqual([
    'Overdue anyway',
    'On Wednesdays',
    'Today',
    'Moved there',
  ]);
});
