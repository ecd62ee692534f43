/*
 * Checks the ranking of tasks to focus on and the list of what else takes time on a day. Both
 * tests use one fixed day and count time in minutes after midnight, so `ten` is 600.
 */
import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makePlan, makeTask } from '#kit/plans.ts';
import { busyItems, focusCandidates } from './focus-picks.ts';

const today = '2026-03-04';
const ten = 10 * 60;

test('offers what is on now, then what is pinned, due, left over and planned', () => {
  setClock(`${today}T10:00:00Z`);
  const onDay = (title: string, fields = {}) => makeTask(title, { scheduledFor: today, ...fields });
  const plan = makePlan({
    tasks: [
      onDay('Read', { shortlisted: true }),
      makeTask('Old', { scheduledFor: '2026-03-01' }),
      onDay('Tax', { deadline: today }),
      onDay('Fees', { deadline: '2026-03-01', order: 1 }),
      makeTask('Old star', { scheduledFor: '2026-03-01', starred: true }),
      onDay('Star', { starred: true }),
      onDay('Call', { scheduledStart: '10:00', estimateMin: 45 }),
      onDay('Done', { status: 'done', scheduledStart: '10:00' }),
    ],
  });
  const offered = (now: number, passed: string[] = [], count = 9) =>
    focusCandidates(plan, today, now, new Set(passed), count).map(({ task, tag }) => `${task.title}: ${tag}`);
  // Fees was due days ago but is planned for today, so it is tagged like Tax, not as overdue. Old
  // star comes after Star because a pinned leftover ranks 1.5 and a pinned task of the day 1.
  expect(offered(ten)).toEqual([
    'Call: Now',
    'Star: Priority Pin',
    'Old star: Priority Pin',
    'Tax: Due today',
    'Fees: Due today',
    'Old: Overdue',
    'Read: Planned',
  ]);
  // Skipped tasks are removed before the count is applied, so the next best one still fills the
  // single place.
  expect(offered(ten, ['t-call', 't-star'], 1)).toEqual(['Old star: Priority Pin']);
  // The task counts as on now from half an hour before it begins until it is over.
  const isNow = [569, 570, 644, 645].map((minute) => offered(minute).includes('Call: Now'));
  // Call starts at 600 and takes 45 minutes, so it is on now from 570 up to, but not including,
  // 645.
  expect(isNow).toEqual([false, true, true, false]);
});

test('knows what else takes time on a day', () => {
  const plan = makePlan({
    calendar: {
      sources: [{ id: 'home', name: 'Home', enabled: true, hue: 0 }],
      connectedAs: null,
      lastSyncedAt: null,
      lastError: null,
    },
    events: [
      makeEvent('Meeting', today, { start: '10:30', end: '11:00' }),
      makeEvent('Party', today, { start: '22:00', end: '00:00' }),
      makeEvent('Free', today, { start: '10:00', free: true }),
      makeEvent('Birthday', today, { allDay: true }),
    ],
    tasks: [
      makeTask('Quick', { scheduledFor: today, scheduledStart: '10:00', estimateMin: 5 }),
      makeTask('Focused', { scheduledFor: today, scheduledStart: '10:00' }),
    ],
  });
  // Quick is estimated at 5 minutes but takes up the minimum of 15. Party ends at midnight, which
  // is read as minute 1440, not 0.
  expect(busyItems(plan, today, ten, 24 * 60, 't-focused')).toMatchObject([
    { title: 'Quick', start: ten, end: ten + 15 },
    { title: 'Meeting', start: 630, end: 660 },
    { title: 'Party', end: 24 * 60 },
  ]);
  // Items that only touch the window do not count: Quick ends at 615 and Meeting starts at 630.
  expect(busyItems(plan, today, 615, 630, 't-focused')).toEqual([]);
});
