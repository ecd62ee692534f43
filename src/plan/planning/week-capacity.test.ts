import { expect, test } from 'vitest';
import { makeEvent, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import { weekCapacity } from './week-capacity.ts';

const monday = '2024-05-06';
const calendar = {
  connectedAs: null,
  sources: [{ id: 'home', name: 'Home', hue: 0, enabled: true }],
  lastSyncedAt: null,
  lastError: null,
};
const meeting = (end: string, pillarIds: string[] = []) =>
  makeEvent('Meeting', monday, { start: '09:00', end, type: 'appointment', pillarIds });

test('a week has the hours of its days, what its events leave of them, or what the person says', () => {
  expect(weekCapacity(makePlan(), monday)).toMatchObject({
    capacityHours: 27,
    capacitySource: 'settings',
    budgets: [],
  });
  // The meeting lasts five hours, but Monday only has three, so no more than three are taken off.
  expect(weekCapacity(makePlan({ calendar, events: [meeting('14:00')] }), monday)).toMatchObject({
    committedHours: 3,
    capacityHours: 24,
    capacitySource: 'calendar',
  });
  const own = { weekStart: monday, capacityHours: 12, note: '', committedAt: null };
  const tasks = [
    makeTask('Write', { scheduledFor: monday, estimateMin: 13 * 60 }),
    makeTask('Swim', { scheduledFor: monday, estimateMin: 60, status: 'done' }),
    makeTask('Dropped', { scheduledFor: monday, estimateMin: 60, status: 'released' }),
    makeTask('Answer', { scheduledFor: monday, kind: 'waiting' }),
  ];
  expect(weekCapacity(makePlan({ weekPlans: [own], tasks }), monday)).toMatchObject({
    capacitySource: 'manual',
    plannedHours: 14,
    doneHours: 1,
    freeHours: 0,
    overcommittedBy: 2,
    unsortedMinutes: 14 * 60,
    blockedCount: 1,
  });
});

test('an event and the task that follows it count once, wherever the task counts', () => {
  const pillars = [makePillar('Work', { stance: 'improving' })];
  const visit = makeEvent('Visit', monday, {
    start: '09:00',
    end: '11:00',
    type: 'appointment',
    pillarIds: ['p-work'],
  });
  const hoursWith = (fields: Parameters<typeof makeTask>[1]) => {
    const task = makeTask('Visit', { scheduledFor: monday, estimateMin: 120, pillarId: 'p-work', ...fields });
    const { freeHours, budgets } = weekCapacity(
      makePlan({ pillars, calendar, events: [visit], tasks: [task] }),
      monday,
    );
    return [freeHours, budgets[0]?.plannedHours];
  };
  expect(hoursWith({ eventId: visit.id })).toEqual([25, 2]);
  expect(hoursWith({ eventId: visit.id, eventOwnTime: true })).toEqual([23, 4]);
  expect(hoursWith({ eventId: visit.id, status: 'released' })).toEqual([25, 2]);
  expect(hoursWith({})).toEqual([23, 4]);
});

test('the hours of a pillar’s tasks and events are compared with its target', () => {
  const pillars = [
    makePillar('Work', { stance: 'improving', desiredEnergy: 'low', order: 1 }),
    makePillar('Health', { stance: 'maintaining', order: 0 }),
    makePillar('Rest', { order: 2 }),
  ];
  const [work, health] = pillars.map(({ id }) => id);
  const tasks = [
    makeTask('Report', { scheduledFor: monday, estimateMin: 60, pillarId: work ?? null }),
    makeTask('Run', { scheduledFor: monday, estimateMin: 30, pillarId: health ?? null }),
  ];
  const plan = makePlan({ pillars, tasks, calendar, events: [meeting('10:00', [work ?? ''])] });
  expect(
    weekCapacity(plan, monday).budgets.map(({ pillar, plannedHours, doneHours, ratio }) => [
      pillar.name,
      plannedHours,
      doneHours,
      ratio,
    ]),
  ).toEqual([
    ['Health', 0.5, 0, Number.POSITIVE_INFINITY],
    ['Work', 2, 1, 1],
  ]);
});
