import { beforeEach, expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makeGoal, makeList, makePlan, makeTask } from '#kit/plans.ts';
import type { PlanViewConfig } from '#plan/document/settings-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { planViewConfig } from './planner-choices.ts';
import { ageWords, dayPlanOf, type OfferedTask, passesPlanView, rankSuggestions } from './suggestions.ts';

// A Monday.
beforeEach(() => setClock('2026-03-16T10:00:00Z'));

const told = (offered: readonly OfferedTask[]) => offered.map(({ task, why }) => `${task.title}: ${why}`);

test('an age is told in the unit that a person would use', () => {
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

test('what is most fitting is suggested first: the recent, the next deadline, the weighty, the new, the old', () => {
  const plan = makePlan({
    tasks: [
      made('Old', '2025-03-01'),
      made('Long left', '2025-12-01', on('2026-03-03')),
      made('Left', '2025-12-01', on('2026-03-08')),
      made('New', '2026-03-16'),
      made('Newish', '2026-03-09'),
      made('Weighty', '2026-01-01', on('2026-03-23', { impact: 'high' })),
      made('Due later', '2026-01-01', { deadline: '2026-03-19' }),
      made('Due', '2026-01-01', on('2026-03-30', { deadline: '2026-03-16' })),
      made('Yesterday', '2026-01-01', on('2026-03-15')),
      made('A week left', '2026-01-01', on('2026-03-09')),
      // None of these could be put on the day, or should be.
      made('Ahead', '2026-03-16', on('2026-03-23', { deadline: '2026-03-20' })),
      made('On the day', '2026-03-16', on('2026-03-16')),
      made('Resting', '2026-03-16', { reviewOff: true }),
      made('Done', '2026-03-16', { status: 'done' }),
    ],
  });
  expect(told(rankSuggestions(plan))).toEqual([
    'Yesterday: From yesterday',
    'A week left: Overdue · 7 days',
    'Due: Due today',
    'Due later: Due Thu',
    'Weighty: High impact',
    'New: New · no date',
    'Newish: No date · 7 days',
    'Left: Overdue · 8 days',
    'Long left: Overdue · 13 days',
    'Old: No date · 1 year',
  ]);
});

test('while a later day is planned, reasons are told as of today', () => {
  const plan = makePlan({
    tasks: [
      made('Left', '2026-03-01', on('2026-03-16')),
      made('New', '2026-03-16'),
      made('Due', '2026-03-01', { deadline: '2026-03-17' }),
    ],
  });
  expect(told(rankSuggestions(plan, '2026-03-17'))).toEqual([
    'Left: From today',
    'Due: Due Tue',
    'New: New · no date',
  ]);
});

test('a plan view draws from the chosen boards and pillars, and never from a secluded list', () => {
  const plan = makePlan({
    lists: [makeList('Work'), makeList('Apart', { secluded: true })],
    goals: [makeGoal('Run', { pillarId: 'p-body' })],
  });
  const config: PlanViewConfig = planViewConfig(plan, 'today');
  const passes = (change: Partial<PlanViewConfig>, fields: Partial<Task>) =>
    passesPlanView(plan, { ...config, ...change }, makeTask('Task', fields));
  expect(passes({}, { listId: 'l-work' })).toBe(true);
  expect(passes({}, { listId: 'l-apart' })).toBe(false);
  expect(passes({ boards: 'pick', boardIds: ['l-work'] }, { listId: 'l-work' })).toBe(true);
  expect(passes({ boards: 'pick', boardIds: ['l-work'] }, { listId: '' })).toBe(false);
  expect(passes({ pillarIds: ['p-body'] }, { goalId: 'g-run' })).toBe(true);
  expect(passes({ pillarIds: ['p-body'] }, { pillarId: 'p-home' })).toBe(false);
});

test('a task is offered for a day in one place only, and as the person set it', () => {
  const plan = makePlan({
    lists: [makeList('Work'), makeList('Home')],
    tasks: [
      made('Standup', '2026-03-01', on('2026-03-16', { listId: 'l-work' })),
      made('Dishes', '2026-03-01', on('2026-03-16', { listId: 'l-home' })),
      made('Left', '2026-03-01', on('2026-03-12', { listId: 'l-work' })),
      made('Left last', '2026-03-01', on('2026-03-13', { listId: 'l-work' })),
      made('Weighty', '2026-03-01', on('2026-03-20', { listId: 'l-work', impact: 'high' })),
      made('Undated', '2026-03-15', { listId: 'l-work' }),
      made('Resting', '2026-03-01', { listId: 'l-work', reviewOff: true }),
    ],
  });
  const planned = (change: Partial<PlanViewConfig> = {}) => {
    const config = { ...planViewConfig(plan, 'today'), ...change };
    const { day, overdue, suggested } = dayPlanOf(plan, config, '2026-03-16');
    return [day.map(({ title }) => title), told(overdue), told(suggested)];
  };
  const overdue = ['Left last: Overdue · 3 days', 'Left: Overdue · 4 days'];
  expect(planned()).toEqual([
    ['Standup', 'Dishes'],
    overdue,
    ['Weighty: High impact', 'Undated: No date · 1 day'],
  ]);
  const picked: Partial<PlanViewConfig> = { boards: 'pick', boardIds: ['l-home'] };
  expect(planned({ ...picked, todayShows: 'sources', someday: true })).toEqual([['Dishes'], [], []]);
  expect(planned({ overdue: false, noDate: false, suggested: false, someday: true })).toEqual([
    ['Standup', 'Dishes'],
    [],
    ['Resting: Someday'],
  ]);
});
