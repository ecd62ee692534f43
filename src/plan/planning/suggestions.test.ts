import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeList, makePlan, makeTask } from '#kit/plans.ts';
import type { PlanDocument } from '#plan/document/plan-document.ts';
import type { PlanViewConfig } from '#plan/document/settings-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { planViewConfig } from './planner-prefs.ts';
import { ageWords, dayPlanOf, type OfferedTask } from './suggestions.ts';

// A Monday.
beforeEach(() => setClock('2026-03-16T10:00:00Z'));

const told = (offered: readonly OfferedTask[]) => offered.map(({ task, why }) => `${task.title}: ${why}`);

test('an age is given in the unit that a person would use', () => {
  expect([1, 13, 14, 59, 60, 364, 365, 548].map(ageWords)).toEqual([
    '1 day',
    '13 days',
    '2 weeks',
    '8 weeks',
    '2 months',
    '12 months',
    '1 year',
    '2 years',
  ]);
});

const made = (title: string, day: string, fields: Partial<Task> = {}) =>
  makeTask(title, { createdAt: `${day}T09:00:00.000Z`, ...fields });
const on = (scheduledFor: string, fields: Partial<Task> = {}) => ({ scheduledFor, ...fields });

/** What the planner shows of a day: its tasks, what was left over, and what else could be done. */
function planned(plan: PlanDocument, day: string, change: Partial<PlanViewConfig> = {}) {
  const shown = dayPlanOf(plan, { ...planViewConfig(plan, 'today'), ...change }, day);
  return [shown.day.map(({ title }) => title), told(shown.overdue), told(shown.suggested)];
}

test('the best matches are suggested first: the next deadline, then important, new and old tasks', () => {
  const plan = makePlan({
    tasks: [
      made('Old', '2025-03-01'),
      made('Left', '2025-12-01', on('2026-03-03')),
      made('New', '2026-03-16'),
      made('Newish', '2026-03-09'),
      made('No longer new', '2026-03-08'),
      made('Weighty', '2026-01-01', on('2026-03-23', { impact: 'high' })),
      made('Due later', '2026-01-01', { deadline: '2026-03-19' }),
      made('Due', '2026-01-01', on('2026-03-30', { deadline: '2026-03-16' })),
      made('Yesterday', '2026-01-01', on('2026-03-15', { impact: 'high' })),
      made('Planned', '2026-03-16', on('2026-03-16')),
      // None of these may be suggested for the day.
      made('Ahead', '2026-03-16', on('2026-03-23', { deadline: '2026-03-20' })),
      made('Resting', '2026-03-16', { reviewOff: true }),
      made('Done', '2026-03-16', { status: 'done' }),
    ],
  });
  expect(planned(plan, '2026-03-16')).toEqual([
    ['Planned'],
    ['Yesterday: From yesterday', 'Left: Overdue · 13 days'],
    [
      'Due: Due today',
      'Due later: Due Thu',
      'Weighty: High impact',
      'New: New · no date',
      'Newish: No date · 7 days',
      'No longer new: No date · 8 days',
      'Old: No date · 1 year',
    ],
  ]);
});

test('when a later day is planned, ages still count up to today', () => {
  const plan = makePlan({
    tasks: [
      made('Today', '2026-03-01', on('2026-03-16')),
      made('Sooner', '2026-03-01', on('2026-03-17')),
      made('Left', '2026-03-01', on('2026-03-15')),
      made('New', '2026-03-16'),
      made('Due', '2026-03-01', { deadline: '2026-03-18' }),
    ],
  });
  expect(planned(plan, '2026-03-18')).toEqual([
    [],
    ['Left: From yesterday'],
    ['Sooner: From today', 'Today: From today', 'Due: Due Wed', 'New: New · no date'],
  ]);
});

test('only what is due on the actual day is said to be due today', () => {
  const plan = makePlan({ tasks: [made('Due', '2026-03-01', { deadline: '2026-03-17' })] });
  const whyOn = (day: string) => planned(plan, day)[2]?.[0];
  expect([whyOn('2026-03-16'), whyOn('2026-03-17')]).toEqual(['Due: Due Tue', 'Due: Due tomorrow']);
  setClock('2026-03-17T10:00:00Z');
  expect(whyOn('2026-03-17')).toBe('Due: Due today');
});

test('a planner draws from the chosen boards and pillars, and never from a secluded list', () => {
  const plan = makePlan({
    lists: [makeList('Work'), makeList('Home'), makeList('Apart', { secluded: true })],
    goals: [makeGoal('Run', { pillarId: 'p-body' })],
    tasks: [
      made('Standup', '2026-03-01', on('2026-03-16', { listId: 'l-work' })),
      made('Dishes', '2026-03-01', on('2026-03-16', { listId: 'l-home' })),
      made('Secret', '2026-03-01', on('2026-03-16', { listId: 'l-apart' })),
      made('Left', '2026-03-01', on('2026-03-12', { listId: 'l-work' })),
      made('Race', '2026-03-15', { listId: 'l-home', goalId: 'g-run' }),
      made('Resting', '2026-03-01', { listId: 'l-home', reviewOff: true }),
      made('Weighty', '2026-03-01', on('2026-03-20', { listId: 'l-work', impact: 'high' })),
    ],
  });
  const day = '2026-03-16';
  const onDay = ['Standup', 'Dishes'];
  const race = 'Race: No date · 1 day';
  const left = 'Left: Overdue · 4 days';
  expect(planned(plan, day)).toEqual([onDay, [left], ['Weighty: High impact', race]]);
  expect(planned(plan, day, { pillarIds: ['p-body'] })).toEqual([onDay, [], [race]]);
  const home: Partial<PlanViewConfig> = { boards: 'pick', boardIds: ['l-home'], someday: true };
  expect(planned(plan, day, { ...home, todayShows: 'sources' })).toEqual([
    ['Dishes'],
    [],
    [race, 'Resting: Someday'],
  ]);
  expect(planned(plan, day, { overdue: false, noDate: false })).toEqual([
    onDay,
    [],
    ['Weighty: High impact'],
  ]);
  expect(planned(plan, day, { suggested: false })).toEqual([onDay, [left], [race]]);
});
