/*
 * Checks the list of important things ahead: pinned tasks, events and milestones, and the dates of
 * goals. One plan mixes entries that belong in the window with near misses that each break one
 * rule. The list is then compared by kind, title and date, and once more for which dates are
 * deadlines.
 */
import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeEvent, makeGoal, makePlan, makeTask } from '#kit/plans.ts';
import type { Goal } from '#plan/document/goal-types.ts';
import { comingUpItems } from './coming-up-items.ts';

beforeEach(() => setClock('2026-03-04T12:00:00Z'));

const pinned = (title: string, fields: object) => makeTask(title, { starred: true, ...fields });
const goal = (title: string, targetDate: string, fields: Partial<Goal> = {}) =>
  makeGoal(title, { targetDate, ...fields });

test('pinned things and the dates of goals after a day are listed once each, the next first', () => {
  const plan = makePlan({
    calendar: {
      connectedAs: null,
      lastSyncedAt: null,
      lastError: null,
      sources: [{ id: 'home', name: 'Home', hue: 0, enabled: true }],
    },
    settings: { pinnedEvents: ['ev-concert', 'ev-far'], hiddenEvents: [] },
    tasks: [
      pinned('On the day itself', { scheduledFor: '2026-03-04', deadline: '2026-03-06' }),
      pinned('Planned', { scheduledFor: '2026-03-05', deadline: '2026-03-06' }),
      pinned('Due', { scheduledFor: '2026-03-03', deadline: '2026-03-11' }),
      pinned('Too far', { scheduledFor: '2026-03-12' }),
      pinned('Done', { scheduledFor: '2026-03-06', status: 'done' }),
      makeTask('Not pinned', { scheduledFor: '2026-03-06' }),
    ],
    events: [
      makeEvent('Concert', '2026-03-07'),
      makeEvent('Far', '2026-03-20'),
      makeEvent('Not pinned', '2026-03-07'),
    ],
    goals: [
      goal('Swim', '2026-03-07', {
        milestones: [
          { id: 'm1', title: 'A length', date: '2026-03-06', value: null, done: false },
          { id: 'm2', title: 'Not pinned', date: '2026-03-06', value: null, done: false },
        ],
        pinnedMilestones: ['m1'],
      }),
      goal('Kept up', '2026-03-07', { status: 'maintaining' }),
      goal('Let go', '2026-03-07', { status: 'released' }),
    ],
  });
  // The window leaves out the 4th and includes the 11th. Without a fourth argument, the 4th is
  // also the only day being planned, so a task on it is dropped even though its deadline on the
  // 6th lies in the window.
  const items = comingUpItems(plan, '2026-03-04', '2026-03-11');
  // A planned day in the window wins over the deadline, so one task shows the 5th and not the 6th.
  // The task planned for the 3rd lies before the window and falls back to its deadline. On the
  // 7th, equal dates are ordered by title. A goal that is being maintained doesn't list its own
  // date.
  expect(items.map(({ kind, title, date }) => [kind, title, date])).toEqual([
    ['task', 'Planned', '2026-03-05'],
    ['milestone', 'A length', '2026-03-06'],
    ['event', 'Concert', '2026-03-07'],
    ['goal', 'Swim', '2026-03-07'],
    ['task', 'Due', '2026-03-11'],
  ]);
  // Entries that aren't tasks give false as well, so the single true marks the task listed by its
  // deadline.
  expect(items.map((item) => item.kind === 'task' && item.isDeadline)).toEqual([
    false,
    false,
    false,
    false,
    true,
  ]);
});
