import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makePlan, makeTask } from '#kit/plans.ts';
import { reminderDefaults } from '#plan/document/plan-constants.ts';
import type { ReminderPrefs } from '#plan/document/settings-types.ts';
import type { Task } from '#plan/document/task-types.ts';
import { type RingingDevice, ringObstacle, ringOfEvent, ringOfTask } from './ring-obstacles.ts';

const today = '2026-04-16';
const tomorrow = '2026-04-17';
const allowed: RingingDevice = { kind: 'computer', permission: 'granted' };

const planWith = (reminders: Partial<ReminderPrefs> = {}) =>
  makePlan({ settings: { reminders: { ...reminderDefaults, enabled: true, ...reminders } } });

const at9 = { scheduledFor: tomorrow, scheduledStart: '09:00' };
const dayBefore = { daysBefore: 1, at: '18:00' };

test.each<[situation: string, task: Partial<Task>, says: RegExp | undefined]>([
  ['no time and no reminder', { scheduledFor: today }, undefined],
  ['a time that is ahead', at9, undefined],
  ['a time that is over', { ...at9, scheduledFor: today }, /nothing is left/],
  ['a reminder that is over', { remindAt: `${today}T09:00` }, /nothing is left/],
  ['a reminder that is late, but its task is ahead', { ...at9, remindAt: `${today}T09:00` }, undefined],
  ['the day before, on its day', { scheduledFor: today, remindRule: dayBefore }, /nothing is left/],
  [
    'a time that is over, of a task that comes back',
    { ...at9, scheduledFor: today, repeat: { unit: 'day', n: 1, from: 'scheduled' } },
    undefined,
  ],
  ['a time at night', { ...at9, scheduledStart: '22:00' }, /quiet hours/],
  ['a time just after the night', { ...at9, scheduledStart: '07:05' }, undefined],
  ['a reminder at night', { ...at9, remindAt: `${tomorrow}T22:00` }, undefined],
  ['a time at night, without notification', { ...at9, scheduledStart: '22:00', notify: false }, undefined],
])('a task with %s', (_situation, fields, says) => {
  setClock(`${today}T14:00:00Z`);
  const plan = planWith();
  const ring = ringOfTask(plan, makeTask('Iron tablet', fields));
  const text = ring && ringObstacle(plan, ring, allowed)?.text;
  if (says) expect(text).toMatch(says);
  else expect(text).toBeUndefined();
});

test('an event rings until it begins, and one that lasts all day until its last reminder', () => {
  expect(ringOfEvent(today, '15:00', [1440, 60], false)?.until).toBe(`${today}T15:00`);
  expect(ringOfEvent(today, null, [1440, 60], false)?.until).toBe(`${today}T08:00`);
  expect(ringOfEvent(today, '15:00', [], false)).toBeUndefined();
});

test.each<[Partial<ReminderPrefs>, RingingDevice, says: string | undefined, canTurnOn?: boolean]>([
  [{ enabled: false }, allowed, 'Reminders are off', true],
  [{ where: { habits: { computer: false } } }, allowed, 'Habits don’t ring on this device'],
  [{ where: { habits: { phone: false } } }, allowed, undefined],
  [{}, { kind: 'computer', permission: 'default' }, 'Notifications are off here', true],
  [{}, { kind: 'computer', permission: 'denied' }, 'Your browser blocks', true],
  [{}, { kind: 'computer', permission: 'unsupported' }, 'This browser has no'],
  [{}, { kind: 'phone', permission: 'denied' }, 'Notifications are off on this phone', true],
])('with %o on %o', (prefs, device, says, canTurnOn = false) => {
  const obstacle = ringObstacle(planWith(prefs), { kind: 'habit' }, device);
  if (!says) expect(obstacle).toBeUndefined();
  else expect(obstacle).toEqual({ text: expect.stringContaining(says), canTurnOn });
});
