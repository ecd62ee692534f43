import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeHabit, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import { homeSummary } from './home-summary.ts';

const wednesday = '2026-03-04';
const on = (title: string, scheduledFor: string | null) => makeTask(title, { scheduledFor });

function said(plan: ReturnType<typeof makePlan>, day: string, minute: number): string[] {
  return homeSummary(plan, day, minute).short.map(({ title, facts, hot, planned }) => {
    const words = facts.map(({ text, late }) => (late ? `${text}!` : text)).join(', ');
    return `${hot ? '> ' : ''}${title}${planned ? ' (planned)' : ''}: ${words}`;
  });
}

test('tells what to plan next, and what state it is in', () => {
  setClock(`${wednesday}T09:00:00Z`);
  const plan = makePlan({
    tasks: [
      on('Today', wednesday),
      on('Friday', '2026-03-06'),
      on('Monday', '2026-03-02'),
      on('Last week', '2026-02-27'),
      on('Next week', '2026-03-10'),
      on('Some day', null),
    ],
    habits: [makeHabit('Run'), makeHabit('Swim', { pausedFrom: wednesday, pausedUntil: '2026-03-05' })],
    goals: [
      makeGoal('Book', {
        milestones: [
          { id: 'm1', title: 'Outline', date: '2026-03-02', done: false, value: null },
          { id: 'm2', title: 'Draft', date: '2026-03-20', done: false, value: null },
          { id: 'm3', title: 'Title', date: '2026-03-05', done: true, value: null },
        ],
      }),
    ],
    settings: { plannedWeeks: ['2026-03-02'] },
  });
  const month = 'This month: 2 milestones, Draft by Mar 20';
  expect(said(plan, wednesday, 9 * 60)).toEqual([
    '> Today: 1 task, 2 overdue!, 1 habit',
    'This week (planned): 2 tasks, 1 overdue!',
    month,
  ]);
  // In the evening, or once today is planned, it is about tomorrow.
  plan.settings.plannedDays = [wednesday, '2026-03-05'];
  expect(said(plan, wednesday, 9 * 60)[0]).toBe('Tomorrow (planned): 0 tasks, 1 habit');
  expect(said(plan, wednesday, 17 * 60)[2]).toBe(`> ${month}`);
  // On the weekend, the next week is the one to plan. Nothing in it can be overdue.
  setClock('2026-03-07T09:00:00Z');
  expect(said(plan, '2026-03-07', 9 * 60)[1]).toBe('Next week: 1 task');
});

test('counts goals, pillars and pictures for the long term', () => {
  const plan = makePlan({
    goals: [
      makeGoal('Book'),
      makeGoal('Some day', { status: 'dormant' }),
      makeGoal('Gone', { archivedAt: 'x' }),
    ],
    pillars: [makePillar('Work'), makePillar('Old', { archivedAt: 'x' })],
    pillarVisions: [
      { id: 'v', pillarId: 'p-work', title: 'Craft', description: '', order: 0, createdAt: 'x' },
      {
        id: 'w',
        pillarId: 'p-work',
        title: 'Off',
        description: '',
        order: 1,
        createdAt: 'x',
        showOnBoard: false,
      },
    ],
  });
  const counts = () => homeSummary(plan, wednesday, 0).long.map(({ count }) => count);
  expect(counts()).toEqual(['1 active', '1 pillar', '2 visions']);
  plan.settings.visionBoard = { hiddenStages: [] };
  expect(counts()[2]).toBe('3 visions');
});
