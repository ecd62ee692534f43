import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeHabit, makeList, makePlan, makeProject, makeTask } from '#kit/plans.ts';
import type { TaskWaiting } from '#plan/document/task-types.ts';
import { habitsUnder, pillarOfHabit } from '#plan/habits/habit-owners.ts';
import { planViewConfig } from '#plan/planning/planner-prefs.ts';
import { impactOf, impactRank, storedImpact } from './impact.ts';
import {
  ghostingTasks,
  openTasks,
  overdueCount,
  staleTasks,
  taskServes,
  taskStages,
  tasksOfDay,
  tasksOfWeek,
} from './task-queries.ts';

const titles = (tasks: readonly { title: string }[]) => tasks.map(({ title }) => title);

test('a place shows no tasks of archived lists, Someday lists or lists that are kept out of it', () => {
  const plan = makePlan({
    settings: { placeLists: { today: { mode: 'out', ids: ['l-work'] } } },
    lists: [
      makeList('Work'),
      makeList('Old', { archivedAt: '2026-01-01T00:00:00.000Z' }),
      makeList('Later', { someday: true }),
    ],
    tasks: [
      makeTask('At work', { listId: 'l-work' }),
      makeTask('Archived', { listId: 'l-old' }),
      makeTask('Some day', { listId: 'l-later' }),
      makeTask('Loose', { listId: '' }),
      makeTask('Done', { listId: '', status: 'done' }),
    ],
  });
  expect(titles(openTasks(plan))).toEqual(['At work', 'Loose']);
  expect(titles(openTasks(plan, 'today'))).toEqual(['Loose']);
});

test('a day lists timed tasks first, a week every task of its days', () => {
  const on = (scheduledFor: string, scheduledStart: string | null, order = 0) => ({
    scheduledFor,
    scheduledStart,
    order,
  });
  const tasks = [
    makeTask('Last', on('2026-04-16', null, 2)),
    makeTask('Any time', on('2026-04-16', null, 1)),
    makeTask('Noon', { ...on('2026-04-16', '12:00', 0), status: 'done' }),
    makeTask('Morning', on('2026-04-16', '08:30', 9)),
    makeTask('Sunday', on('2026-04-19', null)),
    makeTask('Next week', on('2026-04-20', null)),
  ];
  const plan = makePlan({ tasks });
  expect(titles(tasksOfDay(plan, '2026-04-16'))).toEqual(['Morning', 'Noon', 'Any time', 'Last']);
  expect(titles(tasksOfWeek(plan, '2026-04-13'))).toEqual(titles(tasks.slice(0, 5)));
});

test('tasks that have waited or been open for too long are found from the very day on which they reach the limit', () => {
  setClock('2026-04-16T12:00:00Z');
  const waiting = (since: string): TaskWaiting => ({
    person: 'Ada',
    since,
    nudgeOn: null,
    ghostAfterDays: 14,
  });
  const createdAt = (day: string) => `${day}T09:00:00.000Z`;
  const plan = makePlan({
    tasks: [
      makeTask('Answer', { kind: 'waiting', waiting: waiting('2026-04-02') }),
      makeTask('Fresh answer', { kind: 'waiting', waiting: waiting('2026-04-03') }),
      makeTask('Answer from nobody', { kind: 'waiting' }),
      makeTask('Two weeks old', { createdAt: createdAt('2026-04-02') }),
      makeTask('Older', { createdAt: createdAt('2026-04-01'), scheduledFor: '2026-04-15' }),
      makeTask('New', { createdAt: createdAt('2026-04-03'), scheduledFor: '2026-04-16' }),
      makeTask('Resting', {
        createdAt: createdAt('2026-04-03'),
        scheduledFor: '2026-04-01',
        reviewOff: true,
      }),
    ],
  });
  expect(titles(ghostingTasks(plan))).toEqual(['Answer']);
  expect(staleTasks(plan).map(({ task, days }) => [task.title, days])).toEqual([
    ['Older', 15],
    ['Two weeks old', 14],
  ]);
  expect(overdueCount(plan)).toBe(1);
});

test('the time of a task advances a goal, goes into upkeep, or serves nothing in particular', () => {
  const plan = makePlan({
    goals: [makeGoal('Marathon'), makeGoal('Stay fit', { status: 'maintaining' })],
    lists: [makeList('Running', { servesGoalId: 'g-marathon' }), makeList('Home', { pillarId: 'p-home' })],
  });
  const serves = (fields: object) => taskServes(plan, makeTask('x', fields));
  expect(serves({ listId: 'l-running' })).toBe('advancing');
  expect(serves({ goalId: 'g-stay-fit' })).toBe('upkeep');
  expect(serves({ pillarId: 'p-home' })).toBe('upkeep');
  expect(serves({ listId: 'l-home' })).toBe('unsorted');
  expect(serves({ goalId: 'g-gone' })).toBe('unsorted');
});

test('a habit has the pillar of its goal or project, even when that has none', () => {
  const plan = makePlan({
    goals: [makeGoal('Marathon')],
    projects: [makeProject('Garden')],
    habits: [
      makeHabit('Run', { goalId: 'g-marathon', pillarId: 'p-health', order: 2 }),
      makeHabit('Stretch', { goalId: 'g-marathon', order: 1 }),
      makeHabit('Smoke', { goalId: 'g-marathon', status: 'released' }),
    ],
  });
  const own = { goalId: 'g-gone', projectId: null, pillarId: 'p-health' };
  expect(pillarOfHabit(plan, { ...own, goalId: 'g-marathon' })).toBeNull();
  expect(pillarOfHabit(plan, { ...own, projectId: 'pr-garden' })).toBe('p-home');
  expect(pillarOfHabit(plan, own)).toBe('p-health');
  expect(habitsUnder(plan, 'goal', 'g-marathon').map(({ label }) => label)).toEqual(['Stretch', 'Run']);
});

test('impact is read from its older name when the newer one is missing', () => {
  expect(impactOf({ priority: 'medium' })).toBe('medium');
  expect(storedImpact({ impact: null, priority: 'high' })).toBeNull();
  expect([{ impact: 'high' as const }, { priority: 'medium' as const }, {}].map(impactRank)).toEqual([
    0, 1, 2,
  ]);
});

test('the settings shape statuses and planners', () => {
  const stages = [
    { id: 'b', label: 'B', hue: 0, order: 1 },
    { id: 'a', label: 'A', hue: 0, order: 0 },
  ];
  expect(taskStages(makePlan({ settings: { stages } })).map(({ id }) => id)).toEqual(['a', 'b']);
  expect(taskStages(makePlan({ settings: { stages: [] } }))).toHaveLength(5);

  const plan = makePlan({ settings: { planViews: { week: { overdue: false } } } });
  expect(planViewConfig(plan, 'week')).toMatchObject({ span: 'week', overdue: false, noDate: true });
  expect(planViewConfig(plan, 'today')).toMatchObject({ span: 'day', overdue: true });
});
