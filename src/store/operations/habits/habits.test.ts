import { beforeEach, expect, test } from 'vitest';
import type { Weekday } from '#foundation/basic-types.ts';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeHabit, makeList } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { Habit, HabitRecurrence } from '#plan/document/habit-types.ts';
import { habitStreak, habitSuccessRatio } from '#plan/habits/habit-progress.ts';
import { habitDayState, habitEntryCount } from '#plan/habits/habit-rules.ts';
import { spaceOfThing } from '#plan/lists/spaces.ts';

const today = '2026-03-04';
const now = `${today}T10:00:00.000Z`;

beforeEach(() => setClock(now));

test.each<[string, HabitRecurrence, marks: (unknown[] | undefined)[]]>([
  ['once a day', { kind: 'fixed', days: [3] }, [['done'], ['missed'], undefined, ['done']]],
  [
    'three times a day',
    { kind: 'quota', times: 2, per: 'week', timesPerDay: 3 },
    [['partial', 1], ['partial', 2], ['done', 3], undefined],
  ],
  [
    'at most two',
    { kind: 'limit', atMost: 2, per: 'day' },
    [['slipped', 1], ['slipped', 2], ['slipped', 3], undefined],
  ],
])('a habit that is due %s steps through its marks', (_, recurrence, marks) => {
  const store = makeStore({ habits: [makeHabit('Run', { recurrence })] });
  const step = () => {
    store.toggleHabit('hb-run');
    const [entry, ...others] = store.data.habitEntries;
    expect(others).toEqual([]);
    return entry && [entry.state, entry.count].filter((part) => part !== undefined);
  };
  expect(marks.map(step)).toEqual(marks);
  expect(store.data.tombs).toHaveProperty(`hb-run|${today}`);

  // The same presses in one step see each other.
  store.setHabitState('hb-run', 'unknown');
  store.batch('Marked', () => marks.map(step));
  expect(store.data.habitEntries.map(({ state }) => state)).toEqual(
    marks.slice(-1).flatMap((mark) => mark?.[0] ?? []),
  );
});

test('marking a day before a habit began moves its beginning there, and clearing a day does not', () => {
  const store = makeStore({ habits: [makeHabit('Run', { createdAt: today })] });
  store.setHabitState('hb-run', 'unknown', '2026-03-01');
  expect(store.data.habits[0]?.createdAt).toBe(today);
  store.setHabitCount('hb-run', 1, '2026-03-02');
  expect(store.data.habits[0]?.createdAt).toBe('2026-03-02');

  store.skipHabit('hb-run', '2026-03-03');
  expect(store.habitRate('hb-run', 3)).toEqual({ hit: 1, of: 2 });
  expect(store.habitRate('hb-run', 1, '2026-03-03')).toBeNull();
  store.skipHabit('hb-run', '2026-03-03');
  expect(store.habitState('hb-run', '2026-03-03')).toBe('unknown');
});

test('a habit begins again where it did once a mistaken earlier mark is gone, or on the earliest that stays', () => {
  const store = makeStore({ habits: [makeHabit('Run', { createdAt: '2026-03-02' })] });
  const startAfter = (day: string, state: 'done' | 'missed' | 'unknown') => {
    store.setHabitState('hb-run', state, day);
    return store.data.habits[0]?.createdAt;
  };
  expect(startAfter('2026-02-10', 'done')).toBe('2026-02-10');
  expect(startAfter('2026-02-10', 'missed')).toBe('2026-02-10');
  expect(startAfter('2026-02-20', 'done')).toBe('2026-02-10');
  expect(startAfter(today, 'done')).toBe('2026-02-10');
  expect(startAfter('2026-02-10', 'unknown')).toBe('2026-02-20');
  expect(startAfter('2026-02-20', 'unknown')).toBe('2026-03-02');
  expect(startAfter(today, 'unknown')).toBe('2026-03-02');
});

