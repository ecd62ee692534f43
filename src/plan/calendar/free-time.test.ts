import { expect, test } from 'vitest';
import type { ClockTime, DayKey, Weekday } from '#foundation/basic-types.ts';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeGoal, makeHabit, makeList, makePlan, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { TimeBlock } from '#plan/document/calendar-types.ts';
import type { HabitEntry } from '#plan/document/habit-types.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import { upgradePlan } from '#plan/upgrade/upgrade.ts';
import { findFreeTime, firstGap } from './free-time.ts';

// A Monday.
const today = '2026-03-02';
const home = makeList('Home');
const weekdays: readonly Weekday[] = [0, 1, 2, 3, 4, 5, 6];

const at = (date: DayKey, start: ClockTime, end: ClockTime) =>
  makeEvent(`${date} ${start}`, date, { start, end, type: 'appointment' });
const sources = [{ id: 'home', name: 'Home', hue: 0, enabled: true }];
const calendar = { connectedAs: null, sources, lastSyncedAt: null, lastError: null };

const zone = (name: string, from: string, to: string, fields: Partial<TimeBlock> = {}): TimeBlock => ({
  id: name,
  name,
  date: today,
  start: from,
  end: to,
  hue: 0,
  windows: weekdays.map((day) => ({ id: `w${day}`, day, start: from, end: to })),
  ...fields,
});

const timeOf = (plan: PlanDocument, task: Parameters<typeof makeTask>[1] = {}, options = {}) => {
  const { placement, reason } = findFreeTime(plan, { kind: 'task', task: makeTask('New', task) }, options);
  return placement ? `${placement.date.slice(8)} ${placement.start}` : reason;
};

test('a gap starts at the exact minute, and must hold the whole length', () => {
  const busy = [
    [540, 650],
    [600, 640],
    [660, 720],
  ] as const;
  expect([
    firstGap(busy, 540, 800, 10),
    firstGap(busy, 540, 800, 15),
    firstGap(busy, 540, 730, 15),
    firstGap(busy, 500, 530, 30),
  ]).toEqual([650, 720, null, 500]);
});

test('a search for today begins at the next half hour, and avoids what is planned', () => {
  setClock(`${today}T10:07:00Z`);
  const events = [at(today, '10:30', '11:15')];
  const planned = makeTask('Planned', { scheduledFor: today, scheduledStart: '11:15', estimateMin: 60 });
  expect(timeOf(makePlan())).toBe('02 10:30');
  expect(timeOf(makePlan({ calendar, events }))).toBe('02 11:15');
  expect(timeOf(makePlan({ calendar, events, tasks: [planned, makeTask('Undated')] }))).toBe('02 12:15');
  expect(timeOf(makePlan(), {}, { from: '2026-03-03' })).toBe('03 00:00');
  const late = findFreeTime(makePlan(), {
    kind: 'task',
    task: makeTask('New', { deadline: '2026-03-01' }),
  });
  expect(late.placement?.late).toBe(true);
});

test('a zone is the first choice for what it is kept for, and takes nothing else', () => {
  setClock(`${today}T00:00:00Z`);
  const night = zone('Night', '00:00', '07:00', { dns: true });
  const work = zone('Work', '09:00', '12:00', { boardIds: [home.id] });
  const plan = makePlan({ lists: [home], timeBlocks: [night, work] });
  expect([timeOf(plan, { listId: home.id }), timeOf(plan)]).toEqual(['02 09:00', '02 07:00']);
  expect(timeOf(plan, { estimateMin: 150 })).toBe('02 12:00');

  const strict = makeList('Home', { outsideZones: false });
  const full = makePlan({ lists: [strict], timeBlocks: [night, work] });
  const tooLong = { listId: home.id, estimateMin: 200 };
  expect(timeOf(full, tooLong)).toBe('No room in the next 7 days in its Dedicated zones.');
  expect(timeOf(plan, { ...tooLong, zoneId: 'Work' }, { days: 1 })).toBe('No room today in its Work zone.');
});

test('what a list or a goal has in its zones only goes into a zone of either, also of a list that became the goal', () => {
  setClock(`${today}T00:00:00Z`);
  const strict = makeList('Home', { outsideZones: false });
  const store = makeStore({
    lists: [strict, makeList('Garden', { outsideZones: false }), makeList('Errands')],
    goals: [makeGoal('Move')],
    timeBlocks: [
      zone('Chores', '09:00', '10:00', { boardIds: [strict.id] }),
      zone('Green', '11:00', '12:00', { boardIds: ['l-garden'] }),
    ],
  });
  const garden = store.convertBoard('list', 'l-garden', 'goal').id;
  const plan = upgradePlan(structuredClone(store.data));
  const timeFor = (listId: string, goalId: string, estimateMin = 30) =>
    timeOf(plan, { listId, goalId, estimateMin }, { days: 1 });
  expect(timeFor(strict.id, 'g-move')).toBe('02 09:00');
  expect(timeFor('l-errands', garden)).toBe('02 11:00');
  for (const [listId, goalId] of [
    [strict.id, 'g-move'],
    ['l-errands', garden],
  ] as const) {
    expect(timeFor(listId, goalId, 90)).toBe('No room today in its Dedicated zones.');
  }
});

