import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { currentPlannerTab, plannerDay, setPlannerTab } from '#shell/planner-tab.ts';
import { plannedWeekStart, setWeekPlanState, weekPlanState } from './planner-state.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the week being planned is the next one at a weekend, and is let go once it is over', () => {
  vi.setSystemTime('2026-03-04T10:00');
  expect(plannedWeekStart(weekPlanState())).toBe('2026-03-02');
  // A Saturday that is chosen within the shown week does not lead on to the next one.
  setWeekPlanState({ day: '2026-03-07', week: '2026-03-02' });
  expect(plannedWeekStart(weekPlanState())).toBe('2026-03-02');

  vi.setSystemTime('2026-03-07T10:00');
  expect(weekPlanState()).toEqual({ day: '2026-03-07' });
  expect(plannedWeekStart(weekPlanState())).toBe('2026-03-09');

  // One that lies ahead stays as it was chosen.
  setWeekPlanState({ day: '2026-03-07', week: '2026-03-16' });
  vi.setSystemTime('2026-03-10T10:00');
  expect(plannedWeekStart(weekPlanState())).toBe('2026-03-16');
});

test('the day that was planned last night is today in the morning', () => {
  vi.setSystemTime('2026-03-04T21:00');
  setPlannerTab('tomorrow');
  const planned = () => [currentPlannerTab(), plannerDay()];
  expect(planned()).toEqual(['tomorrow', '2026-03-05']);
  vi.setSystemTime('2026-03-05T08:00');
  expect(planned()).toEqual(['today', '2026-03-05']);
  setPlannerTab('tomorrow');
  expect(planned()).toEqual(['tomorrow', '2026-03-06']);
});
