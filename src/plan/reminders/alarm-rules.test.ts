import { expect, test } from 'vitest';
import { makeHabit, makePlan } from '#kit/plans.ts';
import { alarmActions, alarmId, isAlarmObjectOpen, parseReminderKey } from './alarm-rules.ts';

test('an alarm keeps its number, and two never share one', () => {
  // Phones already hold alarms with these numbers. If the hash changed, everything would ring twice.
  expect(alarmId('')).toBe(0x811c9dc5 >>> 1);
  expect(alarmId('a')).toBe(0xe40c292c >>> 1);
  const taken = new Set([alarmId('a')]);
  expect(alarmId('a', taken)).toBe((0xe40c292c >>> 1) + 1);
  expect(taken.size).toBe(2);
});

test('a key names its kind and object, an event with its minutes', () => {
  expect(parseReminderKey('event:lev-1~15:2024-05-06')).toEqual({ kind: 'event', objectId: 'lev-1~15' });
});

test('a habit to keep down can only be snoozed, and one that is marked is settled', () => {
  const limit = makeHabit('Smoke', { recurrence: { kind: 'limit', atMost: 2, per: 'day' } });
  const walk = makeHabit('Walk');
  const date = '2024-05-06';
  const plan = makePlan({ habits: [limit, walk], habitEntries: [{ habitId: walk.id, date, state: 'auto' }] });
  expect(alarmActions(plan, 'habit', limit.id)).toEqual(['snooze']);
  expect(alarmActions(plan, 'habit', walk.id)).toEqual(['done', 'snooze']);
  expect(alarmActions(plan, 'habit', 'gone')).toEqual([]);
  expect(isAlarmObjectOpen(plan, 'habit', walk.id, date)).toBe(false);
  expect(isAlarmObjectOpen(plan, 'habit', walk.id, '2024-05-07')).toBe(true);
  expect(isAlarmObjectOpen(plan, 'task', 'gone', date)).toBe(false);
});