test('other zones keep a task out of open time, but not out of its own zone, and not once their list is gone', () => {
  setClock(`${today}T00:00:00Z`);
  const work = makeList('Work');
  const office = zone('Office', '00:00', '17:00', { boardIds: [work.id] });
  const chores = zone('Chores', '10:00', '12:00', { boardIds: [home.id] });
  const lunch = zone('Lunch', '10:00', '10:30', { dns: true });
  const plan = makePlan({ lists: [home, work], timeBlocks: [office, chores, lunch] });
  expect(timeOf(plan, { listId: home.id, estimateMin: 60 })).toBe('02 10:30');
  expect(timeOf(plan, { listId: home.id, estimateMin: 120 })).toBe('02 17:00');
  expect(timeOf(plan, { zoneId: 'Chores' })).toBe('02 10:30');
  expect(timeOf(plan)).toBe('02 17:00');
  expect(timeOf({ ...plan, lists: [home] })).toBe('02 00:00');
});

test('a habit takes the time that it has on the day, and none if it was skipped or taken off there', () => {
  setClock(`${today}T08:00:00Z`);
  const timeBeside = (planTime: ClockTime | undefined, isSkipped = false) => {
    const habit = makeHabit('Stretch', {
      at: '08:00',
      ...(planTime !== undefined && { planTimes: { [today]: planTime } }),
    });
    const entry: HabitEntry = { habitId: habit.id, date: today, state: 'skipped' };
    return timeOf(makePlan({ habits: [habit], habitEntries: isSkipped ? [entry] : [] }), { estimateMin: 45 });
  };
  expect([timeBeside(undefined), timeBeside('08:30'), timeBeside('10:00')]).toEqual([
    '02 08:30',
    '02 09:00',
    '02 08:00',
  ]);
  expect([timeBeside(''), timeBeside(undefined, true)]).toEqual(['02 08:00', '02 08:00']);
});

test('what goes on past midnight takes the next morning, too', () => {
  setClock(`${today}T20:00:00Z`);
  const party = makeTask('Party', { scheduledFor: today, scheduledStart: '22:00', estimateMin: 180 });
  const night = zone('Night', '02:00', '07:00', { dns: true });
  const plan = makePlan({ tasks: [party], timeBlocks: [night] });
  expect(timeOf(plan, {}, { from: '2026-03-03' })).toBe('03 01:00');
});

const threeTimes = { kind: 'quota', times: 3, per: 'week' } as const;
const fixed = (...days: Weekday[]) => ({ kind: 'fixed', days }) as const;

test.each<[string, Parameters<typeof makeHabit>[1], Partial<PlanDocument>, string]>([
  [
    'that is free on each of its days',
    { recurrence: fixed(1, 3, 5) },
    {
      events: [
        at(today, '08:00', '09:00'),
        at('2026-03-03', '09:00', '18:00'),
        at('2026-03-06', '09:00', '09:45'),
      ],
    },
    '02 09:45',
  ],
  [
    'that is free all week, if it can be on any day',
    { recurrence: threeTimes },
    { events: [at('2026-03-05', '08:00', '09:00'), at('2026-03-07', '09:00', '10:30')] },
    '02 10:30',
  ],
  [
    'that is free at least once, if none is on all days',
    { recurrence: threeTimes },
    { events: [at(today, '08:00', '09:00'), at('2026-03-05', '00:00', '23:59')] },
    '02 09:00',
  ],
  [
    'in its own zone, also within that of something else, whatever is on other days',
    { recurrence: threeTimes },
    {
      lists: [home],
      events: [at('2026-03-03', '12:00', '13:00'), at('2026-03-04', '12:00', '12:20')],
      timeBlocks: [
        zone('Work', '09:00', '17:00', { boardIds: [home.id] }),
        zone('Gym', '12:00', '13:00', {
          habitIds: ['hb-stretch'],
          windows: ([1, 3] as const).map((day) => ({ id: `g${day}`, day, start: '12:00', end: '13:00' })),
        }),
      ],
    },
    '02 12:20',
  ],
  [
    'only if its chosen days have one',
    { recurrence: fixed(1, 4) },
    { events: [at('2026-03-05', '00:00', '23:59')] },
    'No room in the next 7 days inside your open time.',
  ],
])('a habit gets a time %s', (_, fields, records, found) => {
  setClock(`${today}T08:00:00Z`);
  const habit = makeHabit('Stretch', fields);
  const plan = makePlan({ calendar, habits: [habit], ...records });
  const { placement, reason } = findFreeTime(plan, { kind: 'habit', habit });
  expect(placement ? `${placement.date.slice(8)} ${placement.start}` : reason).toBe(found);
});
