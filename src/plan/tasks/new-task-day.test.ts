/*
 * Checks where a new task's first day comes from, with a fixed today at the end of February so
 * that "tomorrow" has to cross into March.
 */
import { expect, test } from 'vitest';
import { makeList, makePlan } from '#kit/plans.ts';
import { defaultNewTaskDay } from './new-task-day.ts';

test('a new task gets the default day of its list, else the one from the settings', () => {
  const lists = [makeList('Errands', { taskDefaults: { day: 'none' } }), makeList('Home')];
  const plan = makePlan({ lists, settings: { newTaskDay: 'tomorrow' } });
  expect(defaultNewTaskDay(plan, 'l-home', '2026-02-28')).toBe('2026-03-01');
  // "none" is a stored choice, so it stops the fall back to the "tomorrow" of the settings.
  expect(defaultNewTaskDay(plan, 'l-errands', '2026-02-28')).toBeNull();
  expect(defaultNewTaskDay(makePlan(), null)).toBeNull();
});
