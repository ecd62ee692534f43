import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { plannedWeekStart, setWeekPlanState, weekPlanState } from './planner-state.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('at a weekend the next week is planned, and a week that is over is replaced', () => {
  vi.setSystemTime('2026-03-04T10:00');
  expect(plannedWeekStart(weekPlanState())).toBe('2026-03-02');
  // Choosing a Saturday of the shown week doesn't select the following week.
  setWeekPlanState({ day: '2026-03-07', week: '2026-03-02' });
  expect(plannedWeekStart(weekPlanState())).toBe('2026-03-02');

  vi.setSystemTime('2026-03-07T10:00');
  expect(weekPlanState()).toEqual({ day: '2026-03-07' });
  expect(plannedWeekStart(weekPlanState())).toBe('2026-03-09');

  // A week in the future stays selected.
  setWeekPlanState({ day: '2026-03-07', week: '2026-03-16' });
  vi.setSystemTime('2026-03-10T10:00');
  expect(plannedWeekStart(weekPlanState())).toBe('2026-03-16');
});
