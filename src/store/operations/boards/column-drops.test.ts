import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeList, makePillar, makeTask } from '#kit/plans.ts';
import { makeStore } from '#kit/stores.ts';
import type { Task } from '#plan/document/task-types.ts';
import type { TaskMove } from '#plan/tasks/task-move.ts';

beforeEach(() => setClock('2026-03-04T10:00:00.000Z'));

const tomorrowOrLater = { scheduledFor: '2026-03-05', keepFrom: '2026-03-05', keepTo: '2026-03-11' };
const thisWeek = { scheduledFor: '2026-03-04', keepInWeek: '2026-03-02' };
const dueSoon = { deadline: '2026-03-04', keepDeadlineFrom: '2026-03-04', keepDeadlineTo: '2026-03-08' };

test.each<[string, Partial<Task>, Omit<TaskMove, 'label'>, Partial<Task>]>([
  ['dates a task', {}, tomorrowOrLater, { scheduledFor: '2026-03-05' }],
  [
    'keeps a day in its range',
    { scheduledFor: '2026-03-07' },
    tomorrowOrLater,
    { scheduledFor: '2026-03-07' },
  ],
  ['replaces a later day', { scheduledFor: '2026-03-12' }, tomorrowOrLater, { scheduledFor: '2026-03-05' }],
  [
    'keeps the last day of its week',
    { scheduledFor: '2026-03-08' },
    thisWeek,
    { scheduledFor: '2026-03-08' },
  ],
  [
    'replaces a day of the next week',
    { scheduledFor: '2026-03-09' },
    thisWeek,
    { scheduledFor: '2026-03-04' },
  ],
  [
    'takes day, time and short list off',
    { scheduledFor: '2026-03-04', scheduledStart: '09:00', shortlisted: true },
    { scheduledFor: null },
    { scheduledFor: null, scheduledStart: null, shortlisted: false },
  ],
  [
    'keeps the time on another day',
    { scheduledFor: '2026-03-04', scheduledStart: '09:00' },
    { scheduledFor: '2026-03-06' },
    { scheduledStart: '09:00' },
  ],
  [
    'dates a task for its new time',
    {},
    { startTime: '15:00' },
    { scheduledFor: '2026-03-04', scheduledStart: '15:00' },
  ],
  ['keeps a deadline in its range', { deadline: '2026-03-08' }, dueSoon, { deadline: '2026-03-08' }],
  [
    'takes a deadline off with its time',
    { deadline: '2026-03-08', deadlineTime: '12:00' },
    { deadline: null },
    { deadline: null, deadlineTime: null },
  ],
  [
    'makes its pillar the main one',
    { pillarIds: ['p-home', 'p-body'] },
    { pillarId: 'p-work' },
    { pillarId: 'p-work', pillarIds: ['p-work', 'p-home', 'p-body'] },
  ],
  [
    'takes the day off and leaves the short list once',
    { scheduledFor: '2026-03-04', shortlisted: true },
    { scheduledFor: null, shortlisted: false },
    { scheduledFor: null, shortlisted: false },
  ],
  [
    'to the list on which the task is already keeps its goal',
    { goalId: 'g-learn' },
    { listId: 'l-inbox', status: 'done' },
    { goalId: 'g-learn', status: 'done' },
  ],
  [
    'releases a task',
    {},
    { status: 'released' },
    { status: 'released', releasedReason: 'Moved here on a list' },
  ],
  [
    'opens a released task',
    { status: 'released', releasedAt: '2026-03-01T10:00:00.000Z' },
    { status: 'open' },
    { status: 'open', releasedAt: null },
  ],
  [
    'opens a done task',
    { status: 'done', doneAt: '2026-03-01T10:00:00.000Z' },
    { status: 'open' },
    { status: 'open', doneAt: null },
  ],
])('a move %s', (_, fields, move, moved) => {
  const store = makeStore({ tasks: [makeTask('Read', fields)], pillars: [makePillar('Work')] });
  store.applyMove('t-read', { label: 'Moved', ...move });
  expect(store.data.tasks[0]).toMatchObject(moved);
});

test.each([
  ['16:00', '16:30'],
  ['16:45', '16:45'],
])('in an evening from 16:30 on, a task at %s that is moved there is at %s', (scheduledStart, moved) => {
  const store = makeStore({
    tasks: [makeTask('Read', { scheduledFor: '2026-03-04', scheduledStart })],
    settings: { dayTimes: { morning: '09:00', afternoon: '13:00', evening: '16:30' } } as never,
  });
  store.applyMove('t-read', { label: 'Set it for the evening', startTime: '16:30' });
  expect(store.data.tasks[0]?.scheduledStart).toBe(moved);
});

test('all that a move does is one step to undo', () => {
  const store = makeStore({
    tasks: [makeTask('Read')],
    goals: [makeGoal('Learn')],
    lists: [makeList('Inbox', { isInbox: true }), makeList('Study')],
  });
  const before = structuredClone(store.data.tasks[0]);
  const move: TaskMove = {
    label: 'Moved to Study',
    listId: 'l-study',
    goalId: 'g-learn',
    scheduledFor: '2026-03-04',
    shortlisted: true,
    addTag: 'Books',
    impact: 'high',
    status: 'done',
  };
  store.applyMove('t-read', move);
  const { label: _, addTag, ...fields } = move;
  expect(store.data.tasks[0]).toMatchObject({ ...fields, tags: ['books'] });
  expect(store.undo()).toBe('Moved to Study');
  expect(store.data.tasks[0]).toMatchObject({ ...before });
  expect(store.canUndo).toBe(false);
});
