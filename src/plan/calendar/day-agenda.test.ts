import { expect, test } from 'vitest';
import { setClockPrefs } from '#foundation/dates.ts';
import { makeEvent, makeHabit, makeList, makePlan, makeTask } from '#kit/plans.ts';
import { dayAgendaItems } from './day-agenda.ts';

const [monday, tuesday] = ['2024-05-13', '2024-05-14'] as const;

const home = { id: 'home', name: 'Family', hue: 140, enabled: true, writable: false };
const calendar = { connectedAs: null, lastSyncedAt: null, lastError: null, sources: [home] };
const allDay = { start: null, end: null, allDay: true };
const today = { scheduledFor: monday };

test('a day holds its events, tasks and habits: what has a time first, then the rest by name', () => {
  setClockPrefs('UTC');
  const plan = makePlan({
    calendar,
    lists: [makeList('Inbox', { isInbox: true }), makeList('House'), makeList('Secret', { secluded: true })],
    events: [
      makeEvent('Dinner', monday, { start: '18:00', end: '19:00' }),
      makeEvent('Trip', monday, { ...allDay, id: `trip::${monday}` }),
    ],
    tasks: [
      makeTask('Wash up', { ...today, listId: 'l-house' }),
      makeTask('Call', { ...today, scheduledStart: '09:30', status: 'done' }),
      makeTask('Let go', { ...today, status: 'released' }),
      makeTask('Present', { ...today, listId: 'l-secret' }),
    ],
    habits: [
      makeHabit('Run', { at: '06:00', planTimes: { [monday]: '07:00' } }),
      makeHabit('Moved', { at: '06:00', planTimes: { [monday]: '' } }),
      makeHabit('Read'),
      makeHabit('Skipped'),
      makeHabit('Paused', { pausedFrom: monday, pausedUntil: tuesday }),
    ],
    habitEntries: [{ habitId: 'hb-skipped', date: monday, state: 'skipped', markedAt: '' }],
  });
  const items = dayAgendaItems(plan, monday);
  expect(items.map(({ at = '', title, where }) => `${at} ${title} · ${where}`.trim())).toEqual([
    '07:00 Run · Habit',
    '09:30 Call · undefined',
    '18:00 Dinner · Family',
    'Read · Habit',
    'Trip · Family',
    'Wash up · House',
  ]);
  expect(items.filter(({ done }) => done).map(({ title }) => title)).toEqual(['Call']);

  plan.settings.calendarTasks = false;
  expect(dayAgendaItems(plan, monday).map(({ kind }) => kind)).not.toContain('task');
});

test('the calendar keeps what was done on an archived list, but none of its open tasks', () => {
  setClockPrefs('UTC');
  const task = (title: string, listId: string, status: 'open' | 'done' = 'open') =>
    makeTask(title, { ...today, listId, status, scheduledStart: '09:00' });
  const plan = makePlan({
    lists: [
      makeList('Old job', { archivedAt: '2024-05-01T08:00:00Z' }),
      makeList('Dreams', { someday: true }),
    ],
    tasks: [
      task('Hand in keys', 'l-old-job', 'done'),
      task('Call boss', 'l-old-job'),
      task('Sail', 'l-dreams'),
    ],
  });
  expect(dayAgendaItems(plan, monday).map(({ title }) => title)).toEqual(['Hand in keys']);
});
