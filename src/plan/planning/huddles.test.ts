import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import type { HuddleSchedule } from '#plan/document/settings-types.ts';
import { huddleOccurrence, huddlesDue, withLastRun } from './huddles.ts';

// 2026-03-01 is a Sunday.
const weekly: HuddleSchedule = {
  id: 'hs-1',
  cadence: 'weekly',
  horizon: 'week',
  at: '17:00',
  on: 0,
  enabled: true,
  lastRunAt: null,
};

test.each([
  ['daily', 0, '2026-03-04', '2026-03-04'],
  ['weekly', 0, '2026-03-07', '2026-03-01'],
  ['weekly', 6, '2026-03-07', '2026-03-07'],
  ['monthly', 31, '2026-03-28', '2026-03-28'],
  ['monthly', 31, '2026-03-27', '2026-02-28'],
] as const)('%s on %i: the last one up to %s was due on %s', (cadence, on, today, due) => {
  expect(huddleOccurrence({ cadence, on }, today)).toBe(due);
});

test('a check-in is offered from its time until its grace period is over or it was held', () => {
  const offered = (day: string, clock: string, schedule = weekly) =>
    huddlesDue([schedule], new Date(`${day}T${clock}`), day).map(({ occurrence, today }) => [
      occurrence,
      today,
    ]);
  expect(offered('2026-03-01', '16:59')).toEqual([]);
  expect(offered('2026-03-01', '17:00')).toEqual([['2026-03-01', true]]);
  expect(offered('2026-03-02', '08:00')).toEqual([['2026-03-01', false]]);
  expect(offered('2026-03-03', '08:00')).toEqual([]);
  const held = withLastRun(weekly, '2026-03-01');
  expect(offered('2026-03-02', '08:00', held)).toEqual([]);
  expect(offered('2026-03-08', '18:00', held)).toEqual([['2026-03-08', true]]);
  expect(offered('2026-03-08', '18:00', { ...weekly, enabled: false })).toEqual([]);
});

test('the time of a check-in is on the clock of the plan, as its day is', () => {
  setClock('2026-03-01T22:30:00Z', 'America/New_York');
  expect(huddlesDue([weekly])).toMatchObject([{ today: true }]);
  setClock('2026-03-01T21:30:00Z', 'America/New_York');
  expect(huddlesDue([weekly])).toEqual([]);
});
