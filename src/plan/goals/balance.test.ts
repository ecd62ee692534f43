import { expect, test } from 'vitest';
import { makeGoal, makeList, makePillar, makePlan, makeTask } from '#kit/plans.ts';
import { localCalendarId } from '#plan/calendar/calendar-sources.ts';
import type { CalendarSource } from '#plan/document/calendar-types.ts';
import type { ActivityEntry } from '#plan/document/history-types.ts';
import { balanceActivity, balanceWeek, pillarAudit } from './balance.ts';

const source = (id: string, fields: Partial<CalendarSource> = {}): CalendarSource => ({
  id,
  name: id,
  hue: 0,
  enabled: true,
  consumesCapacity: true,
  pillarId: null,
  ...fields,
});

test('the audit lists what counts for no pillar of the person’s own, and separately what is left out on purpose', () => {
  const plan = makePlan({
    pillars: [makePillar('Health'), makePillar('Unassigned', { system: 'unassigned' })],
    goals: [makeGoal('Run', { pillarId: 'p-health' })],
    lists: [
      makeList('Inbox', { isInbox: true }),
      makeList('Running', { servesGoalId: 'g-run' }),
      makeList('Gym', { pillarId: 'p-health' }),
      makeList('Old', { archivedAt: '2026-01-01T00:00:00.000Z' }),
      makeList('Packing', { offBalance: true }),
    ],
    tasks: [
      makeTask('Loose'),
      makeTask('Later', { scheduledFor: '2026-02-02' }),
      makeTask('Soon', { scheduledFor: '2026-01-02' }),
      makeTask('Nowhere', { pillarId: 'p-unassigned' }),
      makeTask('Socks', { listId: 'l-packing' }),
      makeTask('Stretch', { listId: 'l-running' }),
      makeTask('Done', { status: 'done' }),
    ],
  });
  plan.calendar = {
    connectedAs: null,
    lastSyncedAt: null,
    lastError: null,
    sources: [
      source(localCalendarId, { pillarId: 'p-health' }),
      source('Job'),
      source('Off', { enabled: false }),
      source('Holidays', { consumesCapacity: false }),
      source('Birthdays', { offBalance: true }),
    ],
  };
  const { calendars, lists, tasks, leftOut } = pillarAudit(plan);
  expect({
    calendars: calendars.map(({ id }) => id),
    lists: lists.map(({ list }) => list.name),
    tasks: tasks.map(({ title }) => title),
    leftOut: [...leftOut.calendars.map(({ id }) => id), ...leftOut.lists.map(({ list }) => list.name)],
  }).toEqual({
    calendars: ['Job'],
    lists: ['Running'],
    tasks: ['Soon', 'Later', 'Loose', 'Nowhere'],
    leftOut: ['Birthdays', 'Packing'],
  });
});

test('a busy list that is left out hides nothing else that happened', () => {
  const entry = (id: string, day: string, fields: Partial<ActivityEntry> = {}): ActivityEntry => ({
    id,
    day,
    kind: 'done',
    what: 'task',
    title: id,
    createdAt: `${day}T10:00:00.000Z`,
    ...fields,
  });
  const busy = Array.from({ length: 500 }, (_, n) =>
    entry(`busy-${n}`, '2026-01-09', { listId: 'l-packing' }),
  );
  const plan = makePlan({ lists: [makeList('Packing', { offBalance: true })] });
  plan.activity = [...busy, entry('old', '2026-01-01'), entry('let go', '2026-01-02', { kind: 'letgo' })];
  expect(balanceActivity(plan, 'all').map(({ id }) => id)).toEqual(['let go', 'old']);
  expect(balanceActivity(plan, 'done').map(({ id }) => id)).toEqual(['old']);
  plan.lists = [];
  expect(balanceActivity(plan, 'all')).toHaveLength(150);
});

test('the time of a week is divided between the pillars that it served', () => {
  const done = { status: 'done', doneAt: '2026-01-07T12:00:00.000Z' } as const;
  const plan = makePlan({
    pillars: [makePillar('Health', { targetHoursPerWeek: 2.5 }), makePillar('Family')],
    tasks: [
      makeTask('Hike together', { ...done, estimateMin: 60, pillarIds: ['p-health', 'p-family'] }),
      makeTask('Taxes', { ...done, estimateMin: 20 }),
      makeTask('Last week', { ...done, doneAt: '2026-01-02T12:00:00.000Z', estimateMin: 60 }),
    ],
  });
  const { pillars, otherMinutes, share } = balanceWeek(plan, '2026-01-05');
  expect(pillars.map(({ minutes }) => minutes)).toEqual([30, 30]);
  expect([pillars[0]?.targetMinutes, otherMinutes, share]).toEqual([150, 20, 75]);
  expect(balanceWeek(plan, '2026-02-02').share).toBeUndefined();
});
