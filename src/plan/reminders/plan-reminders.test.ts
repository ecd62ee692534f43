/*
 * Asks isPlanReminderOn about consecutive days from a Monday on and compares the days for which it
 * says yes. The plans set only a few preferences, so the results also depend on the defaults. The
 * last test calls monthDayMatches directly.
 */
import { expect, test } from 'vitest';
import { addDays } from '#foundation/dates.ts';
import { makePlan } from '#kit/plans.ts';
import type { PlanSettings, ReminderPrefs } from '#plan/document/settings-types.ts';
import { isPlanReminderOn, monthDayMatches, type PlanReminderKind } from './plan-reminders.ts';

function planWith(plan: ReminderPrefs['plan'], settings: Partial<PlanSettings> = {}) {
  const reminders = { plan } as ReminderPrefs;
  return makePlan({ settings: { ...settings, reminders } });
}

const monday = '2024-01-01';
const daysOn = (plan: ReturnType<typeof makePlan>, which: PlanReminderKind, days: number) =>
  Array.from({ length: days }, (_, n) => addDays(monday, n)).filter((day) =>
    isPlanReminderOn(plan, which, day),
  );

test('only people who asked for it are reminded to plan, and switching it on is enough', () => {
  expect(daysOn(makePlan(), 'day', 14)).toEqual([]);
  // Without a weekday of its own, the week is planned on Sunday (0). The day defaults to Monday to
  // Friday, hence five of seven below.
  expect(daysOn(planWith({ week: { on: true } }), 'week', 14)).toEqual(['2024-01-07', '2024-01-14']);
  expect(daysOn(planWith({ day: { on: true } }), 'day', 7)).toHaveLength(5);
});

test('what is planned already needs no reminder', () => {
  const on = { day: { on: true }, tomorrow: { on: true }, week: { on: true }, month: { on: true } };
  const plan = planWith(on, {
    dailyPlanDay: '2024-01-02',
    plannedDays: ['2024-01-04'],
    plannedWeeks: ['2024-01-08'],
    plannedMonths: ['2024-02'],
  });
  expect(daysOn(plan, 'day', 5)).toEqual(['2024-01-01', '2024-01-03', '2024-01-05']);
  // This kind looks one day ahead: the 1st and the 3rd drop out because the 2nd and the 4th are
  // planned.
  expect(daysOn(plan, 'tomorrow', 5)).toEqual(['2024-01-02', '2024-01-04', '2024-01-05']);
  expect(daysOn(plan, 'week', 14)).toEqual(['2024-01-14']);
  // Sixty days reach 29 February. 31 January is left out because February is planned already.
  expect(daysOn(plan, 'month', 60)).toEqual(['2024-02-29']);
});

test('every other week is the same one on all devices, even before the first one counted', () => {
  const plan = planWith({ week: { on: true, weekday: 3, every: 2 } });
  expect(daysOn(plan, 'week', 35)).toEqual(['2024-01-03', '2024-01-17', '2024-01-31']);
  // The week of 25 December is number -1, and -1 % 2 is -1, not 0. That of 18 December is number
  // -2, which counts as even.
  expect(isPlanReminderOn(plan, 'week', '2023-12-27')).toBe(false);
  expect(isPlanReminderOn(plan, 'week', '2023-12-20')).toBe(true);
});

test('if a month does not have the picked day, its last day counts', () => {
  const matches = (day: string, dom: number) => monthDayMatches(day, { when: 'pick', dom });
  expect([matches('2024-04-30', 31), matches('2024-02-29', 31), matches('2024-05-30', 31)]).toEqual([
    true,
    true,
    false,
  ]);
  // A picked day below 1 is raised to 1.
  expect(matches('2024-05-01', 0)).toBe(true);
});
