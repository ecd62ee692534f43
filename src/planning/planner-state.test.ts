import { afterEach, beforeEach, expect, test, vi } from 'vitest';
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
