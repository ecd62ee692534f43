import { expect, onTestFinished, test } from 'vitest';
import { dateKeyOf, setClockPrefs } from '#foundation/dates.ts';
import { makeGoal, makeHabit, makeList, makePlan, makeProject, makeTask } from '#kit/plans.ts';
import { boardTimeline } from './goal-history.ts';

const mark = (habitId: string, date: string, state: 'done' | 'skipped' = 'done') => ({
  habitId,
  date,
  state,
});

const plan = makePlan({
  goals: [
    makeGoal('Sail', {
      createdAt: '2025-01-02',
      measureLog: [
        { at: '2025-02-01T08:00:00.000Z', value: 210, kind: 'quantity' },
        { at: '2025-02-03T08:00:00.000Z', value: 203.5, kind: 'quantity' },
      ],
    }),
    makeGoal('Sing', { createdAt: '2025-01-02' }),
  ],
  projects: [
    makeProject('Boat', {
      goalId: 'g-sail',
      status: 'done',
      createdAt: '2025-01-05',
      targetDate: '2025-02-20',
    }),
    makeProject('Raft', { goalId: 'g-sail', status: 'released', createdAt: '2025-01-04' }),
  ],
  lists: [
    makeList('Hull', { projectId: 'pr-boat' }),
    makeList('Course', { servesGoalId: 'g-sail' }),
    makeList('Diary', { servesGoalId: 'g-sail', secluded: true }),
  ],
  tasks: [
    makeTask('Learn knots', { goalId: 'g-sail', status: 'done', doneAt: '2025-03-01T10:00:00.000Z' }),
    makeTask('Paint', { listId: 'l-hull', status: 'done', doneAt: '2025-03-02T10:00:00.000Z' }),
    makeTask('Sit the exam', { listId: 'l-course', status: 'done', doneAt: '2025-03-02T11:00:00.000Z' }),
    makeTask('Confess', { listId: 'l-diary', status: 'done', doneAt: '2025-03-02T12:00:00.000Z' }),
    makeTask('Buy', {
      goalId: 'g-sail',
      status: 'released',
      releasedAt: '2025-03-03T10:00:00.000Z',
      releasedReason: 'Too dear',
    }),
    makeTask('Rest', { goalId: 'g-sail' }),
  ],
  habits: [
    makeHabit('Row', { goalId: 'g-sail', projectId: 'pr-boat' }),
    makeHabit('Swim', { goalId: 'g-sail' }),
    makeHabit('Dive', { goalId: 'g-sail', projectId: 'pr-boat', status: 'graduated' }),
  ],
  habitEntries: [
    mark('hb-row', '2025-03-04'),
    mark('hb-swim', '2025-03-04'),
    mark('hb-dive', '2025-03-04'),
    mark('hb-dive', '2025-03-05'),
    mark('hb-swim', '2025-03-06', 'skipped'),
  ],
});

const told = (kind: string, id: string) =>
  boardTimeline(plan, kind, id).map(({ at, text, detail }) =>
    [at.slice(0, 10), text, detail].filter(Boolean).join(' | '),
  );

test('a goal tells its story from the newest on: tasks, habits, projects and what was measured', () => {
  expect(told('goal', 'g-sail')).toEqual([
    '2025-03-04 | Kept 2 habits',
    '2025-03-03 | Buy | Set aside — Too dear',
    '2025-03-02 | Sit the exam',
    '2025-03-02 | Paint',
    '2025-03-01 | Learn knots',
    '2025-02-20 | Finished Boat',
    '2025-02-03 | Measure recorded at 203.5',
    '2025-02-01 | Measure recorded at 210',

    '2025-01-04 | Stopped Raft',
    '2025-01-02 | Set this goal',
  ]);
  expect(told('goal', 'g-sing')).toEqual(['2025-01-02 | Set this goal']);
});

test.each(['Pacific/Auckland', 'America/Los_Angeles'])(
  'days are those of the plan’s time zone, such as %s',
  (zone) => {
    setClockPrefs(zone);
    onTestFinished(() => setClockPrefs());
    const days = boardTimeline(plan, 'goal', 'g-sail').map(({ at }) => dateKeyOf(at));
    expect([days[0], days.at(-1)]).toEqual(['2025-03-04', '2025-01-02']);
  },
);

test('a project tells of its lists and of every habit that it had', () => {
  expect(told('project', 'pr-boat')).toEqual([
    '2025-03-05 | Kept a habit',
    '2025-03-04 | Kept 2 habits',
    '2025-03-02 | Paint',
    '2025-02-20 | Called it finished',
    '2025-01-05 | Started this project',
  ]);
  expect(told('list', 'l-hull')).toEqual([]);
});
