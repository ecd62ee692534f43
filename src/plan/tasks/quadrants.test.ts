import { expect, test } from 'vitest';
import { makeGoal, makeList, makePlan, makeProject, makeTask } from '#kit/plans.ts';
import { classifyTask, groupByQuadrant } from './quadrants.ts';

const day = '2026-03-10';
const plan = makePlan({
  goals: [
    makeGoal('Run', { targetDate: '2026-03-09' }),
    makeGoal('Sail', { status: 'dormant' }),
    makeGoal('Rest', { status: 'maintaining', targetDate: '2026-04-30' }),
  ],
  projects: [makeProject('Shed', { targetDate: '2026-03-20' })],
  lists: [
    makeList('Inbox'),
    makeList('Shed', { projectId: 'pr-shed', isDefault: true, servesGoalId: 'g-rest' }),
  ],
});

test.each([
  ['a close deadline', { deadline: '2026-03-12' }, 'delegate', 'it is due in 2 days'],
  ['a deadline further off', { deadline: '2026-03-13' }, 'drop', 'it is 3 days out'],
  [
    'its day, the deadline being far',
    { deadline: '2026-03-20', scheduledFor: '2026-03-11' },
    'delegate',
    'in 1 days',
  ],
  ['a past day', { scheduledFor: '2026-03-01' }, 'delegate', 'was on a day that has gone'],
  ['a later day', { scheduledFor: '2026-03-20' }, 'drop', 'not for 10 days'],
  ['the target of its goal', { goalId: 'g-run' }, 'do', 'serves a goal · its goal was due 1 days ago'],
  ['the earlier target of goal and project', { listId: 'l-shed' }, 'plan', 'its project is 10 days out'],
  ['a someday goal', { goalId: 'g-sail' }, 'drop', 'serves a dream · no date on it or on what it serves'],
  ['a deleted goal', { goalId: 'g-gone' }, 'plan', 'serves a goal'],
  ['its own pillar', { pillarId: 'p-home' }, 'drop', 'upkeep'],
  [
    'a mark of six days ago',
    { urgentMark: { urgent: true, on: '2026-03-04' } },
    'delegate',
    'again in 1 day)',
  ],
  [
    'its dates, once a mark is a week old',
    { urgentMark: { urgent: true, on: '2026-03-03' } },
    'drop',
    'no date',
  ],
  [
    'its dates, while a mark is from tomorrow',
    { urgentMark: { urgent: true, on: '2026-03-11' } },
    'drop',
    'no date',
  ],
  [
    'its marks before its dates',
    { important: true, deadline: day, urgentMark: { urgent: false, on: day } },
    'plan',
    'you marked it important · you marked it not urgent (dates decide again in 7 days)',
  ],
])('a task is placed by %s', (_what, fields, quadrant, why) => {
  const reading = classifyTask(plan, makeTask('t', fields), day);
  expect(reading.quadrant).toBe(quadrant);
  expect(reading.why).toContain(why);
});

test('all quadrants are listed, with their tasks in order and the sum of their minutes', () => {
  const tasks = [
    makeTask('a', { deadline: day }),
    makeTask('b'),
    makeTask('c', { deadline: day, estimateMin: 15 }),
  ];
  expect(groupByQuadrant(plan, tasks, day)).toEqual([
    { quadrant: 'do', tasks: [], minutes: 0 },
    { quadrant: 'plan', tasks: [], minutes: 0 },
    { quadrant: 'delegate', tasks: [tasks[0], tasks[2]], minutes: 45 },
    { quadrant: 'drop', tasks: [tasks[1]], minutes: 30 },
  ]);
});
