/*
 * Pins down when a request to be reminded gets an obstacle, and which sentence explains it. Task
 * and event cases first turn fields into a ring and then ask for its obstacle on a device; the
 * device cases pass a bare habit ring instead. Cases that depend on time set the clock themselves,
 * and no expected result means that the ring goes through.
 */
import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makePlan, makeTask } from '#kit/plans.ts';
import { reminderDefaults } from '#plan/document/plan-constants.ts';
import type { ReminderPrefs } from '#plan/document/settings-types.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import { type RingingDevice, ringObstacle, ringOfEvent, ringOfTask } from './ring-obstacles.ts';

const today = '2026-04-16';
const tomorrow = '2026-04-17';
/**
 * Permission is granted here, so an obstacle found with this device comes from the time or the
 * settings.
 */
const allowed: RingingDevice = { kind: 'computer', permission: 'granted' };

const daily: RepeatRule = { unit: 'day', n: 1, from: 'scheduled' };

/**
 * The order of the spreads matters: reminders are on whatever the defaults say, and a case can
 * still pass `enabled: false`.
 */
const planWith = (reminders: Partial<ReminderPrefs> = {}) =>
  makePlan({ settings: { reminders: { ...reminderDefaults, enabled: true, ...reminders } } });

/**
 * Rows spread this first and then replace single fields, so `{ ...at9, scheduledFor: today }` is
 * 09:00 today, five hours before the clock of the test.
 */
const at9 = { scheduledFor: tomorrow, scheduledStart: '09:00' };
const dayBefore = { daysBefore: 1, at: '18:00' };

test.each<[situation: string, task: Partial<Task>, says: RegExp | undefined]>([
  ['only a day', { scheduledFor: today }, undefined],
  ['a time that is ahead', at9, undefined],
  ['a time that is over', { ...at9, scheduledFor: today }, /nothing is left/],
  ['a reminder that is over', { remindAt: `${today}T09:00` }, /nothing is left/],
  ['a reminder that is late, but its task is ahead', { ...at9, remindAt: `${today}T09:00` }, undefined],
  ['the day before, on its day', { scheduledFor: today, remindRule: dayBefore }, /nothing is left/],
  [
    'a time that is over, of a task that comes back',
    { ...at9, scheduledFor: today, repeat: daily },
    undefined,
  ],
  ['a time at night', { ...at9, scheduledStart: '22:00' }, /quiet hours/],
  ['a time just after the night', { ...at9, scheduledStart: '07:05' }, undefined],
  ['the day before, which is late', { scheduledFor: tomorrow, remindAt: `${today}T13:00` }, undefined],
  ['a reminder at night', { ...at9, remindAt: `${tomorrow}T22:00` }, undefined],
  ['a time, without notification', { ...at9, notify: false }, undefined],
])('a task with %s', (_situation, fields, says) => {
  setClock(`${today}T14:00:00Z`);
  const plan = planWith();
  const ring = ringOfTask(plan, makeTask('Iron tablet', fields));
  // A task with nothing to ring gives no ring at all, so an undefined text covers both "asks for
  // nothing" and "nothing in the way".
  const text = ring && ringObstacle(plan, ring, allowed)?.text;
  if (says) expect(text).toMatch(says);
  else expect(text).toBeUndefined();
});

// The smallest number of minutes decides. In the first row the last reminder was due at 14:00 and
// it is 14:05, but the event begins at 15:00, so it still rings late. In the second, 13:50 and the
// start at 14:00 are both over.
test.each<[day: string, start: string | null, before: number[], rings: boolean]>([
  [today, '15:00', [1440, 60], true],
  [today, '14:00', [10], false],
  [tomorrow, null, [1440], true],
  [today, null, [1440, 0], false],
])('an event on %s at %s with reminders %j minutes before rings: %s', (day, start, before, rings) => {
  setClock(`${today}T14:05:00Z`);
  // Only an empty list of minutes gives no ring, and no row has one; the fallback satisfies the
  // types.
  const obstacle = ringObstacle(
    planWith(),
    ringOfEvent(day, start, before, false) ?? { kind: 'event' },
    allowed,
  );
  expect(obstacle === undefined).toBe(rings);
});

// Switching habits off for the phone leaves the computer ringing, since only the watch depends on
// the phone.
test.each<[Partial<ReminderPrefs>, RingingDevice, says: string | undefined, canTurnOn?: boolean]>([
  [{ enabled: false }, allowed, 'Reminders are off', true],
  [{ where: { habits: { computer: false } } }, allowed, 'Habits don’t ring on this device'],
  [{ where: { habits: { phone: false } } }, allowed, undefined],
  [{}, { kind: 'computer', permission: 'default' }, 'Notifications are off here', true],
  [{}, { kind: 'computer', permission: 'denied' }, 'Your browser blocks', true],
  [{}, { kind: 'computer', permission: 'unsupported' }, 'This browser has no'],
  [{}, { kind: 'phone', permission: 'denied' }, 'Notifications are off on this phone', true],
])('with %o on %o', (prefs, device, says, canTurnOn = false) => {
  // Without an `at`, the check of the time is skipped, so this test needs no clock.
  const obstacle = ringObstacle(planWith(prefs), { kind: 'habit' }, device);
  if (!says) expect(obstacle).toBeUndefined();
  else expect(obstacle).toEqual({ text: expect.stringContaining(says), canTurnOn });
});

test('a time that is over is told even if reminders are off, as another day may be meant', () => {
  setClock(`${today}T14:00:00Z`);
  const plan = planWith({ enabled: false });
  // Two obstacles apply here, 06:00 being over and reminders being off, so the result shows which
  // is checked first.
  const ring = ringOfTask(plan, makeTask('Gym', { scheduledFor: today, scheduledStart: '06:00' }));
  expect(ring && ringObstacle(plan, ring, allowed)?.text).toContain('Its time has passed');
});