test('a weekday that is added to a habit counts from then on, and leaves its streak', () => {
  const fixed = (...days: Weekday[]): HabitRecurrence => ({ kind: 'fixed', days });
  const monday = { date: '2026-03-02', state: 'done' as const, habitId: 'hb-run' };
  const store = makeStore({
    habits: [makeHabit('Run', { createdAt: '2026-02-20', recurrence: fixed(1) })],
    habitEntries: [monday, { ...monday, date: '2026-02-23' }],
  });
  const streakWith = (...days: Weekday[]) => {
    store.updateHabit('hb-run', { recurrence: fixed(...days) });
    return habitStreak(store.data, store.data.habits[0] as Habit);
  };
  expect([streakWith(1, 6), streakWith(6), streakWith(1, 6)]).toEqual([2, 2, 2]);
  expect(store.data.habits[0]?.daysSince).toEqual({ 6: today });
  setClock('2026-03-09T10:00:00.000Z');
  expect(streakWith(1, 6)).toBe(0);
  // The weeks without a weekday don't count against it when it is added again.
  streakWith(1);
  setClock('2026-03-17T10:00:00.000Z');
  for (const date of ['2026-03-09', '2026-03-16']) store.setHabitState('hb-run', 'done', date);
  expect([streakWith(1), streakWith(1, 6)]).toEqual([4, 4]);
});

test('a habit that gets weekdays instead of a number of times has not missed them before', () => {
  const quota: HabitRecurrence = { kind: 'quota', times: 2, per: 'week' };
  const store = makeStore({ habits: [makeHabit('Run', { createdAt: '2026-02-20', recurrence: quota })] });
  const stateAfter = (recurrence: HabitRecurrence) => {
    store.updateHabit('hb-run', { recurrence });
    return habitDayState(store.data, store.data.habits[0] as Habit, '2026-03-02');
  };
  expect(stateAfter({ kind: 'fixed', days: [1] })).toBe('off');
  setClock('2026-03-10T10:00:00.000Z');
  // A rule that is put back at once leaves everything as it was.
  const missed = () => habitDayState(store.data, store.data.habits[0] as Habit, '2026-03-09');
  expect([missed(), stateAfter(quota), stateAfter({ kind: 'fixed', days: [1] }), missed()]).toEqual([
    'missed',
    'off',
    'off',
    'missed',
  ]);
});

test.each(['graduateHabit', 'releaseHabit'] as const)(
  'a habit that is tracked again has missed nothing since %s',
  (leave) => {
    const paused = { pausedFrom: '2026-02-25', pausedUntil: '2026-02-26' };
    const store = makeStore({ habits: [makeHabit('Run', { createdAt: '2026-02-24', ...paused })] });
    const success = () => habitSuccessRatio(store.data, store.data.habits[0] as Habit, 90);
    for (const day of [
      '2026-02-24',
      '2026-02-27',
      '2026-02-28',
      '2026-03-01',
      '2026-03-02',
      '2026-03-03',
      today,
    ]) {
      store.setHabitState('hb-run', 'done', day);
    }
    const kept = success();
    store[leave]('hb-run');
    store.resumeHabit('hb-run');
    expect(store.data.habits[0]).toMatchObject({ status: 'tracking', ...paused });
    store[leave]('hb-run');
    setClock('2026-05-04T10:00:00.000Z');
    store.resumeHabit('hb-run');
    store.setHabitState('hb-run', 'done');
    expect([kept, success()]).toMatchObject([
      { hit: 7, of: 7 },
      { hit: 8, of: 8 },
    ]);
    // From then on it counts again.
    setClock('2026-05-07T10:00:00.000Z');
    store.setHabitState('hb-run', 'done');
    expect(success()).toMatchObject({ hit: 9, of: 11 });
  },
);

test('today is done once it has the times that a changed rule asks for, and earlier days stay', () => {
  const daily = (times: number): HabitRecurrence => ({
    kind: 'fixed',
    days: [0, 1, 2, 3, 4, 5, 6],
    timesPerDay: times,
  });
  const store = makeStore({ habits: [makeHabit('Water', { recurrence: daily(4) })] });
  store.setHabitCount('hb-water', 3, '2026-03-03');
  store.setHabitCount('hb-water', 3);
  const todayWith = (recurrence: HabitRecurrence) => {
    store.updateHabit('hb-water', { recurrence });
    return [store.habitState('hb-water'), habitEntryCount(store.data, store.data.habits[0] as Habit, today)];
  };
  expect([3, 6, 1, 4].map((times) => todayWith(daily(times)))).toEqual([
    ['done', 3],
    ['partial', 3],
    ['done', 3],
    ['partial', 3],
  ]);
  expect(todayWith({ kind: 'limit', atMost: 2, per: 'day' })).toEqual(['partial', 3]);
  expect(store.habitState('hb-water', '2026-03-03')).toBe('partial');
  // Nothing is marked that wasn't.
  store.setHabitState('hb-water', 'skipped');
  expect(todayWith(daily(2))).toEqual(['skipped', 0]);
});

