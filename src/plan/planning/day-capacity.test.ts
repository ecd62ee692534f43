/*
 * Checks how events reduce the hours that a day offers for tasks. Events are first merged into
 * busy intervals in minutes, these are summed into hours, and the hours are set against what the
 * settings allow for the day or week.
 */
import { expect, test } from 'vitest';
import { makeEvent, makePlan } from '#kit/plans.ts';
import { busyHours, busyIntervals, dayCapacity, weekNominalHours, weekRealHours } from './day-capacity.ts';

const monday = '2024-05-06';
const saturday = '2024-05-11';
const at = (date: string, start: string, end: string) =>
  makeEvent(`${date} ${start}`, date, { start, end, type: 'appointment' });
const planWith = (...events: ReturnType<typeof makeEvent>[]) => {
  const sources = [{ id: 'home', name: 'Home', hue: 0, enabled: true }];
  return makePlan({ events, calendar: { connectedAs: null, sources, lastSyncedAt: null, lastError: null } });
};

// Sorted by start, 09:00 to 10:00 absorbs the short event inside it without shrinking, then joins
// the one starting at minute 600, giving 540 to 660. The event that ends before it starts is
// dropped. That leaves 120 + 60 minutes, or 3 hours.
test('time in which several events touch or overlap counts as busy once', () => {
  const plan = planWith(
    at(monday, '13:00', '14:00'),
    at(monday, '09:00', '10:00'),
    at(monday, '10:00', '11:00'),
    at(monday, '09:30', '09:45'),
    at(monday, '16:00', '15:00'),
  );
  expect(busyIntervals(plan, monday)).toEqual([
    [540, 660],
    [780, 840],
  ]);
  expect(busyHours(plan, monday)).toBe(3);
});

test('both appointments and time that is set aside for work are busy, but not labels', () => {
  // The type comes after the spread so that it replaces the appointment type set by the helper.
  const typed = (start: string, end: string, type: 'window' | 'appointment' | 'marker') => ({
    ...at(monday, start, end),
    type,
  });
  const plan = planWith(
    typed('09:00', '11:00', 'window'),
    typed('12:00', '12:30', 'appointment'),
    typed('15:00', '16:00', 'marker'),
  );
  expect(busyIntervals(plan, monday)).toEqual([
    [540, 660],
    [720, 750],
  ]);
});

test('the hours left on a day are never negative, so that an overfull day takes none from the rest of the week', () => {
  const plan = planWith(at(saturday, '09:00', '16:00'));
  expect(weekNominalHours(monday, plan.settings)).toBe(5 * 3 + 2 * 6);
  expect(dayCapacity(plan, saturday)).toEqual({
    date: saturday,
    nominalHours: 6,
    committedHours: 7,
    realHours: 0,
    overrun: true,
  });
  // Saturday's 7 busy hours exceed its 6 by one, but it counts as 0, so the week keeps 27 - 6 = 21
  // hours and not 20.
  expect(weekRealHours(plan, monday)).toBe(21);
});
