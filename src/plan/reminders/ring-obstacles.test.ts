import { expect, test } from 'vitest';
import { setClock } from '#kit/clock.ts';
import { makePlan, makeTask } from '#kit/plans.ts';
import { reminderDefaults } from '#plan/document/plan-constants.ts';
import type { ReminderPrefs } from '#plan/document/settings-types.ts';
import type { RepeatRule, Task } from '#plan/document/task-types.ts';
import {
  type RingingDevice,
  reminderForDeadline,
  ringObstacle,
  ringOfEvent,
  ringOfTask,
} from './ring-obstacles.ts';

const today = '2026-04-16';
const tomorrow = '2026-04-17';
const allowed: RingingDevice = { kind: 'computer', permission: 'granted' };

const daily: RepeatRule = { unit: 'day', n: 1, from: 'scheduled' };

const planWith = (reminders: Partial<ReminderPrefs> = {}) =>
  makePlan({ settings: { reminders: { ...reminderDefaults, enabled: true, ...reminders } } });

const at9 = { scheduledFor: tomorrow, scheduledStart: '09:00' };
const dayBefore = { daysBefore: 1, at: '18:00' };

test.each<[situation: string, task: Partial<Task>, says: RegExp | undefined]>([
  ['only a day', { scheduledFor: today }, /only with a reminder/],
  ['only a day that is over', { scheduledFor: '2026-04-15' }, undefined],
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
  [
    'a reminder for today only, of a task that comes back',
    { scheduledFor: today, remindAt: `${today}T17:00`, repeat: daily },
    /this time only/,
  ],
  [
    'a reminder for today only, of a task that comes back at a time',
    { ...at9, remindAt: `${today}T17:00`, repeat: daily },
    undefined,
  ],
  ['a time at night', { ...at9, scheduledStart: '22:00' }, /quiet hours/],
  ['a time just after the night', { ...at9, scheduledStart: '07:05' }, undefined],
  ['the day before, which is late', { scheduledFor: tomorrow, remindAt: `${today}T13:00` }, undefined],
  ['a reminder at night', { ...at9, remindAt: `${tomorrow}T22:00` }, undefined],
  ['a time, without notification', { ...at9, notify: false }, /only with a reminder/],
  ['a time that is over, without notification', { ...at9, scheduledFor: today, notify: false }, undefined],
])('a task with %s', (_situation, fields, says) => {
  setClock(`${today}T14:00:00Z`);
  const plan = planWith();
  const ring = ringOfTask(plan, makeTask('Iron tablet', fields));
  const text = ring && ringObstacle(plan, ring, allowed)?.text;
  if (says) expect(text).toMatch(says);
  else expect(text).toBeUndefined();
});

test.each<[situation: string, task: Partial<Task>, usual: string | undefined]>([
  ['a time', at9, 'Rings at 8:50 AM, 10 min before'],
  ['a time just after the night', { ...at9, scheduledStart: '07:05' }, 'Rings at 7 AM, 5 min before'],
  ['a time that has just been set and is near', { scheduledStart: '14:12' }, 'Rings at 2:12 PM'],
  [
    'a time about which it has rung',
    { scheduledStart: '14:05', createdAt: '2026-04-10T08:00:00Z' },
    undefined,
  ],
  [
    'a time that is over, and comes back',
    { scheduledStart: '08:00', repeat: daily },
    'Rings at 7:50 AM, 10 min before',
  ],
  ['a reminder of its own', { ...at9, remindAt: `${tomorrow}T08:00` }, undefined],
])('a task with %s says when it rings by itself', (_situation, fields, usual) => {
  setClock(`${today}T14:00:00Z`);
  const task = makeTask('Iron tablet', { scheduledFor: today, createdAt: `${today}T14:00:00Z`, ...fields });
  expect(ringOfTask(planWith(), task)?.usual).toBe(usual);
});

test.each<[day: string, start: string | null, before: number[], rings: boolean]>([
  [today, '15:00', [1440, 60], true],
  [today, '14:00', [10], false],
  [tomorrow, null, [1440], true],
  [today, null, [1440, 0], false],
])('an event on %s at %s with reminders %j minutes before rings: %s', (day, start, before, rings) => {
  setClock(`${today}T14:05:00Z`);
  const obstacle = ringObstacle(
    planWith(),
    ringOfEvent(day, start, before, false) ?? { kind: 'event' },
    allowed,
  );
  expect(obstacle === undefined).toBe(rings);
});

test('an all-day event says at which time of day it rings', () => {
  setClock(`${today}T08:00:00Z`);
  const rings = (...before: number[]) => ringOfEvent(tomorrow, null, before, false)?.usual;
  expect([rings(10), rings(1440), rings(2 * 1440)]).toEqual([
    'Rings at 8:50 AM',
    'Rings at 9 AM, the day before',
    undefined,
  ]);
  // Something else may be said in its place, for example that reminders are off.
  expect(ringOfEvent(tomorrow, null, [10], false)?.countsFrom).toBe('Counted from 9 AM.');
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

test('a time that is over is told even if reminders are off, as another day may be meant', () => {
  setClock(`${today}T14:00:00Z`);
  const plan = planWith({ enabled: false });
  const ring = ringOfTask(plan, makeTask('Gym', { scheduledFor: today, scheduledStart: '06:00' }));
  expect(ring && ringObstacle(plan, ring, allowed)?.text).toContain('Its time has passed');
});

test.each<[deadline: string, task: Partial<Task>, at: string | undefined]>([
  [tomorrow, {}, `${tomorrow}T09:00`],
  [today, {}, `${today}T18:00`],
  [today, { deadlineTime: '17:00' }, undefined],
  // A reminder would take the place of the notification at its start.
  [tomorrow, { scheduledFor: today, scheduledStart: '16:00' }, undefined],
])('for a deadline on %s, a reminder is offered for that day', (deadline, fields, at) => {
  setClock(`${today}T14:00:00Z`);
  expect(reminderForDeadline(planWith(), makeTask('Pay invoice', { deadline, ...fields }))).toBe(at);
});