test('a deleted habit comes back with its marks', () => {
  const store = makeStore({ habits: [makeHabit('Run'), makeHabit('Read')] });
  for (const id of ['hb-run', 'hb-read']) store.setHabitState(id, 'done');
  store.deleteHabit('hb-run');
  expect(store.data.habitEntries.map((entry) => entry.habitId)).toEqual(['hb-read']);
  expect(store.data.tombs).toHaveProperty(`hb-run|${today}`);
  expect(store.undo()).toBe('Deleted the habit');
  expect(store.isHabitMarked('hb-run')).toBe(true);
  expect(store.data.tombs).toEqual({});
  expect(store.data.habits).toHaveLength(2);
});

test('the number of times a week follows the rule', () => {
  const store = makeStore();
  const habit = store.addHabit('  ', { recurrence: { kind: 'quota', times: 3, per: 'week' } });
  expect(habit).toMatchObject({ label: 'New habit', letter: 'N', timesPerWeek: 3 });
  const timesFor = (recurrence: HabitRecurrence) => {
    store.updateHabit(habit.id, { recurrence, impact: 'high' });
    return store.data.habits[0]?.timesPerWeek;
  };
  expect(timesFor({ kind: 'quota', times: 8, per: 'month' })).toBe(2);
  expect(timesFor({ kind: 'quota', times: 1, per: 'month' })).toBe(1);
  expect(timesFor({ kind: 'fixed', days: [1, 2, 3, 4, 5] })).toBe(5);
  expect(store.data.habits[0]?.priority).toBe('high');
  expect(store.addHabit('🏃 run').letter).toBe('🏃');
});

test('a habit is in the space of its board, and stays there when it is taken off', () => {
  const store = makeStore({
    spaces: [{ id: 'sp-club', name: 'Club', hue: 0, order: 0, createdAt: '' }],
    lists: [makeList('Rowing', { spaceId: 'sp-club' })],
    habits: [makeHabit('Run', { spaceId: 'sp-work' })],
  });
  const space = () => store.data.habits.map((habit) => spaceOfThing(store.data, { habit }));
  store.setHabitBoard('hb-run', 'list', 'l-rowing');
  expect(space()).toEqual(['sp-club']);
  store.setHabitBoard('hb-run');
  expect(space()).toEqual(['sp-club']);
});

test('a habit takes the pillars of its board and leaves its column', () => {
  const store = makeStore({
    goals: [makeGoal('Move', { pillarId: 'p-home' })],
    lists: [makeList('Plain'), makeList('Garden', { pillarId: 'p-work', pillarIds: ['p-work', 'p-home'] })],
    habits: [makeHabit('Run', { laneId: 'ln-1', bandId: 'ln-2' })],
  });
  const habit = () => store.data.habits[0];
  store.moveHabitToBoard('hb-run', 'list', 'l-gone');
  expect(habit()?.laneId).toBe('ln-1');
  store.setHabitBoard('hb-run', 'goal', 'g-move');
  expect(habit()).toMatchObject({ goalId: 'g-move', pillarIds: ['p-home'], laneId: null, bandId: null });
  store.moveHabitToBoard('hb-run', 'list', 'l-plain');
  expect(habit()).toMatchObject({ goalId: null, listId: 'l-plain', pillarIds: ['p-home'] });
  store.moveHabitToBoard('hb-run', 'list', 'l-garden');
  expect(habit()).toMatchObject({ pillarId: 'p-work', pillarIds: ['p-work', 'p-home'] });
  store.setHabitHome('hb-run', 'goal', 'g-move');
  expect(habit()).toMatchObject({ goalId: 'g-move', projectId: null, pillarId: 'p-home' });

  const { revision } = store;
  store.setHabitLane('hb-run', null);
  expect(store.revision).toBe(revision);
});
