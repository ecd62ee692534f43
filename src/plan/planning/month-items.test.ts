import { expect, test } from 'vitest';
import { makeEvent, makeGoal, makePlan, makeTask } from '#kit/plans.ts';
import { withSpace } from '#plan/lists/current-space.ts';
import { comingUpItems } from './coming-up-items.ts';
import { dayMarks, goalMarksBetween, shownEventsOf } from './day-items.ts';
import { type MonthFilter, monthDayItems, monthMarks } from './month-items.ts';

const day = '2026-01-07';
const plan = makePlan({
  tasks: [
    makeTask('Plain', { scheduledFor: day, scheduledStart: '08:00' }),
    makeTask('Starred', { scheduledFor: day, scheduledStart: '09:00', starred: true }),
    makeTask('Due', { scheduledFor: day, deadline: day, starred: true }),
    makeTask('Done', { scheduledFor: day, status: 'done' }),
  ],
  events: [
    makeEvent('Holiday', day, { allDay: true }),
    makeEvent('Call', day, { start: '10:00', end: '11:00' }),
    makeEvent('Flight', day, { start: '12:00', end: '14:00' }),
  ],
  goals: [
    makeGoal('Sail', {
      targetDate: day,
      milestones: [{ id: 'm', title: 'Licence', date: day, value: null, done: false }],
      pinnedMilestones: ['m'],
    }),
    makeGoal('Old', { targetDate: day, archivedAt: '2026-01-01T00:00:00.000Z' }),
  ],
  calendar: {
    connectedAs: null,
    sources: [{ id: 'home', name: 'Home', hue: 0, enabled: true }],
    lastSyncedAt: null,
    lastError: null,
  },
  settings: { pinnedEvents: ['ev-flight'] },
});
const usual: MonthFilter = { events: 'key', tasks: 'key', goals: 'both', habits: 'none', deadlines: true };
const shown = (change: Partial<MonthFilter> = {}) => {
  const filter = { ...usual, ...change };
  return monthDayItems(plan, day, monthMarks(plan, day, day, filter), filter).map(({ text }) => text);
};

test('a day of a month shows what matters, pinned things first, and each task once', () => {
  expect(shown()).toEqual(['Licence', 'Due', 'Starred', '12 PM Flight', 'Holiday', 'Sail']);
  expect(shown({ events: 'none', goals: 'pinned', tasks: 'all', deadlines: false })).toEqual([
    'Licence',
    'Due',
    'Starred',
    'Plain',
  ]);
  expect(shown({ events: 'all', goals: 'none', tasks: 'none', deadlines: false })).toEqual([
    '12 PM Flight',
    'Holiday',
    '10 AM Call',
  ]);
});

test('a day of a week is marked with the dates of goals and with pinned things', () => {
  expect(dayMarks(plan, day, goalMarksBetween(plan, day, day)).map(({ tip }) => tip)).toEqual([
    'Milestone: Licence (Sail)',
    'Priority Pin: Flight',
    'Priority Pin: Due',
    'Priority Pin: Starred',
    'Goal: Sail',
  ]);
});

test('no planner shows a calendar that is switched off in it, but all show the goals of every space', () => {
  const goals = plan.goals.map((goal) => ({ ...goal, spaceId: 'sp-club' }));
  const spaces = [{ id: 'sp-club', name: 'Club', hue: 0, order: 0, createdAt: '' }];
  const left = {
    ...plan,
    spaces,
    goals,
    settings: { ...plan.settings, planner: { calendarsOff: ['home'] } },
  };
  const filter: MonthFilter = { ...usual, events: 'all', tasks: 'none', deadlines: false };
  const seen = () => [
    monthDayItems(left, day, monthMarks(left, day, day, filter), filter).map(({ text }) => text),
    shownEventsOf(left, day).map(({ title }) => title),
    comingUpItems(left, '2026-01-06', day).map(({ title }) => title),
  ];
  expect(seen()).toEqual([['Licence', 'Sail'], [], ['Due', 'Licence', 'Sail', 'Starred']]);
  expect(withSpace('personal', seen)).toEqual(seen());
});
