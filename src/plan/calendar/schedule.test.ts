import { afterEach, beforeEach, expect, test } from 'vitest';
import { setClockPrefs } from '#foundation/dates.ts';
import { makeEvent, makeHabit, makeList, makePlan, makeTask } from '#kit/plans.ts';
import { withViewScope } from '#plan/pages/page-dates.ts';
import { normalizeScheduleConfig, scheduleDayItems, scheduleDays, stepScheduleAnchor } from './schedule.ts';

const monday = '2024-05-13';

beforeEach(() => setClockPrefs('UTC'));
afterEach(() => setClockPrefs());

test('the stored settings of a schedule are turned into valid ones', () => {
  expect(normalizeScheduleConfig({})).toEqual({
    range: 'day',
    shape: 'agenda',
    sources: null,
    calendarsOff: [],
    withTasks: true,
    withHabits: true,
    weekends: true,
    limit: 8,
    startHour: 6,
    endHour: 22,
  });
  expect(normalizeScheduleConfig({ range: 'month', shape: 'grid', limit: 500 })).toMatchObject({
    shape: 'agenda',
    limit: 50,
  });
  expect(normalizeScheduleConfig({ range: 'week', shape: 'day', limit: 'few' })).toMatchObject({
    shape: 'grid',
    limit: 8,
  });
});

test.each([
  [9, 17, [9, 17]],
  [0, 0, [0, 2]],
  [20, 9, [20, 22]],
  [23, 23, [22, 24]],
  [null, 99, [0, 24]],
])('a grid from %s to %s has at least two hours', (startHour, endHour, hours) => {
  const settings = normalizeScheduleConfig({ startHour, endHour });
  expect([settings.startHour, settings.endHour]).toEqual(hours);
});

test.each([
  ['tomorrow', 'day'],
  ['nextWeek', 'week'],
  ['thisMonth', 'month'],
  [null, 'week'],
] as const)('on a page about %s a schedule that follows it shows a %s', (scope, range) => {
  expect(withViewScope(scope, () => normalizeScheduleConfig({ range: 'view' }).range)).toBe(range);
});

test('a schedule shows whole weeks, with or without weekends, and steps by what it shows', () => {
  setClockPrefs('UTC', '24h', 1);
  const shown = (range: 'week' | 'month', anchor: string, weekends = true) => {
    const days = scheduleDays({ range, weekends }, anchor);
    return [days.length, days[0], days.at(-1)];
  };
  expect(shown('week', '2024-05-15')).toEqual([7, monday, '2024-05-19']);
  expect(shown('week', '2024-05-15', false)).toEqual([5, monday, '2024-05-17']);
  expect(shown('month', '2021-02-14')).toEqual([28, '2021-02-01', '2021-02-28']);
  expect(shown('month', '2024-06-30')).toEqual([35, '2024-05-27', '2024-06-30']);
  expect(stepScheduleAnchor({ range: 'day' }, monday, -1)).toBe('2024-05-12');
  expect(stepScheduleAnchor({ range: 'week' }, monday, 1)).toBe('2024-05-20');
  expect(stepScheduleAnchor({ range: 'month' }, '2023-12-31', 2)).toBe('2024-02-01');
});

test('a day of a schedule shows what its settings and its page allow, beginning with what has no time', () => {
  const source = (id: string, fields = {}) => ({
    id,
    name: id,
    hue: 10,
    enabled: true,
    writable: false,
    ...fields,
  });
  const plan = makePlan({
    calendar: {
      connectedAs: null,
      lastSyncedAt: null,
      lastError: null,
      sources: [
        source('home'),
        source('work', { showIn: { today: false } }),
        source('off', { enabled: false }),
      ],
    },
    lists: [makeList('Inbox', { isInbox: true }), makeList('Secret', { secluded: true })],
    events: [
      makeEvent('Dinner', monday, { start: '18:00', end: '19:00' }),
      makeEvent('Fair', monday, { start: null, end: null, allDay: true }),
      makeEvent('Stand-up', monday, { sourceId: 'work' }),
      makeEvent('Unseen', monday, { sourceId: 'off' }),
    ],
    tasks: [
      makeTask('Call', { scheduledFor: monday, scheduledStart: '11:00', status: 'done' }),
      makeTask('Wash up', { scheduledFor: monday }),
      makeTask('Let go', { scheduledFor: monday, status: 'released' }),
      makeTask('Present', { scheduledFor: monday, listId: 'l-secret' }),
    ],
    habits: [makeHabit('Run', { at: '07:00' }), makeHabit('Skipped')],
    habitEntries: [{ habitId: 'hb-skipped', date: monday, state: 'skipped', markedAt: '' }],
  });
  const shown = (config = {}, view?: string) =>
    scheduleDayItems(plan, normalizeScheduleConfig(config), monday, { view, place: 'calendar' }).map(
      ({ title, when }) => `${title}: ${when}`,
    );
  expect(shown()).toEqual([
    'Fair: all day',
    'Wash up: no time',
    'Run: 7 AM',
    'Stand-up: 9 AM–10 AM',
    'Call: 11 AM',
    'Dinner: 6 PM–7 PM',
  ]);
  expect(shown({ withTasks: false, withHabits: false }, 'today')).toEqual([
    'Fair: all day',
    'Dinner: 6 PM–7 PM',
  ]);
  expect(shown({ sources: ['work'], withTasks: false, withHabits: false })).toEqual(['Stand-up: 9 AM–10 AM']);
});
