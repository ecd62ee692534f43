/*
 * Checks which mismatches are reported for a week, how they are weighted and limited, and which
 * small tasks are offered to fill a day. The plans are built so that few rules apply at once, and
 * the exact weights are compared because they decide the order.
 */
import { expect, test } from 'vitest';
import { makeGoal, makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import type { Pillar } from '#plan/document/goal-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { gapFindings, gapPicks, roomToday } from './gap-findings.ts';

const monday = '2024-05-06';
/**
 * A pillar with these values gives no finding of its own: it is rated, at the level wanted and
 * neither resting nor growing. Each test changes just the fields that it is about.
 */
const steady = {
  satisfaction: 4,
  desiredSatisfaction: 4,
  targetHoursPerWeek: 5,
  stance: 'maintaining',
} as const;
const pillar = (name: string, fields: Partial<Pillar> = {}) => makePillar(name, { ...steady, ...fields });
const work = (pillarId: string, hours: number, fields: Partial<Task> = {}) =>
  makeTask(`${hours}h for ${pillarId}`, {
    pillarId,
    estimateMin: hours * 60,
    scheduledFor: monday,
    ...fields,
  });

test('a resting pillar is reported with the share of the week that it takes', () => {
  const findingOf = (hours: number, others: number) => {
    const tasks = [work('p-garden', hours), work('p-job', others)];
    const pillars = [pillar('Garden', { stance: 'deferred' }), pillar('Job')];
    return gapFindings(makePlan({ pillars, tasks }), 3, monday)[0];
  };
  // 6 of 10 planned hours is a share of 0.6, so the weight is 100 + 60.
  expect(findingOf(6, 4)).toMatchObject({
    weight: 160,
    finding: 'Garden is set to Someday and still takes 6h of your week.',
    because: expect.stringContaining('60%'),
  });
  // A share of 0.2 is below 0.3, so the text names no percentage.
  expect(findingOf(2, 8)).toMatchObject({ weight: 120, because: expect.stringContaining('Resting') });
  // Less than one planned hour is too little to report for a resting pillar.
  expect(findingOf(0.5, 9)).toBeUndefined();
});

test('a growing pillar is reported when it has no tasks, or none with a day', () => {
  const growing = { stance: 'improving', satisfaction: 2 } as const;
  const found = (wanted: number, tasks: Task[] = []) =>
    gapFindings(
      makePlan({ pillars: [pillar('Art', { ...growing, desiredSatisfaction: wanted })], tasks }),
      3,
      monday,
    );
  expect(found(4)).toMatchObject([{ kind: 'wish', weight: 90, because: expect.stringContaining('2 steps') }]);
  expect(found(3)).toMatchObject([{ because: expect.stringContaining('1 step below') }]);
  const waiting = [20, 45].map((estimateMin) =>
    makeTask(`Draw for ${estimateMin}`, { pillarId: 'p-art', estimateMin }),
  );
  // Half an hour of 5 is a ratio of 0.1, so the weight is 60 + (0.25 - 0.1) * 40 = 66. The task
  // that already has a day is not among the 2 that are ready.
  expect(found(4, [...waiting, work('p-art', 0.5)])).toMatchObject([
    {
      kind: 'starved',
      weight: 66,
      finding: 'Art claimed 5h this week and has 0.5h.',
      because: 'There are 2 things ready to go under it, none of them on a day. The smallest is 20 minutes.',
      moves: [{ label: 'Put "Draw for 20" on today', targetId: 't-draw-for-20' }, {}],
    },
  ]);
});

test('there is one finding about each subject, and at most two about a pillar', () => {
  const drifting = { satisfaction: 3, energy: 'low', stance: 'improving' } as const;
  const goals = ['Act', 'Sing', 'Dance', 'Paint'].map((title) => makeGoal(title, { pillarId: 'p-art' }));
  const plan = makePlan({
    lists: [makeList('Theatre', { servesGoalId: 'g-act' })],
    pillars: [pillar('Art', drifting), pillar('Home', { satisfaction: null })],
    goals,
    tasks: [
      makeTask('Sketch', { pillarId: 'p-art', estimateMin: 30 }),
      makeTask('Sweep', { pillarId: 'p-home' }),
      makeTask('Learn the part', { listId: 'l-theatre' }),
    ],
  });
  // The limit of 9 is not reached, so the other rules do the cutting. Art is also drifting, but it
  // is already told as starved. Act is reachable through its list's task, and Dance and Paint
  // would be a third and fourth finding about Art.
  expect(gapFindings(plan, 9, monday).map(({ kind, subjectId }) => [kind, subjectId])).toEqual([
    ['starved', 'p-art'],
    ['unreachable', 'g-sing'],
    ['unrated', 'p-home'],
  ]);
});

test('small tasks that fit into the day are picked for the pillars that get the least', () => {
  const small = [10, 20, 30, 40].map((estimateMin) =>
    makeTask(`Tidy for ${estimateMin}`, { pillarId: 'p-home', estimateMin }),
  );
  const plan = makePlan({
    pillars: [pillar('Art'), pillar('Home')],
    tasks: [...small, work('p-art', 2.5), makeTask('Answer', { scheduledFor: monday, kind: 'waiting' })],
  });
  plan.settings.weekdayHours = 3;
  // 180 minutes less the 150 planned for Art. The waiting task takes no room.
  expect(roomToday(plan, monday)).toBe(30);
  const picks = (limit: number, room?: number) =>
    gapPicks(plan, limit, room, monday).map(({ task, reason }) => [task.estimateMin, reason]);
  // Art has more hours than Home and no task without a day, so every pick is for Home.
  expect(picks(3)).toEqual([
    [10, 'Home has had none of its 5h this week.'],
    [20, 'More Home.'],
    [30, 'More Home.'],
  ]);
  // The room is compared with each task by itself, so both 10 and 20 fit into 20.
  expect(picks(9, 20)).toHaveLength(2);
  plan.settings.weekdayHours = 0;
  // Zero hours means that no limit is set, which differs from a full day with 0 minutes left.
  expect(roomToday(plan, monday)).toBeUndefined();
});
